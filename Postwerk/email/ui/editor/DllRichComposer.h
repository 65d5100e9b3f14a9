#pragma once

#include "RichComposer/RichComposer.h"

#include <boost/shared_ptr.hpp>

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace Varnu::PluginNS {

// What the editor holds at one moment. Texts are UTF-8.
struct html_info_t {
    std::string source;  // to be loaded again
    std::string handled; // to be sent
    std::string seen;    // the same without what a quoted mail hides, if that was asked for
    std::map<std::string, std::string> cidPaths; // the files of the person's own pictures
    std::vector<std::string> ignore;
    std::string plain;
    std::set<std::string> exists; // the keys of the stored parts that it shows
    bool asLoaded = false;
};

// The editor plug-in in the module's own terms. Without the plug-in it does nothing and answers false. UI
// thread.
class CDllRichComposer {
public:
    using ContentCallback =
        std::function<void(boost::shared_ptr<html_info_t>)>; // null: the page gave no answer
    using DropCallback = std::function<void(std::vector<std::wstring>)>;

    CDllRichComposer();

    void Attach(ZQ::UI::IUIObject* host) { __Call(&IRichComposer::Attach, host); }
    // No callback comes after this.
    void Close() { __Call(&IRichComposer::Close); }

    bool LoadHtml(const std::string& html) {
        return __Call(&IRichComposer::LoadHtml, html.data(), int(html.size()));
    }
    // Handles events while it waits.
    bool GetHtmlContent(html_info_t& info);
    bool AsyncGetHtmlContent(ContentCallback callback);
    // For a page that gives no answer: the text as it was a moment ago; nothing when it was never changed.
    std::optional<std::string> GetReportedHtml();
    void SetCloudFileBeforeGetHtml(const std::string& list);
    void AskForSeenHtml(bool asks) { __Call(&IRichComposer::AskForSeenHtml, asks); }
    void SetJSDropCallback(DropCallback callback);

    void SetFocus() { __Call(&IRichComposer::SetFocus); }
    void SetVisible(bool visible) { __Call(&IRichComposer::SetVisible, visible); }
    void InsertHtml(const std::string& html, const std::string& options) {
        __Call(&IRichComposer::InsertHtml, html.c_str(), options.c_str());
    }
    void RemoveTplStr(const std::string& text) { __Call(&IRichComposer::RemoveTplStr, text.c_str()); }
    void ShowEditorNote(const char* text) { __Call(&IRichComposer::ShowEditorNote, text); }
    void HideEditorNote() { __Call(&IRichComposer::HideEditorNote); }
    void DoImagePaste() { __Call(&IRichComposer::DoImagePaste); }

private:
    template <class Result, class... Params, class... Args>
    Result __Call(Result (IRichComposer::*operation)(Params...), Args... args) {
        return m_editor ? (m_editor.Get()->*operation)(args...) : Result();
    }

    const CMiniComPointerT<IRichComposer> m_editor;
};

} // namespace Varnu::PluginNS
