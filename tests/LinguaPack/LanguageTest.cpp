#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "LinguaPack/DllMultiLang.h"
#include "platform/viewkit/Services.h"
#include "platform/viewkit/Testing.h"

#include <gtest/gtest.h>

#include <cwchar>
#include <filesystem>
#include <functional>
#include <thread>

using namespace Varnu;

namespace {

PlatformMLanguage& Language() {
    return *CSingletonSupportT<PlatformMLanguage>::GetInstance();
}

std::wstring LanguageFile() {
    return CGlobalPathManager::GetAppFolderFile("lang");
}

// The language is chosen once in a process, so each case runs in one of its own, which ends with 0 when it
// holds.
void InNewProcess(const std::function<bool()>& holds) {
    EXPECT_EXIT(std::_Exit(holds() ? 0 : 1), testing::ExitedWithCode(0), "");
}

struct LanguageTest : testing::Test {
    LanguageTest() { std::filesystem::remove(LanguageFile()); }
};

TEST_F(LanguageTest, ChosenLanguageIsKeptAndShowsInTheNextProcess) {
    InNewProcess([] {
        const bool chinese =
            Language().GetCurrentLanguage() == "cn" && LangUtils::GetMText("Today") == std::wstring(L"今天");
        Language().SetLanguage("en");
        return chinese && LangUtils::GetCurrentLanguage() == "en" &&
               FileContentHelper::Load(LanguageFile()) == "en" &&
               LangUtils::GetMText("Yesterday") == std::wstring(L"昨天");
    });
    InNewProcess([] {
        return Language().GetCurrentLanguage() == "en" &&
               LangUtils::GetMText("EMailBoxTypeInbox") == std::wstring(L"Inbox") &&
               LangUtils::GetMText("Today") == std::wstring(L"Today");
    });
}

TEST_F(LanguageTest, TheSizeOfASmallFileIsReadToo) {
    InNewProcess([] { return FileActionUtils::GetReadableSize(917) == "917 字节"; });
}

TEST_F(LanguageTest, FirstTextDecidesWhichLanguageTheProcessSpeaks) {
    InNewProcess([] {
        Language().SetLanguage("en");
        return LangUtils::GetMText("EMailBoxTypeInbox") == std::wstring(L"Inbox");
    });
}

TEST_F(LanguageTest, ChoosingTheCurrentLanguageWritesNothing) {
    InNewProcess([] {
        Language().SetLanguage("cn");
        return !std::filesystem::exists(LanguageFile());
    });
}

TEST_F(LanguageTest, UnknownLanguageShowsTheIds) {
    FileContentHelper::Save(LanguageFile(), "en\n");
    InNewProcess([] {
        const wchar_t* text = LangUtils::GetMText("EMailBoxTypeInbox");
        return std::wcscmp(text, L"EMailBoxTypeInbox") == 0 &&
               text == LangUtils::GetMText("EMailBoxTypeInbox");
    });
}

TEST_F(LanguageTest, LayoutsShowTheirIdsAsTexts) {
    InNewProcess([] {
        ZQ::UI::CreateApplication();
        LangNS::EnableDllMultiLangSupport();
        ZQ::Testing::AddLayout("test/texts.xml", R"(<panel><text name="day" text="Today"/></panel>)");
        const CMiniComPointerT<ZQ::UI::IUIObject> view =
            CDllApplication::GetServices()->GetXmlUIService()->CreateView("test/texts.xml");
        return view && view->FindChild("day")->GetText() == std::wstring(L"今天");
    });
}

TEST_F(LanguageTest, ThreadsMayAskWhileTheLanguageChanges) {
    InNewProcess([] {
        std::atomic<bool> same = true;
        {
            std::vector<std::jthread> threads;
            for (int thread = 0; thread < 4; ++thread)
                threads.emplace_back([&, thread] {
                    for (int i = 0; i < 500; ++i) {
                        const std::string id = "missing " + std::to_string(i);
                        same = same && LangUtils::GetMText(id) == std::wstring(id.begin(), id.end());
                        if (i % 50 == 0)
                            Language().SetLanguage(thread % 2 ? "en" : "cn");
                        same = same && Language().GetCurrentLanguage().size() == 2;
                    }
                });
        }
        return same.load();
    });
}

} // namespace
