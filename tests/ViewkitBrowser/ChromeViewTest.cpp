/*
 * Drives a browser view through its CChromeView wrapper, first unattached, where the id is 0, then
 * attached, and reads each result of start pages, script and HTML text from the page's title.
 */
#include "DllUIWrapper/wrapper/ChromeView.h"
#include "tests/ViewkitBrowser/Browser.h"

using Varnu::UI::CChromeView;

TEST_F(BrowserTest, IsDrivenByItsWrapper) {
    CChromeView wrapper;
    EXPECT_EQ(wrapper.GetBrowserId(), 0);
    wrapper.ShowDefaultPage(); // nowhere yet
    wrapper.Attach(window["view"]);
    EXPECT_EQ(wrapper.GetBrowserId(), view->GetBrowserId());

    factory->pages["fs://res/index2.html"] = {"<title>start</title>"};
    factory->pages["fs://res/blank.html"] = {"<title>blank</title>"};
    wrapper.ShowDefaultPage();
    EXPECT_TRUE(WaitForTitle(L"start"));
    // The flag is static, so it is put back below for whoever comes next.
    CChromeView::g_blank = true;
    wrapper.ShowDefaultPage();
    EXPECT_TRUE(WaitForTitle(L"blank"));
    CChromeView::g_blank = false;
    wrapper.CallJS("document.title = 'by script'");
    EXPECT_TRUE(WaitForTitle(L"by script"));
    wrapper.ShowHtml("<title>as text</title>", L"fs://res/text.html");
    EXPECT_TRUE(WaitForTitle(L"as text"));
}
