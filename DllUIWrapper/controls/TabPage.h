#pragma once

#include "DllUIWrapper/controls/ContainerControl.h"

namespace Varnu::UI {

// A stack of pages, one of which shows.
class CTabPage : public CActionControlT<CTabPage, ZQ::UI::IPageContainer, CBaseContainerControlT<CTabPage>> {
public:
    CTabPage() : CActionControlT("IPageContainer") {}

    void ShowPage(const std::string& name) {
        if (m_action)
            m_action->ShowPage(name.c_str());
    }
    void ShowPage(ZQ::UI::IUIObject* page) {
        if (m_action)
            m_action->ShowPage(page);
    }
    // Empty when there is none.
    std::string GetCurrentPage() const { return m_action ? m_action->GetCurrentPage() : ""; }
    void RemovePage(const std::string& name) {
        if (ZQ::UI::IUIObject* page = FindControl(name))
            RemoveChild(page);
    }
    bool IsEmpty() const { return GetChildCount() == 0; }
};

} // namespace Varnu::UI
