/*
 * Puts the rich-text editor plug-in into a small test window and gives tests the means to drive
 * and read it. The constructor loads the plug-in, serves its script through a page factory and
 * attaches the editor to the window; Load then sets the text and waits for the focus that later
 * keys need. Tests read back by two roads: Content and Body ask the editor for its HTML, while
 * Value runs a script expression in the page. Its answers come through the native callback into
 * calls, the same list that takes whatever else the page reports, so each question carries a mark
 * of its own.
 */
#pragma once

#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/file/FSOrFileContentHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "RichComposer/EMailEditorJSonUtlis.h"
#include "RichComposer/RichComposer.h"
#include "kernel/Extcore.h"
#include "tests/ViewkitBrowser/Pages.h"
#include "tests/viewkit/Helpers.h"

#include <gmock/gmock.h>

using namespace ZQ::Testing;
using testing::HasSubstr;
using testing::Not;

// The plug-in in a window of its own, with its real script.
class EditorTest : public testing::Test {
protected:
    // The order counts: the plug-in is loaded before its component is created, and the script and
    // both scheme handlers are in place before Attach, so the page finds them from the start.
    EditorTest() {
        using Varnu::CGlobalPathManager;
        GetExtcore()->LoadPlugin(
            CGlobalPathManager::GetResFolderFile("../PlugIns/libRichComposer.dylib").c_str());
        pages->pages["fs://res/edit.js"] = {
            Varnu::FSOrFileContentHelper::Load(CGlobalPathManager::GetResFolderFile("web.fs@edit.js"))};
        CMiniComPointerT<IChromeAppFeature> browsers;
        ZQ::UI::GetApplication()->QueryInterface("IChromeAppFeature", browsers.ReceiveVoid());
        for (const char* prefix : {"fs://", "cid:"})
            browsers->RegisterSchemeHandlerFactory(prefix, pages.Get());
        view->AddJavaCallback(new PageCalls([this](const std::string& text, const ReplyPointer&) {
            calls.push_back(text);
            return false;
        }));
        editor = ExtcoreNS::CreateComponent<IRichComposer>(RichComposerNS::ResNS::kComponentId);
        editor->Attach(window["host"]);
    }

    void Load(const std::string& body) {
        const std::string page = "<html><body>" + body + "</body></html>";
        editor->LoadHtml(page.data(), int(page.size()));
        editor->SetFocus();
        ASSERT_TRUE(WaitFor([&] { return Value("document.hasFocus()") == "true"; }));
    }

    // Throws when there is nothing to give, because ASSERT_TRUE needs a function without a result;
    // GoogleTest reports the exception as a failure.
    editor_content_t Content() {
        CMiniComPointerT<IHandleHtmlResult> result;
        if (!editor->GetHtmlContent(result.Receive()))
            throw std::runtime_error("the page gives no content");
        // These values go by position and must follow the order of the fields. The CID map and the
        // set of existing CIDs are filled in below.
        editor_content_t content{
            result->GetSourceHtml(), result->GetHandledHtml(), result->GetPlainText(), {}, {}, {},
            result->IsAsLoaded(),    result->GetSeenHtml()};
        CMiniComPointerT<IDllStringMap> paths;
        result->GetCIDPathMap(paths.Receive());
        Varnu::DllUtils::DllStringMapToSSMap(paths.Get(), content.cidPaths);
        CMiniComPointerT<IDllList> parts;
        result->GetExistCIDList(parts.Receive());
        Varnu::DllUtils::DllListToStringSet(parts.Get(), content.exists);
        return content;
    }
    std::string Body() { return Content().source; }

    // Keys and script calls travel on different roads, so a test waits for what a key does.
    testing::AssertionResult Becomes(const testing::Matcher<std::string>& matcher) {
        const auto matches = [&] {
            CMiniComPointerT<IHandleHtmlResult> content; // a page that is busy for long gives none yet
            return editor->GetHtmlContent(content.Receive()) && matcher.Matches(content->GetSourceHtml());
        };
        if (WaitFor(matches))
            return testing::AssertionSuccess();
        return testing::AssertionFailure() << "the text is " << Body();
    }

    // Of a script expression in the editor's page.
    std::string Value(const std::string& expression) {
        // The closing "=" keeps the answer to "value1=" apart from that to "value10=".
        const std::string mark = "value" + std::to_string(++m_asked) + "=";
        // The brackets let an expression be a comma sequence, whose last value is the answer. An
        // exception in the page comes back as the answer's text.
        view->CallJS(("try { callNative('" + mark + "' + (" + expression + ")) } catch (e) { callNative('" +
                      mark + "' + e) }")
                         .c_str());
        const auto answer = [&] {
            return std::ranges::find_if(calls, [&](auto& call) { return call.starts_with(mark); });
        };
        // The answer is looked up anew after the wait, since a growing vector invalidates
        // iterators.
        return WaitFor([&] { return answer() != calls.end(); }) ? answer()->substr(mark.size()) : "no answer";
    }
    // Going to the start first makes find() take the first occurrence. The words stand in a
    // single-quoted script string, so they must hold no apostrophe.
    void Select(const std::string& words) {
        ASSERT_EQ(Value("(Caret.toStart(), find('" + words + "'))"), "true");
    }
    // As the engine reports a paste.
    void PasteHtml(const std::string& html) {
        // The HTML stands in a template literal: both kinds of quotes may occur in it, but no
        // backtick.
        Value("(data => (data.setData('text/html', `" + html +
              "`), body.dispatchEvent(new ClipboardEvent('paste', {clipboardData: data, bubbles: "
              "true}))))(new DataTransfer)");
    }
    void ClickOn(const std::string& selector, Button button = Button::Left) {
        // A box at x 10 that is 40 wide has its middle at 30, counted from the page's edge; the
        // editor's place in the window is added below.
        const auto middle = [&](const std::string& axis, const std::string& size) {
            return std::stoi(Value("(box => box." + axis + " + box." + size + " / 2)(body.querySelector('" +
                                   selector + "').getBoundingClientRect())"));
        };
        const auto page = window["editor"]->GetRect();
        ClickAt(window.Get(), page.x + middle("x", "width"), page.y + middle("y", "height"), button);
    }
    // A control of the pop-up or form that has just opened.
    static ZQ::UI::IUIObject* InPopup(const char* name) {
        if (!WaitFor([&] { return FindInWindows(name); }))
            throw std::runtime_error(std::string("nothing shows ") + name);
        return FindInWindows(name);
    }

    std::vector<std::string> calls; // outlives the window, whose page goes on calling while it closes
    const TestWindow window{R"(<window width="840" height="400">
        <include name="host" layout="email/editor_pane.xml" weight="1"/></window>)"};
    // Members are initialised in the order of their declaration, so this one must stay behind
    // window.
    IChromeViewAction* const view = window.As<IChromeViewAction>("editor", "IChromeViewAction");
    const CMiniComPointerT<PageFactory> pages{new PageFactory};
    CMiniComPointerT<IRichComposer> editor;

private:
    int m_asked = 0;
};

// 40 by 20 pixels, in Base64.
inline constexpr char kTinyPng[] = "iVBORw0KGgoAAAANSUhEUgAAACgAAAAUAQMAAADFiO34AAAAA1BMVEX/"
                                   "AAAZ4gk3AAAADElEQVQI12NgGBgAAAB4AAHa7aJXAAAAAElFTkSuQmCC";
