#pragma once

#include "kernel/DataObjects.h"
#include "kernel/MiniStream.h"

// The browser view and its callbacks. All of it belongs to the UI thread, except the two reply objects, which
// take their answer from any thread. Whatever a view is given, it references as long as it keeps it.

// Takes the answer to one page call: at once, later, or never. Only the first answer counts.
struct ZORVAN_API IJavascriptCallbackAsync : IMiniComBase {
    // Null is the empty answer.
    virtual void Answer(IDllStringA* text) = 0;
};

// Takes the calls of the program's own pages: callNative(text, answered), where the function "answered" gets
// the answer's text. Such a page also has callNative.copyClickedImage(), for the picture of the last right
// click, and callNative.checkSpelling(), which loads the dictionary. It is told the look: as CSS variables,
// and by data-look="light" or "dark" on its root. callNative.afterKeys(run) waits for the keys typed so far.
struct ZORVAN_API IJavascriptCallback : IMiniComBase {
    // Setting "handled" keeps the call from the callbacks that were added later.
    virtual void OnCall(const char* name, const char* text, bool* handled,
                        IJavascriptCallbackAsync* reply) = 0;
};

struct ZORVAN_API IBrowseNavigateFilter : IMiniComBase {
    // A page wants to go to another address; setting the flag keeps the view where it is.
    virtual void HandleJumpTo(const char* url, bool* handled) = 0;
    // A page wants a new window. None opens, whatever the flag says.
    virtual void HandlePopup(const char* url, bool* handled) = 0;
};

// What was clicked. Texts are missing (false) where there are none.
struct ZORVAN_API IChromeContextMenuParam : IMiniComBase {
    virtual bool IsImage() = 0;
    virtual bool IsLink() = 0;
    virtual bool IsSelectedText() = 0;
    virtual bool GetImageUrl(IDllStringA** out) = 0;
    virtual bool GetLinkUrl(IDllStringA** out) = 0;
};

struct ZORVAN_API IChromeContextMenuHandler : IMiniComBase {
    virtual void OnContextMenu(IChromeContextMenuParam* param) = 0;
};

struct ZORVAN_API IDocumentEventCb : IMiniComBase {
    virtual void OnTitleChanged(const wchar_t* title) = 0;
    virtual void OnLoadError(const char* url) = 0;
    virtual void OnLoadFinished() = 0;
};

struct ZORVAN_API IBrowserViewLifeCycle : IMiniComBase {
    virtual void OnUICreated() = 0;
    virtual void OnUIDestroy() = 0;
};

// Action "IChromeViewAction" of a browser control; lives as long as the control.
struct ZORVAN_API IChromeViewAction {
    // An own page that stands is offered the address first: when its takeAddress(address) answers true,
    // nothing is loaded. The engine starts when the control is in sight and has a page to show.
    virtual void OpenUrl(const wchar_t* url) = 0;
    // Shows the UTF-8 text as the page at this address. No script that it holds runs. The program's own may
    // come with it, for ".../edit.html" from fs://res/edit.js: that and CallJS run in a world of their own.
    virtual void ShowHtml(const wchar_t* address, const char* html) = 0;
    virtual void CallJS(const char* script) = 0;
    virtual void AddJavaCallback(IJavascriptCallback* callback) = 0;
    virtual void SetBrowseNavigateFilter(IBrowseNavigateFilter* filter) = 0;
    virtual void SetContextMenuHandler(IChromeContextMenuHandler* handler) = 0;
    virtual void SetDocumentEventCallback(IDocumentEventCb* callback) = 0;
    virtual void SetViewLifeCycle(IBrowserViewLifeCycle* callback) = 0;
    // From 1; present before the first page.
    virtual int GetBrowserId() = 0;
    virtual void Print() = 0;
    virtual void Download(const char* url) = 0;
    virtual void Copy() = 0;
    virtual void Cut() = 0;
    virtual void Paste() = 0;
    virtual void Delete() = 0;
    virtual void SelectAll() = 0;
    virtual void HighLight(const wchar_t* text) = 0;
    virtual void ViewSource() = 0;

protected:
    ~IChromeViewAction() = default;
};

// The view that a request of one of the program's own URL schemes comes from.
struct ZORVAN_API IBrowserInfo : IMiniComBase {
    virtual int GetBrowserId() = 0;
};

// Takes the outcome of one request: at once, later, from another thread, or never. Only the first call
// counts.
struct ZORVAN_API IUrlAsyncSchemeHandlerResponse : IMiniComBase {
    // The handler's MIME type and stream can be read now.
    virtual void Ready() = 0;
    virtual void Cancel() = 0;
};

struct ZORVAN_API IUrlAsyncSchemeHandler : IMiniComBase {
    virtual void OnProcessRequest(IUrlAsyncSchemeHandlerResponse* response) = 0;
    virtual void OnReadResponse(IUrlAsyncSchemeHandlerResponse* response, bool* flag) = 0;
    virtual const char* GetMimeType() = 0;
    virtual bool GetStream(IMiniStream** out) = 0;
    virtual const char* GetFriendName() = 0;
};

struct ZORVAN_API IUrlSchemeAsyncHandlerFactory : IMiniComBase {
    // False refuses the address.
    virtual bool CreateContentAsyncHandler(IBrowserInfo* browser, const char* url,
                                           IUrlAsyncSchemeHandler** out) = 0;
};

struct ZORVAN_API IChromeAppCallback : IMiniComBase {
    virtual void OnBeforeAppStart() = 0;
    virtual void OnBeforeAppShutdown() = 0;
};

// What holds for all browser views; the application object answers the name "IChromeAppFeature" with it.
struct ZORVAN_API IChromeAppFeature : IMiniComBase {
    // "proxy-server=https=http://host:port" sets a proxy for the views that are made from now on, the empty
    // text clears it.
    virtual void SetSwitch(const char* text) = 0;
    virtual void SetAppCallback(IChromeAppCallback* callback) = 0;
    // Prefix: "fs://", "cid:", "avatar://", "zorvan://", "localfile://" or "zorvanplugin://".
    virtual void RegisterSchemeHandlerFactory(const char* prefix, IUrlSchemeAsyncHandlerFactory* factory) = 0;
};
