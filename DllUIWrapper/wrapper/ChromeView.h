#pragma once

#include "DllUIWrapper/controls/BaseControl.h"
#include "platform/viewkit/Browser.h"

namespace Varnu::UI {

// A browser view. Set the callbacks after attaching and before the first page; the view holds them.
class CChromeView : public CActionControlT<CChromeView, IChromeViewAction> {
public:
    CChromeView() : CActionControlT("IChromeViewAction") {}

    void OpenUrl(const std::wstring& url) { m_action(&Action::OpenUrl, url.c_str()); }
    // The start page, or the blank one once g_blank is set.
    void ShowDefaultPage() { OpenUrl(g_blank ? L"fs://res/blank.html" : L"fs://res/index2.html"); }
    // Shows the UTF-8 text as the page at the address.
    void ShowHtml(const std::string& html, const std::wstring& address) {
        m_action(&Action::ShowHtml, address.c_str(), html.c_str());
    }
    void CallJS(const std::string& script) { m_action(&Action::CallJS, script.c_str()); }

    void AddJavaCallback(IJavascriptCallback* callback) { m_action(&Action::AddJavaCallback, callback); }
    void SetBrowseNavigateFilter(IBrowseNavigateFilter* filter) {
        m_action(&Action::SetBrowseNavigateFilter, filter);
    }
    void SetContextMenuHandler(IChromeContextMenuHandler* handler) {
        m_action(&Action::SetContextMenuHandler, handler);
    }
    void SetDocumentEventCallback(IDocumentEventCb* callback) {
        m_action(&Action::SetDocumentEventCallback, callback);
    }
    void SetViewLifeCycle(IBrowserViewLifeCycle* callback) { m_action(&Action::SetViewLifeCycle, callback); }

    // Names the view in page requests; 0 without a browser.
    int GetBrowserId() const { return m_action(&Action::GetBrowserId); }

    void Prirnt() { m_action(&Action::Print); }
    void Download(const std::string& url) { m_action(&Action::Download, url.c_str()); }
    void Copy() { m_action(&Action::Copy); }
    void Cut() { m_action(&Action::Cut); }
    void Paste() { m_action(&Action::Paste); }
    void Delete() { m_action(&Action::Delete); }
    void SelectAll() { m_action(&Action::SelectAll); }
    void HighLight(const std::wstring& text) { m_action(&Action::HighLight, text.c_str()); }
    void ViewSource() { m_action(&Action::ViewSource); }
    void StartDragDrop() {
        if (ZQ::UI::IUIObject* control = GetControl())
            control->StartDrag();
    }

    static inline bool g_blank = false;
};

} // namespace Varnu::UI
