/*
 * Registers one global environment that starts the parts of the application the tests share before
 * the first test and shuts them down after the last. The order in SetUp and TearDown is mirrored:
 * the at-exit manager is made before the application loop starts and destroyed after the loop has
 * stopped.
 */
#include "DllUIWrapper/helper/AtExitManager.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "LinguaPack/DllMultiLang.h"
#include "Postwerk/app/AppLife.h"
#include "Postwerk/app/Wiring.h"
#include "kernel/Extcore.h"
#include "platform/viewkit/Application.h"
#include "platform/viewkit/Testing.h"
#include "tests/support/FreshAnswers.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <memory>

namespace {

// The toolkit, the application loop and the at-exit manager, as the running program has them.
class Program : public testing::Environment {
    void SetUp() override {
        const std::filesystem::path resources = ExtcoreNS::BundleResourceFolder();
        for (const char* plugin : {"templates.dylib", "quote.dylib"})
            GetExtcore()->LoadPlugin((resources / "../PlugIns" / plugin).wstring().c_str());
        Varnu::InstallAccountServices();
        Varnu::InstallAppActions();
        ZQ::UI::CreateApplication();
        FreshAnswers::Listen();
        Varnu::LangNS::EnableDllMultiLangSupport();
        m_atExit = std::make_unique<Varnu::CAtExitManager>();
        Varnu::CAppLoop::Init();
    }
    void TearDown() override {
        Varnu::CAppLifeImpl::FinishWork();
        Varnu::CAppLoop::Stop();
        m_atExit.reset();
        ZQ::Testing::End();
    }

    std::unique_ptr<Varnu::CAtExitManager> m_atExit;
};

// The initialiser registers the environment before main runs the tests; GoogleTest then owns the
// object and deletes it.
const auto* const program = testing::AddGlobalTestEnvironment(new Program);

} // namespace
