/*
 * Drives the sign-in window through its controls as a person would, then checks what comes of it:
 * a message box, a new current account, or files in the data folder. The fixture opens the window
 * before each test body. Choose and SetServers prepare the mode and the server fields, SignIn
 * enters the credentials and clicks, and Fail or WaitForAccount waits for one of the two endings.
 * Mail servers and the OAuth provider come from the shared world, whose ports and answers the
 * tests set as they need them.
 */
#include "DllUIWrapper/helper/SystemSettings.h"
#include "Postwerk/account/ui/LoginFormAction.h"
#include "Postwerk/account/ui/LoginTexts.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/account/World.h"
#include "tests/Postwerk/support/ServerAccount.h"
#include "tests/mailwire/servers/Loopback.h"
#include "tests/support/Files.h"
#include "tests/viewkit/Helpers.h"

#include <gmock/gmock.h>

using namespace Varnu;
using namespace testing;
using namespace ZQ::Testing;
using UI::LoginTexts::WithAddress;

namespace {

// A successful sign-in closes the window, so form is stale after WaitForAccount. A test that goes
// on with the window has to call Open first, which sets form again.
class LoginForm : public InWorld {
protected:
    LoginForm() { Open(); }

    void Open() {
        UI::ILoginFormAction::LoginNewAccount();
        form = WaitForWindow("login");
    }
    void Set(const char* field, const std::wstring& text) { form->FindControl(field)->SetText(text.c_str()); }
    std::wstring Get(const char* field) { return form->FindControl(field)->GetText(); }
    // Each entry is looked up in the chooser anew, because one entry can lead to a further list,
    // as "other" does before "qqentrp_lab". With an empty list the chooser is only opened and
    // stays open for the test.
    void Choose(const std::vector<const char*>& entries) {
        Click(form->FindControl("login_mode_panel"));
        for (const char* entry : entries)
            Click(WaitForWindow("choose_mail")->FindControl(entry));
        Settle();
    }
    void SetServers(int imapPort, int smtpPort, const std::wstring& host = L"localhost") {
        // The mode is chosen before the fields are written, because choosing "imap" fills in
        // addresses guessed from the domain of the typed account and would replace these values.
        Choose({"imap"});
        Set("imap_addr", host);
        Set("imap_port", std::to_wstring(imapPort));
        Set("smtp_addr", host);
        Set("smtp_port", std::to_wstring(smtpPort));
    }
    // Returns right after the click, while the sign-in may still be running. The caller has to
    // wait for the message, the chooser or the account before it checks anything.
    void SignIn(const std::wstring& address, const std::wstring& password = L"secret") {
        Set("account_id", address);
        Set("password_id", password);
        Click(form->FindControl("btn_login"));
    }
    // The text of the message box in which the sign-in ends.
    std::wstring Fail(const std::wstring& address, const std::wstring& password = L"secret") {
        // The answer is laid ready before the click, so that it is there whenever the box comes
        // up.
        AnswerMessageBox(1);
        SignIn(address, password);
        const std::wstring message = WaitForMessage();
        // A failed try has to lead back to the fields with the password still in them, so that
        // only the mistake needs correcting.
        EXPECT_EQ(form->FindControl("form_panel")->GetVisible(), 1);
        EXPECT_EQ(Get("password_id"), password);
        return message;
    }
    // What the new account has stored.
    static boost::shared_ptr<PluginNS::IEMailAccountManager> WaitForAccount(const std::string& address) {
        const auto current = [] { return G::ContextManager()->GetCurrentContext(); };
        // Throws instead of using ASSERT, which works only in functions that return void. Going on
        // would dereference a context that is null or belongs to another account.
        if (!WaitFor([&] { return current() && current()->GetFolder() == address; }))
            throw std::runtime_error("no account " + address);
        // No waiting here: once the account is the current one, the window must already be closed
        // and account.json written.
        EXPECT_FALSE(FindWindow("login"));
        EXPECT_TRUE(std::filesystem::exists(DataPath(address) / "account.json"));
        return current()->EMailAccountManager();
    }

    ZQ::UI::INativeWindow* form = nullptr;
};

} // namespace

TEST_F(LoginForm, TypingAnAddressAndAPasswordMakesAnAccount) {
    // A second request while the window is open has to lead to the same window, hence the
    // comparison of the pointers.
    UI::ILoginFormAction::LoginNewAccount();
    EXPECT_EQ(WaitForWindow("login"), form);
    Type(L" Ann@Home.example ");
    PressKey(ZQ::Types::KeyReturn);
    // The character at the end is a no-break space, which has to be cut off like an ordinary
    // blank.
    Type(L" secret\u00a0"); // as it is copied from a page
    PressKey(ZQ::Types::KeyReturn);
    PressKey(ZQ::Types::KeyReturn); // twice is once
    const auto account = WaitForAccount("ann@home.example");
    EXPECT_EQ(account->GetPassword(), "secret");
    EXPECT_EQ(account->GetDomainId(), "home.example");
    EXPECT_THAT(TakeMessages(), IsEmpty());
}

TEST_F(LoginForm, WrongInputIsRefusedBeforeAnyServerIsAsked) {
    const ServerAccount listed(world.imap, "listed@home.example");
    // The stored address keeps its umlaut, yet the last case below must find it taken and name it
    // as older@xn--bcher-kva.example.
    const ServerAccount older(world.imap, "older@home.example");
    // As older programs stored it.
    older.GetContext()->EMailAccountManager()->SetInfo({"older@b\u00fccher.example", "pw", "home.example"});
    constexpr char kIllegal[] = "%1%: the email address format is illegal";
    const std::tuple<std::wstring, std::wstring, std::wstring> cases[] = {
        {L" ", L"pw", Text("Account is empty!")},
        {L"ann", L"pw", WithAddress(kIllegal, "ann")},
        {L"../ann@home.example", L"pw", WithAddress(kIllegal, "../ann@home.example")},
        {L"ann@home.example", L" ", Text("Password is empty!")},
        {L"Listed@home.example", L"pw", WithAddress("Account:%1% has already login!", "listed@home.example")},
        {L"older@b\u00fccher.example", L"pw",
         WithAddress("Account:%1% has already login!", "older@xn--bcher-kva.example")},
    };
    // A refusal leaves the window open, so all cases run one after the other in the same form.
    for (const auto& [address, password, message] : cases) {
        SignIn(address, password);
        EXPECT_EQ(WaitForMessage(), message);
    }
    // With servers of one's own a bare name such as "ann" is no longer illegal, which lets the
    // next checks get as far as the server fields. ".." stays illegal even here.
    SetServers(993, 465);
    SignIn(L"..");
    EXPECT_EQ(WaitForMessage(), WithAddress(kIllegal, ".."));
    // Blanks at the ends of a field are forgiven, but one between the digits makes the port
    // invalid.
    Set("smtp_port", L"4 65");
    SignIn(L"ann");
    EXPECT_EQ(WaitForMessage(), Text("Pls check smtp settings"));
    // The SMTP port is still wrong at this point, so the expected message also shows that the IMAP
    // fields are checked first.
    Set("imap_addr", L"");
    SignIn(L"ann");
    EXPECT_EQ(WaitForMessage(), Text("Pls check imap settings"));
}

// As with large letters on a small screen.
TEST_F(LoginForm, InALowWindowTheKeyboardReachesTheServersAndTheButton) {
    Set("account_id", L"ann@own.example");
    Choose({"imap"});
    auto rect = form->GetRect();
    // Too low for all the fields at once, so the form has to bring a control into sight when it
    // gets the focus.
    rect.height = 480;
    form->SetRect(rect);
    form->SetForeground();
    EXPECT_TRUE(WaitFor([&] { return form->FindControl("imap_addr")->HasFocus(); }));
    for (const char* name : {"smtp_port", "btn_login"}) {
        ZQ::UI::IUIObject* const control = form->FindControl(name);
        // The limit of 20 keeps the test from running forever if Tab never reaches the control.
        for (int i = 0; i < 20 && !control->HasFocus(); ++i)
            PressKey(ZQ::Types::KeyTab);
        const auto place = control->GetRect();
        // The lower edge of the focused control must lie within the window, not merely somewhere
        // in the layout.
        EXPECT_LE(place.y + place.height, rect.height) << name;
    }
}

// All tries use the same window, and the successful one at the end shows that none of the failures
// before it blocks a later sign-in.
TEST_F(LoginForm, EveryFailureSaysWhatIsWrongAndTheNextTryWorks) {
    EXPECT_THAT(Fail(L"ann@tokens.example", L"wrong"), StartsWith(Text("login_advice_no_password")));
    const int imap = world.imap.GetTlsPort(), smtp = world.smtp.GetTlsPort();
    SetServers(imap, smtp, L"127.0.0.1"); // as the provider's instructions name it
    EXPECT_THAT(Fail(L"ann@own.example", L"wrong"), StartsWith(Text("login_advice_no_password")));
    // Names under .invalid are reserved and never resolve. Both servers get this host here, and
    // the IMAP one is reported.
    SetServers(imap, smtp, L"nowhere.invalid");
    SignIn(L"typo@x.example");
    EXPECT_EQ(WaitForMessage(), Text("IMAP address connect failed.") + L"\n" + Text("login_advice_host"));
    // Nobody listens at a port from FreePort. The IMAP server is a working one again, so the
    // failure has to be put down to SMTP.
    SetServers(imap, FreePort());
    SignIn(L"typo@x.example");
    EXPECT_EQ(WaitForMessage(), Text("SMTP address connect failed.") + L"\n" + Text("login_advice_port"));
    // Only the IMAP side is replaced by a server with a foreign certificate, while the SMTP port
    // stays the good one.
    const Dovecot impostor({.hasForeignCertificate = true, .settings = ""});
    SetServers(impostor.GetTlsPort(), smtp);
    EXPECT_THAT(Fail(L"typo@x.example"), StartsWith(Text("login_advice_certificate")));
    SetServers(imap, smtp);
    // Here the whole text is compared: the general error, an empty line, then the words of the
    // server itself.
    EXPECT_EQ(Fail(L"plain@own.example", L"wrong"),
              Text("EMail Account Error.") + L"\n\n" + ServerSays(L"Authentication failed."));

    // The servers are still those set before the last failure, and only the password changes.
    SignIn(L"plain@own.example");
    const auto servers = WaitForAccount("plain@own.example")->GetDomainInfo();
    EXPECT_EQ(servers->smtpAddress, "localhost:" + std::to_string(smtp));
    EXPECT_EQ(servers->smtpFeature, "ssl");
    // An address whose sign-in failed must not leave a folder behind.
    EXPECT_FALSE(std::filesystem::exists(DataPath("typo@x.example")));
}

TEST_F(LoginForm, ServersThatWereCopiedWithBlanksAreFound) {
    const int port = world.imap.GetTlsPort();
    // The host has a blank before it and a no-break space after it. Both must be gone from the
    // stored address, not just ignored while connecting.
    SetServers(port, world.smtp.GetTlsPort(), L" localhost\u00a0");
    SignIn(L"plain@own.example");
    EXPECT_EQ(WaitForAccount("plain@own.example")->GetDomainInfo()->imapAddress,
              "localhost:" + std::to_string(port));
}

// Its mail would go out under a sender that nobody can answer.
TEST_F(LoginForm, AUserNameInPlaceOfTheAddressIsAskedAbout) {
    SetServers(world.imap.GetTlsPort(), world.smtp.GetTlsPort());
    AnswerMessageBox(1); // no
    SignIn(L"ann");
    EXPECT_EQ(WaitForMessage(), WithAddress("name_without_host", "ann"));
    EXPECT_FALSE(FindWindow("addr_check_tips"));
    // Answer 0 agrees, and the sign-in goes on with the same servers. The account is then kept
    // under the bare name, so its folder is "ann".
    AnswerMessageBox(0);
    SignIn(L"ann");
    WaitForAccount("ann");
}

TEST_F(LoginForm, AnUnknownDomainIsFoundByItsExchangerOrChosen) {
    // The domain is in no list of providers, but its mail exchanger belongs to home.example, whose
    // settings the account gets.
    SignIn(L"bea@firm.example");
    EXPECT_EQ(WaitForAccount("bea@firm.example")->GetDomainId(), "home.example");

    Open();
    // The exchanger tells nothing for this domain, so the chooser opens by itself and asks the
    // person.
    SignIn(L"cy@none.example");
    auto* const chooser = WaitForWindow("choose_mail");
    EXPECT_THAT(std::wstring(chooser->FindControl("not_found")->GetText()), HasSubstr(L"cy@none.example"));
    EXPECT_EQ(chooser->FindControl("auto_detect")->GetVisible(), 0) << "it has just found nothing";
    EXPECT_TRUE(chooser->FindControl("imap")->HasFocus());
    Click(chooser->FindControl("google"));
    EXPECT_EQ(WaitForAccount("cy@none.example")->GetDomainId(), "gmail.com");
    EXPECT_FALSE(G::ContextManager()->GetCurrentContext()->IsDefault());
    EXPECT_THAT(TakeMessages(), IsEmpty()) << "without a relay nobody is asked about one";
}

// As mails and invitations name the person.
TEST_F(LoginForm, AHostInOtherLettersIsKeptAsComputersWriteIt) {
    SignIn(L"Ann@B\u00fccher.example");
    EXPECT_EQ(WaitForAccount("ann@xn--bcher-kva.example")->GetDomainId(), "home.example");
}

TEST_F(LoginForm, TheChooserTakesNoKeysFromAnotherWindow) {
    {
        // It is in front before, as the answer may come at once.
        const TestWindow other(R"(<window width="200" height="100"><edit name="text"/></window>)");
        other->SetForeground();
        SignIn(L"cy@none.example");
        // Passing takes the full three seconds, since the chooser has to stay away all that time.
        EXPECT_FALSE(WaitFor([] { return FindWindow("choose_mail"); }, 3'000));
    }
    // The answer must have been kept: bringing the form to the front is enough to open the
    // chooser, without another sign-in.
    form->SetForeground();
    WaitForWindow("choose_mail");
}

TEST_F(LoginForm, AFailureTakesNoKeysFromAnotherWindow) {
    std::wstring told;
    // With another window in front the failure goes to showError instead of a message box. The
    // replacement refers to the local variable told, so the former function has to be put back
    // before the test ends.
    const auto former =
        std::exchange(CAppActions::Table().showError, [&](const std::wstring& text) { told = text; });
    const TestWindow other(R"(<window width="200" height="100"><edit name="text"/></window>)");
    other->SetForeground();
    SignIn(L"ann@home.example", L"wrong");
    // A check that does not end the test on failure, so that the last line still restores
    // showError.
    EXPECT_TRUE(WaitFor([&] { return !told.empty(); }));
    EXPECT_THAT(TakeMessages(), IsEmpty());
    EXPECT_EQ(form->FindControl("form_panel")->GetVisible(), 1);
    CAppActions::Table().showError = former;
}

TEST_F(LoginForm, TheChooserChangesTheFieldsAndTheWindowsHeight) {
    const int height = form->GetRect().height;
    form->FindControl("password_id")->SetFocus();
    PressKey(ZQ::Types::KeyTab);
    EXPECT_TRUE(form->FindControl("choose_login_mode")->HasFocus());
    Set("account_id", L"a@Own.example");
    Choose({"imap"});
    EXPECT_EQ(Get("imap_addr") + L" " + Get("smtp_addr"), L"imap.own.example smtp.own.example");
    EXPECT_GT(form->GetRect().height, height);
    // Switching the IMAP encryption off moves its port to 143. The SMTP port has its own switch
    // and stays at 465.
    Click(form->FindControl("imap_feature"));
    EXPECT_EQ(Get("imap_port") + L" " + Get("smtp_port"), L"143 465");
    // A known provider needs no server fields, so the window must shrink back to its first height.
    Choose({"other", "qqentrp_lab"});
    EXPECT_EQ(Get("text_login_mode"), Text("QQ Business"));
    EXPECT_EQ(form->GetRect().height, height);
}

TEST_F(LoginForm, TheChoosersOwnServerPageChecksAndAnnounces) {
    std::vector<std::string> told;
    // The subscription is held in a variable so that it lasts until the announcement at the end.
    // The four values are the address and the feature of IMAP, then those of SMTP.
    const auto subscription = G::GlobalNotificationManager()->loginEventSection.onCustomizedServerSet.Add(
        [&](auto... values) { told = {values...}; });
    Choose({});
    auto* const chooser = WaitForWindow("choose_mail");
    // The test shows the button for the server page itself and hides the entry for Google.
    chooser->FindControl("google")->SetVisible(0);
    chooser->FindControl("btn_customized")->SetVisible(1);
    Click(WaitForWindow("choose_mail")->FindControl("btn_customized"));
    // The zero in front of 993 is accepted and dropped, as the announced "i:993" shows. The blank
    // after 25 is refused, and nothing is announced until it is corrected.
    for (const auto& [field, text] : std::map<std::string, std::wstring>{
             {"txt_imap", L"i"}, {"txt_imap_port", L"0993"}, {"txt_smtp", L"s"}, {"txt_smtp_port", L"25 "}})
        chooser->FindControl(field.c_str())->SetText(text.c_str());
    Click(WaitForWindow("choose_mail")->FindControl("btn_custom_ok"));
    EXPECT_EQ(chooser->FindControl("txt_custom_error")->GetText(), Text("Pls check smtp settings"));
    chooser->FindControl("txt_smtp_port")->SetText(L"25");
    // Takes the encryption off SMTP, which is why the last announced value is empty while IMAP
    // keeps "ssl".
    Click(chooser->FindControl("chk_smtp"));
    Click(chooser->FindControl("btn_custom_ok"));
    EXPECT_THAT(told, ElementsAre("i:993", "ssl", "s:25", ""));
}

TEST_F(LoginForm, OAuthTellsTheAddressAndAKnownOneLeadsBackToTheFields) {
    // Decides whom the provider names as signed in. The window is given no address, so the
    // account's address can come only from there.
    world.provider.Set("person", "dan@example.org");
    Click(form->FindControl("btn_oauth"));
    EXPECT_EQ(WaitForAccount("dan@example.org")->GetDomainId(), "oauth2");

    Open();
    // The provider still names dan, who has an account by now. This must end in a message and
    // leave the window usable for the next person.
    Click(form->FindControl("btn_oauth"));
    EXPECT_EQ(WaitForMessage(), WithAddress("Account:%1% has already login!", "dan@example.org"));
    world.provider.Set("person", "eve@example.org");
    Click(WaitForWindow("login")->FindControl("btn_oauth"));
    WaitForAccount("eve@example.org");
}

TEST_F(LoginForm, GmailGoesOnToOAuthOnlyWhereThatIsSetUp) {
    world.provider.Set("person", "fay@gmail.com");
    // The password is not the end of it: the account that results carries the domain id "oauth2",
    // so the sign-in went on through the provider.
    SignIn(L"fay@gmail.com", L"web password");
    EXPECT_EQ(WaitForAccount("fay@gmail.com")->GetDomainId(), "oauth2");

    // Without a client id OAuth cannot be offered. The window opened next has to hide its panel,
    // and a wrong password ends as an ordinary error.
    CSystemSettings::Set("oauthClientId", "");
    Open();
    EXPECT_EQ(form->FindControl("oauth_panel")->GetVisible(), 0);
    EXPECT_THAT(Fail(L"gus@gmail.com", L"web password"), StartsWith(Text("EMail Account Error.")));
}

TEST_F(LoginForm, AnAccountThatIsAddedAgainAtOnceTakesNothingOver) {
    SignIn(L"jim@home.example");
    WaitForAccount("jim@home.example");
    // A mark in the old folder. If it were still there after the second sign-in, the new account
    // would have taken over the former one's data.
    WriteFile(DataPath("jim@home.example") / "left", "by the former one");
    G::ContextManager()->Delete(G::ContextManager()->GetCurrentContext());
    Settle();
    Open();
    SignIn(L"jim@home.example");
    WaitForAccount("jim@home.example");
    EXPECT_FALSE(std::filesystem::exists(DataPath("jim@home.example") / "left"));
}

TEST_F(LoginForm, ClosingItWhileAServerIsSilentLeavesNothing) {
    int port = 0;
    // The socket listens but nobody ever answers on it, so the sign-in hangs in the middle.
    const int silent = Listen(port);
    SetServers(port, port);
    SignIn(L"hal@x.example");
    // Closing must hit a sign-in that is under way, otherwise the test would prove nothing. That
    // is why it ends here if the panel does not appear.
    ASSERT_TRUE(WaitFor([&] { return form->FindControl("logining_panel")->GetVisible() == 1; }));
    form->Close(1);
    Open();
    SignIn(L"ida@home.example");
    WaitForAccount("ida@home.example");
    // The abandoned sign-in may not report anything later, nor leave a folder.
    EXPECT_THAT(TakeMessages(), IsEmpty());
    EXPECT_FALSE(std::filesystem::exists(DataPath("hal@x.example")));
    // Closed only now, because closing it earlier would turn the silence into a failed connection.
    close(silent);
}
