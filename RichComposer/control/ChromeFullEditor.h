#pragma once

#include "DllUIWrapper/controls/TextView.h"
#include "RichComposer/RichComposer.h"
#include "RichComposer/control/EditorPage.h"
#include "RichComposer/control/JavascriptCallbackManager.h"
#include "RichComposer/control/RichComposerView.h"
#include "RichComposer/toolbar/EMailEditorToolbar.h"

#include <map>

namespace Varnu::UI {

// The whole editor in its host: the view with its page, the toolbar and the note above it. It answers the
// page's calls, and takes what is dropped or pasted. UI thread.
class CChromeFullEditor {
public:
    enum class Pasted { Nothing, Image, Link };

    ~CChromeFullEditor() { Close(); }

    void Attach(ZQ::UI::IUIObject* host);
    void Close();
    CRichComposer& View() { return m_view; }

    void ShowHtml(const std::string& html, const std::wstring& address) { m_page.Show(html, address); }
    void GetContent(const CEditorPage::ContentCallback& callback) { m_page.GetContent(callback); }
    // Handles events until the page has answered; empty when it does not.
    std::string GetDraftSync();
    const std::optional<std::string>& GetReportedHtml() const { return m_page.GetLastBody(); }
    void SetCloudFileList(const std::string& list) { m_page.SetCloudFileList(list); }
    void AskForSeenHtml(bool asks) { m_page.AskForSeenHtml(asks); }

    void SetFocus() { m_view.SetFocus(); }
    void SetVisible(bool visible) { m_view.SetVisible(visible); }
    void ShowEditorNote(const std::wstring& text);
    void HideEditorNote() { m_note.SetVisible(0); }

    void SetJSDropCallback(IChromeJSDropDelegate* delegate) { m_dropDelegate = delegate; }
    Pasted DoImagePaste();
    void InsertMemoryImage(ZQ::Services::INativeImage* image);

private:
    void __RegisterCommands();
    void __DoJsDrop();
    void __DoPaste();
    void __EditLink(const std::string& link);
    void __ReplaceTemplateImage();
    template <class... Args, class Function>
    boost::function<void(Args...)> __Guard(Function function) const {
        return m_life.Guard(boost::function<void(Args...)>(std::move(function)));
    }

    CRichComposer m_view;
    CEditorPage m_page{m_view};
    CTextView m_note;
    PluginNS::CEMailEditorToolbar m_toolbar{m_view};
    const CMiniComPointerT<CJavascriptCallbackManager> m_commands = CreateJavascriptCallbackManager();
    CMiniComPointerT<IChromeJSDropDelegate> m_dropDelegate;
    std::vector<std::wstring> m_pendingDrop;
    std::map<std::string, std::string> m_pasted; // until they are stored
    int m_pastes = 0;
    CLifeToken m_life;
};

} // namespace Varnu::UI
