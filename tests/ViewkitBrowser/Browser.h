/*
 * Provides the fixture for tests of the browser view: a window filled by the view, a factory that
 * serves pages from memory, and an object that records the view's document events. The constructor
 * connects them before a test begins. A test puts pages into the factory, opens them, and waits
 * for what arrives in calls or document.
 */
#pragma once

#include "platform/viewkit/Testing.h"
#include "tests/ViewkitBrowser/Pages.h"
#include "tests/viewkit/Helpers.h"

#include <gtest/gtest.h>

using namespace ZQ::Testing;

// A window that is all browser view, and a program that serves its pages.
class BrowserTest : public testing::Test {
protected:
    BrowserTest() {
        view->AddJavaCallback(new PageCalls([this](const std::string& text, const ReplyPointer&) {
            calls.push_back(text);
            // Leaves the call unhandled, so that callbacks added later by a test still receive it.
            return false;
        }));
        ZQ::UI::GetApplication()->QueryInterface("IChromeAppFeature", feature.ReceiveVoid());
        for (const char* prefix :
             {"fs://", "cid:", "avatar://", "zorvan://", "localfile://", "zorvanplugin://"})
            feature->RegisterSchemeHandlerFactory(prefix, factory.Get());
        view->SetDocumentEventCallback(document.Get());
    }

    void Open(const std::string& html) {
        factory->pages["fs://res/page.html"] = {html};
        // The counter goes on over several pages, so the wait is for one more than before.
        const int before = document->finished;
        view->OpenUrl(L"fs://res/page.html");
        ASSERT_TRUE(WaitFor([&] { return document->finished > before; }));
    }
    bool WaitForTitle(const std::wstring& title) {
        return WaitFor([&] { return document->title == title; });
    }

    static constexpr const char* kLayout = R"(<window id="test" width="400" height="300">
        <browser name="view" weight="1"/></window>)";
    std::vector<std::string> calls; // outlives the window, whose page goes on calling while it closes
    const TestWindow window{kLayout};
    IChromeViewAction* const view = window.As<IChromeViewAction>("view", "IChromeViewAction");
    CMiniComPointerT<IChromeAppFeature> feature;
    const CMiniComPointerT<PageFactory> factory{new PageFactory};
    const CMiniComPointerT<DocumentEvents> document{new DocumentEvents};
};
