/*
 * Drags with the mouse on a running desktop and checks what arrives in the compose window.
 * DragUntil hands a shell script for xdotool to s_desktop, waits for the marker file that the
 * script leaves at its end, and then polls the condition of the test. Marker files also keep the
 * other scripts and a second process of this program in step with the tests.
 */
#include "DllUIWrapper/helper/DllUtils.h"
#include "platform/viewkit/Exchange.h"
#include "tests/Postwerk/compose/Compose.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/viewkit-desktop/Desktop.h"

#include <fstream>
#include <gmock/gmock.h>

using namespace ZQ::Testing;
using namespace ZQ::UI;
using namespace testing;

namespace {

// It is there before the toolkit starts.
Desktop s_desktop;

// Gives "x y" on the screen: window origin plus the control's place in it plus an offset. With a
// window at 20, 40 and a control at 100, 50 the defaults make "132 102".
std::string Place(IUIObject* control, int x = 12, int y = 12) {
    const auto on = control->GetWindow()->GetRect(), in = control->GetRect();
    return std::to_string(on.x + in.x + x) + ' ' + std::to_string(on.y + in.y + y);
}

// On a loaded machine source and target sometimes miss each other, and the person has to try again.
bool DragUntil(const std::string& from, const std::string& to, const std::function<bool()>& done) {
    for (int attempt = 0; attempt < 5; ++attempt) {
        // A marker left by the attempt before would end the wait below at once, while the new
        // script still moves the mouse.
        std::filesystem::remove("dropped");
        // The small steps with the button down let the drag begin, and the repeated arrivals give
        // the target motion to notice.
        s_desktop.Start({"sh", "-c",
                         "xdotool mousemove " + from +
                             " sleep 0.1 mousedown 1 sleep 0.1 mousemove_relative 2 2;"
                             "for i in 1 2 3 4 5 6; do xdotool mousemove_relative 5 0 sleep 0.05; done;"
                             "for i in 1 2 3 4 5 6; do xdotool mousemove " +
                             to +
                             " sleep 0.05 mousemove_relative 1 1 sleep 0.05; done;"
                             "xdotool mouseup 1; touch dropped"});
        WaitFor([] { return std::filesystem::exists("dropped"); });
        // The marker says only that the button is up; the drop may take effect later. The next
        // attempt uses the same two positions again.
        if (WaitFor(done, 3'000))
            return true;
    }
    return false;
}

class DragTest : public Test {
protected:
    static void SetUpTestSuite() { Compose::Prepare(); }

    DragTest() {
        window->MoveTo(20, 40);
        s_desktop.Activate(window->GetNativeWindow());
    }

    // The window is built from the account's context, so the account is declared first and
    // destroyed last.
    StoreAccount account;
    Compose window{account.Context()};
};

TEST_F(DragTest, ATokenMovesFromToToCc) {
    window.TypeInto("to", L"Ann Doe <ann@example.org>;ben@example.org;");
    EXPECT_TRUE(DragUntil(Place(window.TokenViews("to")[0]), Place(window.Input("cc")),
                          [&] { return window.Tokens("to").size() == 1; }));
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"ben@example.org"));
    EXPECT_THAT(window.Tokens("cc"), ElementsAre(L"Ann Doe (ann@example.org)"));
}

TEST_F(DragTest, ATokenStaysWhenItsAddressIsDroppedIntoAText) {
    window.TypeInto("to", L"ann@example.org;");
    EXPECT_TRUE(DragUntil(Place(window.TokenViews("to")[0]), Place(window["editor"], 30, 18),
                          [&] { return window.Holds("/ann@example.org/.test(body.textContent)"); }));
    // The condition is met as soon as the address is in the text, and a wrong removal of the token
    // could still follow.
    Settle();
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"ann@example.org"));
}

TEST_F(DragTest, WhatComesFromElsewhereShowsItsAddress) {
    struct TextSource : CBaseMiniComImplT<TextSource, IDragSiteCallback> {
        void OnStartDrag(IUIObject*, IWriteExchangeData* data) override {
            data->SetText(L"Ben <eve@evil.example>");
        }
        void OnDragSourceCancel(IUIObject*) override {}
        void OnDragSourceDrop(IUIObject*) override {}
    };
    window["subject"]->SetDragSite(new TextSource);
    EXPECT_TRUE(DragUntil(Place(window["subject"]), Place(window.Input("to")),
                          [&] { return !window.Tokens("to").empty(); }));
    // The name Ben from the dropped text must not show, and the second drag must not bring it
    // back.
    ASSERT_THAT(window.Tokens("to"), ElementsAre(L"eve@evil.example"));
    EXPECT_TRUE(DragUntil(Place(window.TokenViews("to")[0]), Place(window.Input("cc")),
                          [&] { return window.Tokens("to").empty(); }));
    EXPECT_THAT(window.Tokens("cc"), ElementsAre(L"eve@evil.example"));
}

TEST_F(DragTest, ABackspaceHeldTooLongTakesNoRecipient) {
    window.TypeInto("to", L"ann@example.org;ben@example.org;cl");
    s_desktop.RepeatKeys(true);
    s_desktop.Start({"sh", "-c", "xdotool keydown BackSpace sleep 1.5 keyup BackSpace; touch released"});
    ASSERT_TRUE(WaitFor([] { return std::filesystem::exists("released"); }));
    // The desktop is shared by all tests here, so the repetition is switched off again.
    s_desktop.RepeatKeys(false);
    Settle();
    EXPECT_STREQ(window.Input("to")->GetText(), L"");
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"ann@example.org", L"ben@example.org"));
}

TEST_F(DragTest, SelectedWordsMoveInsideTheText) {
    window.Write("wandering, and the rest stays");
    // Called for its effect in the page: the caret goes to the start, then the search marks the
    // word that is dragged.
    window.Holds("(Caret.toStart(), find('wandering'))");
    EXPECT_TRUE(DragUntil(Place(window["editor"], 30, 18), Place(window["editor"], 500, 18),
                          [&] { return window.Holds("/stays\\s?wandering/.test(body.textContent)"); }));
}

TEST_F(DragTest, AMouseThatSlipsInAClickOnMarkedWordsLeavesTheKeysToThePerson) {
    window.Write("wandering, and the rest stays");
    window.Holds("(Caret.toStart(), find('wandering'))");
    // The script slips by 12 points with the button down, then waits for "clicked" up to 600 times
    // 0.1 seconds before it types X.
    s_desktop.Start(
        {"sh", "-c",
         "xdotool mousemove " + Place(window["editor"], 30, 18) +
             " sleep 0.1 mousedown 1 mousemove_relative 12 1 mouseup 1; "
             "for i in $(seq 600); do [ -e clicked ] && break; sleep 0.1; done; "
             "xdotool key X sleep 0.5 click 1; touch typed"}); // also when the program stands still
    ASSERT_TRUE(WaitFor([&] { return window.Holds("getSelection().isCollapsed"); }));
    std::ofstream("clicked").close();
    ASSERT_TRUE(WaitFor([] { return std::filesystem::exists("typed"); }));
    // X has to stand inside the word, as in "wandXering, and". Had the word still been marked, X
    // would have replaced it.
    EXPECT_TRUE(WaitFor([&] { return window.Holds("/^w\\w*X\\w*g, and/.test(body.textContent)"); }));
}

// Runs in a second process of this program.
TEST(Drag, DISABLED_OtherProgram) {
    struct FileSource : CBaseMiniComImplT<FileSource, IDragSiteCallback> {
        // Each start of a drag counts up, so the files are "note 1.txt", "note 2.txt" and so on,
        // with equal contents.
        void OnStartDrag(IUIObject*, IWriteExchangeData* data) override {
            CMiniComPointerT<IDllList> names, contents;
            Varnu::DllUtils::WStringListToDllList({L"note " + std::to_wstring(++count) + L".txt"},
                                                  names.Receive());
            Varnu::DllUtils::BufferListToDllList({"from outside"}, contents.Receive());
            data->SetFiles(names.Get(), contents.Get());
        }
        void OnDragSourceCancel(IUIObject*) override {}
        void OnDragSourceDrop(IUIObject*) override {}
        int count = 0;
    };
    AddLayout("files.xml", R"(<window width="100" height="100"><panel name="file" weight="1"/></window>)");
    INativeWindow* const files =
        Varnu::CDllApplication::GetServices()->GetXmlUIService()->CreateNativeWindow("files.xml");
    files->FindControl("file")->SetDragSite(new FileSource);
    files->MoveTo(880, 100);
    s_desktop.Activate(files);
    // Written last, since the waiting test takes this file as the sign that the window can be
    // dragged from, and reads the position out of it.
    MakeFile("other", Place(files->FindControl("file")));
    WaitFor([] { return false; }); // until it is stopped
}

TEST_F(DragTest, AFileComesFromAnotherProgramOntoTheTextOrTheWindow) {
    std::filesystem::remove("other");
    // The filter matches the disabled test alone, so the second process does not start a third.
    const int other =
        s_desktop.Start({"env", "-u", "GTEST_FILTER", std::filesystem::read_symlink("/proc/self/exe"),
                         "--gtest_also_run_disabled_tests", "--gtest_filter=*OtherProgram"});
    ASSERT_TRUE(WaitFor([] { return std::filesystem::exists("other"); }));
    for (std::size_t count = 1; const char* target : {"editor", "subject"}) {
        EXPECT_TRUE(DragUntil(Varnu::FileContentHelper::Load(std::string("other")), Place(window[target]),
                              [&] {
                                  // Drafts are saved at each poll, because the attachments are
                                  // counted in the stored mail: one after the editor, two after
                                  // the subject.
                                  window.After([&] { window->AutoSaveDraft(); });
                                  return window.Stored() &&
                                         window.Stored()->GetAttachmentList().size() == count;
                              }))
            << target;
        ++count;
    }
    s_desktop.Stop(other);
    EXPECT_EQ(Varnu::FileContentHelper::Load(window.Stored()->GetAttachmentList().at(0)->GetFullPath()),
              "from outside");
}

} // namespace
