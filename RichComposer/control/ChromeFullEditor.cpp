/*
 * Connects a mail editor's browser page to the window around it: the page's commands arrive
 * through a table of handlers, and script calls go back through the view. Attach() has to come
 * first, as it wires up the view, page, toolbar, note and drop target. Commands that set off work
 * are answered at once and the work is posted, while requests for a picture or copied text get
 * their result in the reply. A pasted picture takes two steps: DoImagePaste() keeps its bytes
 * under a number and gives the page that number, and "storePasted" later trades it for a file.
 */
#include "RichComposer/control/ChromeFullEditor.h"

#include "DllUIWrapper/controls/FileDropTarget.h"
#include "DllUIWrapper/dlg/FileDialogs.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/format/HtmlTextHelper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "RichComposer/control/EditorLinkForm.h"
#include "RichComposer/control/EditorMenus.h"

namespace Varnu::UI {
namespace {

// The address is escaped once and used twice, as the quoted attribute and as the visible words, so
// that none of it is read as markup. The escaping for the script around it comes later, in
// CRichComposer::Call().
std::string LinkTo(const std::string& address) {
    const std::string url = HtmlTextHelper::Escape(address);
    return "<a href='" + url + "' target='_blank'>" + url + "</a>";
}

void AnswerWithPicture(const std::wstring& path, IJavascriptCallbackAsync* reply) {
    CMiniComPointerT<IDllStringA> address;
    if (!path.empty())
        DllUtils::StringToDllString("file://" + CCodecConvertHelper::UnicodeToUtf8(path), address.Receive());
    else
        CPictureFiles::TellOfFailure();
    reply->Answer(address.Get());
}

// The engine also takes the link for a file that a browser gives along with copied words. A web page may have
// chosen that one, so only the clipboard itself tells what was copied.
void AnswerWithCopiedPicture(const std::string& base64, IJavascriptCallbackAsync* reply) {
    auto* const clipboard = CDllApplication::GetServices()->GetClipboardService();
    if (clipboard->HasImage() || clipboard->HasFiles())
        AnswerWithPicture(CPictureFiles::StoreBase64(base64), reply);
    else
        reply->Answer(nullptr);
}

// Without text on the clipboard the answer is null, not an empty text.
void AnswerWithCopiedWords(const std::string&, IJavascriptCallbackAsync* reply) {
    CMiniComPointerT<IDllStringW> words;
    CMiniComPointerT<IDllStringA> answer;
    if (CDllApplication::GetServices()->GetClipboardService()->GetText(words.Receive()))
        DllUtils::StringToDllString(CCodecConvertHelper::UnicodeToUtf8(words->GetCString()),
                                    answer.Receive());
    reply->Answer(answer.Get());
}

// The marks and addresses of the person's own pictures that the editor had in which something was copied
// last. No other local file may come into a mail by a paste, but what an office program has made for it.
std::string g_copiedPictures;

// The text goes back just as the last "copied" call brought it, from whichever editor that was,
// since they share the one variable. Before the first copy it is empty.
void AnswerWithCopiedPictures(const std::string&, IJavascriptCallbackAsync* reply) {
    CMiniComPointerT<IDllStringA> pictures;
    DllUtils::StringToDllString(g_copiedPictures, pictures.Receive());
    reply->Answer(pictures.Get());
}

} // namespace

// Without a host, or without the view inside it, nothing is wired at all. The view is attached
// first because the page and the toolbar work on it.
void CChromeFullEditor::Attach(ZQ::UI::IUIObject* host) {
    ZQ::UI::IUIObject* const view = host ? host->FindChild(RichComposerNS::ResNS::kAttachViewId) : nullptr;
    if (!view)
        return;
    m_view.Attach(view);
    m_page.Attach();
    m_toolbar.Attach(host);
    m_note.Attach(host->FindChild("editor_note"));
    m_view.SetContextMenuHandler(CreateEditorMenus(*this, m_life));
    __RegisterCommands();
    m_view.AddJavaCallback(m_commands.Get());
    // A drop is offered to the delegate straight away. The page's "drop" command tries again,
    // which matters if no delegate was set the first time.
    view->SetDropTarget(
        new CFileDropTarget(__Guard<const std::vector<std::wstring>&>([this](const auto& paths) {
            m_pendingDrop = paths;
            __DoJsDrop();
        })));
}

// The work is posted, so that it may wait in a loop of its own, or end this editor.
void CChromeFullEditor::__RegisterCommands() {
    // The page has its answer before the work starts, so such a command can't return a result. The
    // value is copied into the posted call, as the reference may not outlast this one.
    const auto add = [this](const char* command, const boost::function<void(const std::string&)>& work) {
        m_commands->Register(command, [work = m_life.Guard(work)](const std::string& value, auto* reply) {
            reply->Answer(nullptr);
            if (work)
                UILoop::Post([work, value] { work(value); });
        });
    };
    add("content", [this](const std::string& answer) { m_page.OnContent(answer); });
    add("save", [this](const std::string& body) { m_page.OnBodyChanged(body); });
    add("caret", [this](const std::string& place) { m_page.OnCaretMoved(place); });
    add("style", [this](const std::string& style) { m_toolbar.OnEditorSelectionStyleChanged(style); });
    add("link", [this](const std::string& link) { __EditLink(link); });
    add("drop", [this](const std::string&) { __DoJsDrop(); });
    add("plaintext", [this](const std::string&) { __DoPaste(); });
    add("replaceTplImage", [this](const std::string&) { __ReplaceTemplateImage(); });
    add("close", [this](const std::string&) {
        if (auto* const window = m_toolbar.GetNativeWindow())
            window->Close(0);
    });
    add("image", {});
    m_commands->Register("paste", [](const std::string&, auto*) {});
    m_commands->Register("webkitFakeBase64", [](const std::string& base64, auto* reply) {
        AnswerWithPicture(CPictureFiles::StoreBase64(base64), reply);
    });
    m_commands->Register("storeFile", [](const std::string& address, auto* reply) {
        AnswerWithPicture(CPictureFiles::StoreFile(address), reply);
    });
    // Taking the bytes out of the map makes a number good for one request. An unknown or used
    // number gives an empty path, and so the failure message and a null answer.
    m_commands->Register("storePasted", [this](const std::string& number, auto* reply) {
        const auto pasted = m_pasted.extract(number);
        AnswerWithPicture(pasted ? CPictureFiles::StorePasted(pasted.mapped()) : L"", reply);
    });
    m_commands->Register("storeCopied", &AnswerWithCopiedPicture);
    m_commands->Register("askForWords", &AnswerWithCopiedWords);
    m_commands->Register("copied", [](const std::string& pictures, auto* reply) {
        g_copiedPictures = pictures;
        reply->Answer(nullptr);
    });
    m_commands->Register("askForCopied", &AnswerWithCopiedPictures);
}

// The handlers go first, so that no call from the page reaches an editor that is being destroyed:
// the view may still hold the command table. The destructor calls this again, which does no harm.
void CChromeFullEditor::Close() {
    m_commands->Stop();
    m_page.Close();
}

std::string CChromeFullEditor::GetDraftSync() {
    // The callback shares ownership of the answer, as the page may still keep it after this
    // function has returned.
    const auto answer = std::make_shared<std::optional<std::string>>();
    m_page.GetContent([answer](const std::string& text) { *answer = text; });
    // The wait ends with an answer, which is the empty text if the page gives up, with a closed
    // page, which drops its questions, or with the end of the event loop. The last two give an
    // empty result.
    while (!*answer && !m_page.IsClosed() && CDllApplication::RunLoop()) {
    }
    return answer->value_or("");
}

void CChromeFullEditor::ShowEditorNote(const std::wstring& text) {
    m_note.SetText(text);
    m_note.SetVisible(1);
}

void CChromeFullEditor::__DoJsDrop() {
    // Without a delegate the paths stay pending for a later try.
    if (!m_dropDelegate || m_pendingDrop.empty())
        return;
    CMiniComPointerT<IDllList> paths;
    // The list is emptied before the delegate runs, so a second signal for the same drop finds
    // nothing and the files aren't handed over twice.
    DllUtils::WStringListToDllList(std::exchange(m_pendingDrop, {}), paths.Receive());
    // The temporary pointer holds a reference of its own, so the delegate lasts through the call
    // even if it is replaced meanwhile.
    CMiniComPointerT(m_dropDelegate)->OnJSDrop(true, paths.Get());
}

void CChromeFullEditor::__DoPaste() {
    // The plain text mode is switched off after the paste, which must still run in it.
    m_view.Paste();
    m_view.Call("qzt_editor_unsetPastePlainText");
}

// The result tells the caller what has been dealt with: after Nothing, the ordinary paste is still
// to be done.
CChromeFullEditor::Pasted CChromeFullEditor::DoImagePaste() {
    auto* const clipboard = CDllApplication::GetServices()->GetClipboardService();
    if (clipboard->HasImage() && !clipboard->HasFiles()) {
        // The count rises with each picture, so two quick pastes get "1" and "2" and keep their
        // own bytes.
        const std::string number = std::to_string(++m_pastes);
        m_view.Call("qzt_editor_paste_image", number);
        // Something else may be copied before the page asks.
        m_pasted.emplace(number, CPictureFiles::GetCopied());
        return Pasted::Image;
    }
    CMiniComPointerT<IDllStringW> url;
    if (!clipboard->GetUrl(url.Receive()))
        return Pasted::Nothing;
    m_view.Call("SelectionManager.insertHTMLAtLastRange",
                LinkTo(CCodecConvertHelper::UnicodeToUtf8(url->GetCString())));
    return Pasted::Link;
}

void CChromeFullEditor::InsertMemoryImage(ZQ::Services::INativeImage* image) {
    m_view.InsertImage(CPictureFiles::StorePasted(image));
}

// No value leaves the link as it was, but an empty text still goes to the page, since it stands
// for "no link". The focus returns to the editor either way.
void CChromeFullEditor::__EditLink(const std::string& link) {
    CEditorLinkForm::Open(m_toolbar.GetNativeWindow(), CCodecConvertHelper::Utf8ToUnicode(link),
                          __Guard<const std::optional<std::wstring>&>([this](const auto& chosen) {
                              if (chosen)
                                  m_view.Call("qzt_link_createForSelection",
                                              CCodecConvertHelper::UnicodeToUtf8(*chosen));
                              SetFocus();
                          }));
}

void CChromeFullEditor::__ReplaceTemplateImage() {
    const std::wstring filter =
        LangUtils::GetMText("image file filter *.jpg*.bmp*.png*.jpeg*.gjf|*.jpg;*.bmp;*.png;*.jpeg;*.gif");
    // Each path passes the checks of InsertChosenImage(). An empty list changes neither the text
    // nor the focus.
    Dlg::COpenFileDialog::Open(
        m_toolbar.GetNativeWindow(), true, filter,
        __Guard<bool, const std::vector<std::wstring>&>([this](bool, const auto& paths) {
            for (const std::wstring& path : paths)
                m_view.InsertChosenImage(path);
            if (!paths.empty())
                SetFocus();
        }));
}

} // namespace Varnu::UI
