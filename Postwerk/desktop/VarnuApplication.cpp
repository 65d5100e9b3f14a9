#include "Postwerk/desktop/VarnuApplication.h"

#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/PlatformUINotificationServiceWrapper.h"
#include "Postwerk/desktop/menu/ApplicationMenu.h"

#include <algorithm>
#include <string_view>

namespace Varnu::UI {
namespace {

void Fire(const char* eventName) {
    CSingletonSupportT<CPlatformUINotificationServiceWrapper>::GetInstance()->Fire(eventName, nullptr);
}

} // namespace

CVarnuApplication::CVarnuApplication() : m_application(ZQ::UI::CreateApplication()) {}

void CVarnuApplication::Init(void*) {
    Fire("app.oninit");
}

void CVarnuApplication::Free() {
    Fire("app.onexit");
    CAppLoop::Stop();
    m_mainForm = nullptr;
    m_application.Reset();
}

void CVarnuApplication::SetMainWindow(CXmlForm* form) {
    m_application->SetMainWindow(form->GetNativeWindow());
    m_mainForm = form;
}

void CVarnuApplication::SetMainMenu(CXmlForm* form, const std::string& path) {
    UI::SetMainMenu(m_application, form, path);
}

void CVarnuApplication::SetDockMenu(const std::string& path) {
    SetDockerMenu(m_application, path);
}

void CVarnuApplication::Run(CXmlForm* form, ZQ::UI::INativeApplicationLife* life) {
    // Free empties the member while the program still runs in here.
    const auto application = m_application;
    application->Run(form ? form->GetNativeWindow() : nullptr, life);
}

void CVarnuApplication::CloseApp() {
    if (const auto form = dynamic_cast<IMainFormAction*>(m_mainForm))
        form->ForceClose();
}

void CVarnuApplication::UpdateBadgeCount(const std::string& key, int count) {
    m_badgeCounts[key] = count;
    int sum = 0;
    for (const auto& [account, unseen] : m_badgeCounts)
        sum += unseen;
    if (m_application)
        m_application->SetBadge(sum > 0 ? std::to_wstring(sum).c_str() : nullptr);
}

void CVarnuApplication::HideAllWindow() {
    for (const auto& window : CDllApplication::GetWindows())
        window->Hide();
}

void CVarnuApplication::ShowAllWindow() {
    auto windows = CDllApplication::GetWindows();
    std::ranges::stable_partition(
        windows, [](const auto& window) { return std::string_view(window->GetId()) != "email_editor"; });
    for (const auto& window : windows) {
        if (window->GetShowState() == ZQ::UI::ShowMinimized)
            window->SetShowState(ZQ::UI::ShowNormal);
        else
            window->SetForeground();
    }
}

bool CVarnuApplication::IsAllVisible() {
    const auto windows = CDllApplication::GetWindows();
    const auto away = [](const auto& window) {
        const int state = window->GetShowState();
        return state == ZQ::UI::ShowMinimized || state == ZQ::UI::ShowHidden;
    };
    return std::ranges::none_of(windows, away) &&
           std::ranges::any_of(windows, [](const auto& window) { return window->IsForeground(); });
}

} // namespace Varnu::UI
