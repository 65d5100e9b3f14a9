#pragma once

#include "kernel/DataObjects.h"

// The editor of a mail's body or a signature, as other libraries see it. Texts are UTF-8. UI thread.

namespace ZQ::UI {
struct IUIObject;
}

namespace RichComposerNS::ResNS {
inline constexpr char kComponentId[] = "com.zorvan.app.richcomposer";
inline constexpr char kAttachViewId[] = "editor"; // the host's browser view
inline constexpr char kXmlFile[] = "email/editor_link_form.xml";
} // namespace RichComposerNS::ResNS

// What the editor holds at one moment. The texts live as long as the object; lists and map are new ones.
struct ZORVAN_API IHandleHtmlResult : IMiniComBase {
    virtual const char* GetPlainText() = 0;
    virtual const char* GetSourceHtml() = 0;             // to be loaded again
    virtual const char* GetHandledHtml() = 0;            // to be sent, in a body element
    virtual bool GetCIDPathMap(IDllStringMap** out) = 0; // the files of the person's own pictures
    virtual bool GetExistCIDList(IDllList** out) = 0;    // the pictures of stored mails that it shows
    virtual bool GetIgnoreCIDList(IDllList** out) = 0;
    // The browser rewrites what it loads, so comparing the texts can't tell this.
    virtual bool IsAsLoaded() = 0;
    // What is sent, for those who read its words alone: without what a quoted mail hides, if that was asked
    // for.
    virtual const char* GetSeenHtml() = 0;
};

struct ZORVAN_API IRichComposerDelegate : IMiniComBase {
    virtual void OnGetHtml(IHandleHtmlResult* result) = 0; // null: the page gave no answer
};

struct ZORVAN_API IChromeJSDropDelegate : IMiniComBase {
    virtual void OnJSDrop(bool ok, IDllList* fileNames) = 0; // full paths, IDllStringW
};

struct ZORVAN_API IRichComposerCloudAction : IMiniComBase {
    // The JSON list of the cloud files whose links the content is to carry; the empty text names none.
    virtual void SetCloudFileList(const char* list) = 0;
};

// QueryInterface answers "IRichComposerCloudAction".
struct ZORVAN_API IRichComposer : IMiniComBase {
    // First of all. The host holds the controls of "email/editor_pane.xml".
    virtual void Attach(ZQ::UI::IUIObject* host) = 0;
    // Handles events while it waits. False, and no result, when the page gives no answer.
    virtual bool GetHtmlContent(IHandleHtmlResult** out) = 0;
    virtual bool LoadHtml(const char* html, int length) = 0;
    // Each request is answered once, in the order of asking, unless Close comes first.
    virtual bool AsyncGetHtmlContent(IRichComposerDelegate* delegate) = 0;
    virtual void SetJSDropCallback(IChromeJSDropDelegate* delegate) = 0;
    virtual void SetFocus() = 0;
    virtual void SetVisible(bool visible) = 0;
    virtual void EditorUndo() = 0;
    virtual void EditorRedo() = 0;
    virtual void InsertHtml(const char* html, const char* options) = 0; // options: a script expression
    virtual void RemoveTplStr(const char* text) = 0;
    virtual void ShowEditorNote(const char* text) = 0;
    virtual void HideEditorNote() = 0;
    // Pastes the clipboard's picture or web address; true for a picture.
    virtual bool DoImagePaste() = 0;
    virtual void Close() = 0;
    virtual void SetCloudFileList(const char* list) = 0;
    // The text as the page has reported it a moment after its last change, also when the page is gone; null
    // before the first change. Valid until events are handled.
    virtual const char* GetReportedHtml() = 0;
    // Whether the page is to look for what a quoted mail hides. In a long one it takes time.
    virtual void AskForSeenHtml(bool asks) = 0;
};
