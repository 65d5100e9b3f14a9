/*
 * Offers the editor to other libraries as a counted component. RichComposerImpl passes nearly
 * every call straight on to the one editor it owns, converting texts where the editor wants wide
 * ones. Content comes back from the page as a JSON answer, either waited for or through a
 * delegate, and in both cases goes through HandleHtmlResultImpl::Decode. That reads the answer,
 * strikes picture files the editor does not know, and wraps the rest in an object that no longer
 * changes. The component registers itself when the library is loaded.
 */
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/platform/KeptFiles.h"
#include "RichComposer/EMailEditorJSonUtlis.h"
#include "RichComposer/control/ChromeFullEditor.h"
#include "kernel/Extcore.h"

#include <cstring>

namespace {

using namespace Varnu;

class HandleHtmlResultImpl : public CBaseMiniComImplT<HandleHtmlResultImpl, IHandleHtmlResult> {
public:
    // Empty for an answer that is missing or can't be read.
    static CMiniComPointerT<IHandleHtmlResult> Decode(const std::string& answer) {
        editor_content_t content;
        if (!EMailEditorJSonUtlis::Parse(answer, content))
            return {};
        // Whatever a page was made to say, no file but those that the editor put aside goes into a mail. Of
        // one that is lost, the person shall hear.
        std::erase_if(content.cidPaths, [](const auto& picture) {
            // An entry stays if it has the plug-in scheme, or if its file is listed as kept or as
            // lost. All others leave the map here, before the result object exists, so no receiver
            // gets to see them.
            const std::wstring path = CCodecConvertHelper::Utf8ToUnicode(picture.second);
            return !picture.second.starts_with("zorvanplugin://") && !CKeptFiles::IsKept(path) &&
                   !CKeptFiles::IsLost(path);
        });
        return new HandleHtmlResultImpl(std::move(content));
    }

    const char* GetPlainText() override { return m_content.plain.c_str(); }
    const char* GetSourceHtml() override { return m_content.source.c_str(); }
    const char* GetHandledHtml() override { return m_content.handled.c_str(); }
    bool GetCIDPathMap(IDllStringMap** out) override {
        DllUtils::SSMapToDllStringMap(m_content.cidPaths, out);
        return true;
    }
    bool GetExistCIDList(IDllList** out) override {
        DllUtils::StringSetToDllList(m_content.exists, out);
        return true;
    }
    bool GetIgnoreCIDList(IDllList** out) override {
        DllUtils::StringListToDllList(m_content.ignore, out);
        return true;
    }
    bool IsAsLoaded() override { return m_content.asLoaded; }
    const char* GetSeenHtml() override {
        // Without a separate text the handled one is returned, so a caller gets the full content
        // when the page was not asked to look for hidden parts.
        return (m_content.seen.empty() ? m_content.handled : m_content.seen).c_str();
    }

private:
    explicit HandleHtmlResultImpl(editor_content_t content) : m_content(std::move(content)) {}

    // Constant, because the getters hand out pointers into these strings, which must hold as long
    // as the object does.
    const editor_content_t m_content;
};

// The object has two interfaces that each derive from IMiniComBase. The using lines settle which
// AddRef and Release a plain call means, as the names would otherwise come from both bases.
class RichComposerImpl : public CBaseMiniComImplT<RichComposerImpl, IRichComposer>,
                         public CBaseMiniComActionImplT<RichComposerImpl, IRichComposerCloudAction> {
public:
    using CBaseMiniComImplT::AddRef;
    using CBaseMiniComImplT::Release;

    // Detach hands the reference over to the caller, who has to release it. For other names the
    // answer is false and out is not touched.
    bool InternalQueryInterface(const char* name, void** out) {
        if (std::strcmp(name, "IRichComposerCloudAction") != 0)
            return false;
        *out = CMiniComPointerT<IRichComposerCloudAction>(this).Detach();
        return true;
    }

    bool GetHtmlContent(IHandleHtmlResult** out) override {
        const CMiniComPointerT<IRichComposer> held(this); // the owner may go while this waits
        *out = HandleHtmlResultImpl::Decode(m_editor.GetDraftSync()).Detach();
        // Null when the page gave no answer or one that could not be read, and then the result is
        // false.
        return *out;
    }
    bool AsyncGetHtmlContent(IRichComposerDelegate* delegate) override {
        // The lambda holds the delegate until the answer is there, so the caller may let go of it
        // at once. The result lives only for the duration of the call unless the delegate takes
        // its own reference. A null delegate is passed over.
        m_editor.GetContent([held = CMiniComPointerT(delegate)](const std::string& answer) {
            if (held)
                held->OnGetHtml(HandleHtmlResultImpl::Decode(answer).Get());
        });
        return true;
    }
    bool LoadHtml(const char* html, int length) override {
        // The length is taken as given, so the text needs no closing zero.
        m_editor.ShowHtml(std::string(html, length), CGlobalPathManager::GetTempFile("edit.html"));
        return true;
    }

    void Attach(ZQ::UI::IUIObject* host) override { m_editor.Attach(host); }
    void SetJSDropCallback(IChromeJSDropDelegate* delegate) override { m_editor.SetJSDropCallback(delegate); }
    void SetFocus() override { m_editor.SetFocus(); }
    void SetVisible(bool visible) override { m_editor.SetVisible(visible); }
    void EditorUndo() override { m_editor.View().DoUndo(); }
    void EditorRedo() override { m_editor.View().DoRedo(); }
    void InsertHtml(const char* html, const char* options) override {
        m_editor.View().InsertHTML(html, options);
    }
    void RemoveTplStr(const char* text) override { m_editor.View().RemoveTplStr(text); }
    void ShowEditorNote(const char* text) override {
        m_editor.ShowEditorNote(CCodecConvertHelper::Utf8ToUnicode(text));
    }
    void HideEditorNote() override { m_editor.HideEditorNote(); }
    // A pasted web address gives false here, just like nothing pasted; only a picture counts.
    bool DoImagePaste() override { return m_editor.DoImagePaste() == UI::CChromeFullEditor::Pasted::Image; }
    void Close() override { m_editor.Close(); }
    void SetCloudFileList(const char* list) override { m_editor.SetCloudFileList(list); }
    const char* GetReportedHtml() override {
        const auto& html = m_editor.GetReportedHtml();
        return html ? html->c_str() : nullptr;
    }
    void AskForSeenHtml(bool asks) override { m_editor.AskForSeenHtml(asks); }

private:
    UI::CChromeFullEditor m_editor;
};

void* Create() {
    // The way through IRichComposer is needed because a direct cast to IMiniComBase would be
    // ambiguous between the two interfaces. It must end at IMiniComBase, since a void pointer no
    // longer knows its type and can't be adjusted later.
    return static_cast<IMiniComBase*>(static_cast<IRichComposer*>(new RichComposerImpl));
}

// The variable exists for its initializer, which registers the factory while the library's globals
// are set up. Nothing reads the value, hence the attribute.
[[maybe_unused]] const bool registered = GetExtcore()->Register(RichComposerNS::ResNS::kComponentId, &Create);

} // namespace
