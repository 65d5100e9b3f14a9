#include "Postwerk/account/ui/LoginFormAction.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/main/MainForm.h"
#include "bench/support/Stopwatch.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/support/ServerAccount.h"
#include "tests/mailwire/client/TestServer.h"

#include <benchmark/benchmark.h>
#include <gtest/gtest.h>

// From the press of the login button, with servers typed by hand, until the main window shows the account:
// beside the protocol layer's bare sign-in plus building that window.

using namespace Varnu;
using namespace ZQ::Testing;

namespace {

double BareSignIn(const std::string& user) {
    const auto start = Clock::now();
    const auto client = MakeClient(TestServer(), user);
    EXPECT_TRUE(client->Ask([](auto& lib, auto* callback) { lib.Login(callback); }).IsSuccess());
    return MillisecondsSince(start);
}

double BuildWindow() {
    const auto start = Clock::now();
    UI::CMainForm* const form = UI::CreateMailForm();
    form->SetContext(G::ContextManager()->GetCurrentContext());
    Settle();
    const double time = MillisecondsSince(start);
    form->ForceClose();
    Settle();
    return time;
}

void FillLoginForm(const std::wstring& user) {
    UI::ILoginFormAction::LoginNewAccount();
    for (const char* control : {"login_mode_panel", "imap"}) {
        Settle();
        Click(FindInWindows(control));
    }
    // Nothing is sent, so one server can stand for both.
    const std::wstring port = std::to_wstring(TestServer().GetTlsPort());
    const std::pair<const char*, std::wstring> fields[] = {
        {"account_id", user}, {"password_id", L"secret"},  {"imap_addr", L"localhost"},
        {"imap_port", port},  {"smtp_addr", L"localhost"}, {"smtp_port", port}};
    for (const auto& [name, text] : fields)
        FindInWindows(name)->SetText(text.c_str());
    Settle();
}

double SignInByForm(const std::wstring& user, double& longestPause) {
    UI::CMainForm* const form = UI::CreateMailForm();
    FillLoginForm(user);
    const auto start = Clock::now();
    auto lastLook = start;
    Click(FindInWindows("btn_login"));
    EXPECT_TRUE(WaitFor([&] {
        longestPause = std::max(longestPause, MillisecondsSince(std::exchange(lastLook, Clock::now())));
        return form->FindControl("email_lab")->GetText() == user;
    }));
    Settle();
    const double time = MillisecondsSince(start);
    form->ForceClose();
    WaitFor([] { return false; }, 500); // for the first synchronisation
    return time;
}

void SignIn(benchmark::State& state) {
    double ours = 0, bare = 0, window = 0, longestPause = 0;
    int round = 0;
    for (auto _ : state) {
        const std::string user = "user" + std::to_string(++round) + "@example.org";
        bare += BareSignIn("bare" + user);
        ours += SignInByForm({user.begin(), user.end()}, longestPause);
        window += BuildWindow();
        G::ContextManager()->Delete(G::ContextManager()->GetCurrentContext());
        Settle();
    }
    state.counters = {{"ours_ms", ours / state.iterations()},
                      {"bare_ms", bare / state.iterations()},
                      {"window_ms", window / state.iterations()},
                      {"ratio", ours / (bare + window)},
                      {"ui_pause_ms", longestPause}};
}

TEST(Login, Speed) {
    LoadMailLayer();
    BareSignIn("first@example.org"); // starts the server
    benchmark::RegisterBenchmark("SignIn", SignIn)->Iterations(10)->Unit(benchmark::kMillisecond);
    benchmark::RunSpecifiedBenchmarks();
}

} // namespace
