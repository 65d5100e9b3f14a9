/*
 * Plays the program's side of the browser interfaces from memory, so that tests can serve pages
 * and read back what the view did. A request comes to PageFactory, which looks up the address and
 * gives a PageHandler its own copy of the Page. The handler runs the page's `process` on the
 * response and hands out the content through a PageStream. The callbacks for script calls,
 * navigation and document events keep their notes in public fields or pass them to a function of
 * the test.
 */
#pragma once

#include "kernel/DataObjects.h"
#include "platform/viewkit/Browser.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <map>
#include <string>
#include <vector>

using ReplyPointer = CMiniComPointerT<IJavascriptCallbackAsync>;
using ResponsePointer = CMiniComPointerT<IUrlAsyncSchemeHandlerResponse>;

// The length goes along with the pointer, so a null byte inside the text does not shorten it on
// this side.
inline CMiniComPointerT<IDllStringA> KernelText(const std::string& text) {
    CMiniComPointerT<IDllStringA> made;
    made.Adopt(static_cast<IDllStringA*>(CreateCommonData("IDllStringA")));
    made->Set(text.data(), static_cast<int>(text.size()));
    return made;
}

// Takes the getter as a member pointer, so one helper serves each getter of this shape. A getter
// that returns false gives an empty string.
inline std::string Text(bool (IChromeContextMenuParam::*get)(IDllStringA**), IChromeContextMenuParam& param) {
    CMiniComPointerT<IDllStringA> text;
    return (param.*get)(text.Receive()) ? text->GetCString() : "";
}

// A page as the program serves it. By default it is there at once.
struct Page {
    // Stays an aggregate: {"private", "text/plain"} sets both fields, and {"..."} alone keeps HTML
    // and the immediate answer.
    std::string content, mimeType = "text/html";
    // A test that wants a slow page puts in a function that keeps the pointer and calls Ready()
    // later.
    std::function<void(ResponsePointer)> process = [](const ResponsePointer& response) { response->Ready(); };
};

struct PageStream : CBaseMiniComImplT<PageStream, IMiniStream> {
    explicit PageStream(std::string content) : content(std::move(content)) {}
    int Read(void* buffer, int size) override {
        // Gives at most what is left: ten bytes read in steps of four come as 4, 4, 2 and then 0,
        // which marks the end.
        const auto count = std::min<std::size_t>(size, content.size() - position);
        std::memcpy(buffer, content.data() + position, count);
        position += count;
        return static_cast<int>(count);
    }
    int Write(void*, int) override { return 0; }
    void SetSize(int) override {}
    // Leaves the position alone, so the content can be read just once from front to back.
    int Seek(int, int) override { return 0; }
    int TellPos() override { return static_cast<int>(position); }
    void SetState(int) override {}

    std::string content;
    // Never passes content.size(), or the subtraction in Read() would wrap around.
    std::size_t position = 0;
};

struct PageHandler : CBaseMiniComImplT<PageHandler, IUrlAsyncSchemeHandler> {
    explicit PageHandler(Page page) : page(std::move(page)) {}
    void OnProcessRequest(IUrlAsyncSchemeHandlerResponse* response) override { page.process(response); }
    void OnReadResponse(IUrlAsyncSchemeHandlerResponse*, bool*) override {}
    // Points into `page`, so the text is valid only while the handler lives.
    const char* GetMimeType() override { return page.mimeType.c_str(); }
    // Each call makes a new stream that begins at the first byte.
    bool GetStream(IMiniStream** out) override {
        *out = new PageStream(page.content);
        (*out)->AddRef();
        return true;
    }
    const char* GetFriendName() override { return nullptr; }

    Page page;
};

// Serves what `pages` holds and writes down who asked for what.
struct PageFactory : CBaseMiniComImplT<PageFactory, IUrlSchemeAsyncHandlerFactory> {
    bool CreateContentAsyncHandler(IBrowserInfo* browser, const char* url,
                                   IUrlAsyncSchemeHandler** out) override {
        // Noted before the lookup, so that requests for unknown pages are seen too.
        asked.emplace_back(browser->GetBrowserId(), url);
        const auto found = pages.find(url);
        if (found == pages.end())
            return false;
        *out = new PageHandler(found->second);
        (*out)->AddRef();
        return true;
    }

    // Found by the exact address. A handler has its own copy, so a later change here reaches only
    // later requests.
    std::map<std::string, Page> pages;
    std::vector<std::pair<int, std::string>> asked;
};

struct PageCalls : CBaseMiniComImplT<PageCalls, IJavascriptCallback> {
    explicit PageCalls(std::function<bool(const std::string&, ReplyPointer)> take) : take(std::move(take)) {}
    void OnCall(const char*, const char* text, bool* handled, IJavascriptCallbackAsync* reply) override {
        *handled = take(text, reply);
    }
    // Its result becomes `handled`. It may keep the reply pointer to answer after OnCall() has
    // returned.
    std::function<bool(const std::string&, ReplyPointer)> take;
};

struct Filter : CBaseMiniComImplT<Filter, IBrowseNavigateFilter> {
    void HandleJumpTo(const char* url, bool* handled) override {
        asked.push_back(std::string("jump ") + url);
        *handled = refuse;
    }
    // Only noted: `refuse` has no say here and the flag stays as the caller set it.
    void HandlePopup(const char* url, bool*) override { asked.push_back(std::string("popup ") + url); }

    std::vector<std::string> asked;
    bool refuse = true;
};

struct DocumentEvents : CBaseMiniComImplT<DocumentEvents, IDocumentEventCb> {
    void OnTitleChanged(const wchar_t* text) override { title = text; }
    void OnLoadError(const char* url) override { failed.emplace_back(url); }
    void OnLoadFinished() override { ++finished; }

    std::wstring title;
    // Grows over the life of the object, as `finished` does, so a test with several loads compares
    // with an earlier count. Of the titles only the last is kept.
    std::vector<std::string> failed;
    int finished = 0;
};
