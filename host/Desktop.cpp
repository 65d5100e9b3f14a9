#include "host/Desktop.h"

#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "platform/viewkit/Application.h"
#include "platform/viewkit/Window.h"

#include <cstdlib>
#include <future>

using namespace Varnu;

namespace {

bool DesktopSpeaksChinese() {
    for (const char* name : {"LANGUAGE", "LC_ALL", "LC_MESSAGES", "LANG"})
        if (const char* value = std::getenv(name); value && *value)
            return std::string_view(value).starts_with("zh");
    return false;
}

} // namespace

bool Desktop::RaiseMainWindow() {
    auto raised = std::make_shared<std::promise<bool>>();
    auto result = raised->get_future();
    UILoop::Post([raised = std::move(raised)] {
        auto* const window = ZQ::UI::GetApplication()->GetMainWindow();
        if (window)
            window->SetForeground();
        raised->set_value(window != nullptr);
    });
    try {
        return result.wait_for(std::chrono::seconds(5)) == std::future_status::ready && result.get();
    } catch (const std::future_error&) { // the task was dropped
        return false;
    }
}

void Desktop::ChooseFirstLanguage() {
    if (FileContentHelper::Load(CGlobalPathManager::GetAppFolderFile("lang")).empty() &&
        !DesktopSpeaksChinese())
        CSingletonSupportT<PlatformMLanguage>::GetInstance()->SetLanguage("en");
}

void Desktop::WarnIfNothingCanBeKept() {
    UILoop::Post([] {
        const std::wstring trial = CGlobalPathManager::GetAppFolderFile(".trial");
        if (FileContentHelper::Save(trial, "."))
            return FileActionUtils::DeleteFile(trial);
        UI::IMessageBoxAction::ShowMessage(AnyFormatString(
            LangUtils::GetMText(
                "The folder %1% can't be written. Accounts, mail and settings will not be kept."),
            CGlobalPathManager::GetAppDataFolder()));
    });
}
