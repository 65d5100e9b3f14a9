/*
 * Works the main window with real mouse and keyboard input, to check which control has the
 * keyboard and which window is in front. The fixture's helpers turn a control into a place on the
 * screen, walk a menu by counting steps, and press keys until the wanted control has the focus.
 * Input and the window manager's answers arrive some time later, so the tests wait for a visible
 * result before they go on, and pause for a fixed time where there is none to wait for. They share
 * one desktop object, so a setting changed on it has to be put back.
 */
#include "Postwerk/account/ui/ChangePwdForm.h"
#include "Postwerk/account/ui/CheckAddressForm.h"
#include "Postwerk/calendar/ui/reminder/SingleReminderForm.h"
#include "Postwerk/desktop/hotkey/HotKeyMapping.h"
#include "Postwerk/desktop/traymessage/TrayErrorMessageForm.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "tests/Postwerk/main-desktop/Hand.h"
#include "tests/Postwerk/main/Correspondents.h"
#include "tests/sample/SampleMail.h"
#include "tests/viewkit-desktop/Desktop.h"
#include "tests/viewkit/Helpers.h"

#include <thread>

using namespace Varnu;
using namespace ZQ::Testing;

// It is there before the toolkit starts.
static Desktop s_desktop;

// The capture tests reach the same desktop through this, as the object itself can be seen only in
// its own file.
Desktop& TheDesktop() {
    return s_desktop;
}

namespace {

class RealInput : public Correspondents {
protected:
    RealInput() {
        // No pages are served here. Each mail would be one more of the engine's error pages, and the engine
        // may take the keyboard as it changes between those.
        Control("email_content")->SetEnabled(false);
        form->MoveTo(0, 0);
        s_desktop.Activate(form->GetNativeWindow());
    }

    // Clicks the middle of the control: the window's corner on the screen, plus the control's
    // offset in the window, plus half its size. The place is worked out once, so the layout has to
    // be at rest before; a control that moves or is covered afterwards is missed, and the click
    // goes to whatever is there.
    void Mouse(ZQ::UI::IUIObject* control, const char* button = "1", const char* times = "1") const {
        Settle();
        const auto window = control->GetWindow()->GetRect(), rect = control->GetRect();
        Hand({"mousemove", std::to_string(window.x + rect.x + rect.width / 2),
              std::to_string(window.y + rect.y + rect.height / 2), "click", "--repeat", times, button});
    }

    // In the menu that is about to open.
    static void Choose(const char* textId) {
        // A failed ASSERT leaves only this helper, and the test that called it goes on.
        ASSERT_TRUE(WaitFor([&] { return MenuHas(textId); })) << textId;
        const Texts titles = MenuTitles();
        // The first Down goes to the first entry, so the one at index 2 takes three. This holds as
        // long as MenuTitles lists just the entries that Down stops at.
        const auto steps = std::ranges::find(titles, Said(textId)) - titles.begin() + 1;
        Hand({"key", "--repeat", std::to_string(steps), "Down"});
        Hand({"key", "Return"});
        ASSERT_TRUE(WaitFor([] { return MenuTitles().empty(); }));
    }

    // Shift and Tab, until the control has the keyboard.
    void BackTo(const char* name) {
        const CMiniComPointerT<Diary> heard(new Diary);
        form->GetNativeWindow()->AddListener(heard.Get());
        // Forty presses are the limit, so that a control which Tab never reaches ends in a failure
        // with its name and not in an endless loop.
        for (int i = 0; i < 40 && !Control(name)->HasFocus(); ++i) {
            // Shift and Tab are two keys, and the focus is looked at again only when both have
            // been heard. Otherwise a Tab still on its way could carry it past the control.
            heard->keys.clear();
            Hand({"key", "shift+Tab"});
            ASSERT_TRUE(WaitFor([&] { return heard->keys.size() >= 2; })); // both have arrived
        }
        form->GetNativeWindow()->RemoveListener(heard.Get());
        ASSERT_TRUE(Control(name)->HasFocus()) << name;
    }

    // Through the folders of the left bar, some of which may be hidden.
    void DownTo(const std::string& wanted) {
        // Empty while none of the folders has the keyboard, which the wait below takes for a move
        // that is not finished.
        const auto find = [this] {
            for (const char* folder : {"email_tab", "star", "draft", "sent", "allmail", "junk", "delete"})
                if (Control(folder)->HasFocus())
                    return std::string(folder);
            return std::string();
        };
        // The wait itself fills in next, and only a folder other than the present one counts as a
        // step. The wanted folder has to lie further down: past the last one nothing changes any
        // more and the wait fails.
        for (std::string at = find(), next; at != wanted; at = next) {
            Hand({"key", "Down"});
            ASSERT_TRUE(WaitFor([&] { return !(next = find()).empty() && next != at; })) << at;
        }
    }
};

TEST_F(RealInput, DeleteTakesOneConversationHoweverLongOrOftenItIsPressed) {
    HotKeyNS::CHotKeyMapping::GetInstance()->Init();
    // Put in backwards, since the latest mail stands on top and A is to be the first row.
    for (const char* subject : {"D", "C", "B", "A"})
        Put({.subject = subject, .read = true});
    SignIn();
    Mouse(list[L"A"]);
    EXPECT_SOON(Control("tab_delete")->IsEnabled(), true);
    // Two presses 150 milliseconds apart count as one, so B stays although it comes next after A.
    Hand({"key", "--repeat", "2", "--repeat-delay", "150", "Delete"});
    EXPECT_SOON(OnServer("INBOX"), {"B", "C", "D"});

    // Long enough for the next press to count as a new one. The key is then held for two seconds
    // with repeating switched on, and all of that takes only B.
    Pause(600);
    s_desktop.RepeatKeys(true);
    Hand({"keydown", "Delete"});
    Pause(2'000);
    Hand({"keyup", "Delete"});
    s_desktop.RepeatKeys(false);
    // Time for a deletion too many to reach the server before the mails are looked at.
    Pause(300);
    EXPECT_SOON(OnServer("INBOX"), {"C", "D"});
}

TEST_F(RealInput, TheMouseOpensMarksAndMoves) {
    for (const char* subject : {"C", "B", "A"})
        Put({.subject = subject, .read = true});
    SignIn();
    // Button 3 is the right one and opens the menu, which Choose then walks with the keyboard.
    Mouse(list[L"C"], "3");
    Choose("Mark as unread");
    EXPECT_SOON(OnServer("INBOX", "UNSEEN"), {"C"});
    EXPECT_SOON(Shown("email_badge"), L"1");

    Mouse(list[L"A"]);
    EXPECT_SOON(Control("tab_archive")->IsEnabled() && Control("tab_reply")->IsEnabled(), true);
    Mouse(Control("tab_archive"));
    EXPECT_SOON(OnServer("Archive"), {"A"});
    EXPECT_SOON(list.Selected(), {L"B"});
    Mouse(Control("allmail"));
    EXPECT_SOON(list.Titles(), {L"A"});
}

TEST_F(RealInput, ADoubleClickBringsTheMailsWindowToTheFrontForGood) {
    Put({.subject = "A", .read = true});
    SignIn();
    const auto isInFront = [] {
        ZQ::UI::IUIObject* const control = FindInWindows("account_info");
        return control && control->GetWindow()->IsForeground();
    };
    // The first double click makes the window. The second finds it open behind the main window and
    // has to raise it.
    for (const char* what : {"opened", "raised"}) {
        s_desktop.Activate(form->GetNativeWindow());
        Mouse(list[L"A"], "1", "2");
        EXPECT_TRUE(WaitFor(isInFront)) << what;
        // In front once is not enough: the main window, which was clicked, could still come back
        // over it.
        Pause(300);
        EXPECT_TRUE(isInFront()) << what;
    }
}

TEST_F(RealInput, WhatComesByItselfLeavesTheKeyboardToThePerson) {
    Put({.subject = "A", .read = true});
    SignIn();
    const auto context = account->GetContext();
    // Each case names a control by which its window is found, and the call that opens that window.
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"password_id",
         [&] { UI::IChangePwdFormAction::ShowForm(context->GetContextId(), L"Refused.", true); }},
        {"error_msg", [] { UI::CTrayErrorMessageForm::ShowMessage(L"The disk is full."); }},
        {"btn_snooze", [&] { UI::CSingleReminderForm::ShowForm(context, "meeting"); }}};
    Mouse(Control("old_search_frame_layout"));
    EXPECT_SOON(Control("filter_edit")->HasFocus(), true);
    std::wstring typed;
    for (const auto& [control, show] : cases) {
        show();
        ASSERT_TRUE(WaitFor([&] { return FindInWindows(control); }));
        Pause(500); // until the desktop has settled too
        Hand({"type", "ab"});
        // The text grows from round to round, \"ab\", \"abab\", \"ababab\", so letters that went
        // to one of the new windows are missed at once.
        typed += L"ab";
        EXPECT_SOON(std::wstring(Control("filter_edit")->GetText()), typed);
        FindInWindows(control)->GetWindow()->Close(0);
    }
    // Nor does it come under the mouse.
    for (const int x : {400, 900}) {
        Hand({"mousemove", std::to_string(x), "700"});
        cases[2].second();
        ASSERT_TRUE(WaitFor([&] { return FindInWindows("btn_snooze"); }));
        auto* const reminder = FindInWindows("btn_snooze")->GetWindow();
        // With the mouse at 400 the reminder has to begin to the right of 400, and with the mouse
        // at 900 it must not, so it goes to the side where the pointer is not.
        EXPECT_NE(reminder->GetRect().x > 400, x == 900);
        reminder->Close(0);
        // The old reminder has to be gone, or the next round would find it and take it for the new
        // one.
        EXPECT_SOON(FindInWindows("btn_snooze") == nullptr, true);
    }
}

TEST_F(RealInput, ADoubleClickOnAReminderLeavesItsAppointmentInFront) {
    SignIn();
    const auto context = account->GetContext();
    context->AppRes()->EMailSyncToDbLoop()->ASyncSaveAppointment(
        "BEGIN:VCALENDAR\r\nBEGIN:VEVENT\r\nUID:call\r\nSUMMARY:Call\r\nDTSTART:20200101T090000Z\r\n"
        "BEGIN:VALARM\r\nACTION:DISPLAY\r\nTRIGGER:-PT15M\r\nEND:VALARM\r\nEND:VEVENT\r\nEND:VCALENDAR\r\n",
        {0, PluginNS::EMailNS::meeting_type_appointment, {}});
    const auto meetings = PluginNS::CMeetingManager::Of(context);
    // The appointment is saved in the background, and the reminder names it by its UID, so it has
    // to be there first.
    ASSERT_TRUE(WaitFor([&] { return meetings->GetMeeting("call") != nullptr; }));
    UI::CSingleReminderForm::ShowForm(context, "call");
    ASSERT_TRUE(WaitFor([] { return FindInWindows("meeting_item_panel"); }));
    FindInWindows("meeting_item_panel")->GetWindow()->MoveTo(40, 40); // above the main window
    Pause(500);
    Mouse(FindInWindows("meeting_item_panel"), "1", "2");
    EXPECT_SOON(FindInWindows("meeting_item_panel") == nullptr, true);
    ASSERT_TRUE(WaitFor([] { return FindInWindows("caption_tex"); }));
    // The reminder closes as the appointment opens, and a closing window can hand the front to
    // another one, so this is looked at only after things have calmed down.
    Pause(500);
    EXPECT_SOON(FindInWindows("caption_tex")->GetWindow()->IsForeground(), true);
}

TEST_F(RealInput, AnErrorThatAClickHasCoveredComesForwardWhenItHappensAgain) {
    SignIn();
    const auto show = [] { UI::CTrayErrorMessageForm::ShowMessage(L"The mail could not be moved."); };
    show();
    ASSERT_TRUE(WaitFor([] { return FindInWindows("error_msg"); }));
    Pause(500);
    Mouse(Control("old_search_frame_layout"));
    Pause(500);
    show();
    Pause(500);
    // Mouse clicks a place on the screen, so it hits the button only if the second call has really
    // brought the message out from behind the main window.
    Mouse(FindInWindows("error_msg")->GetWindow()->FindControl("ok"));
    EXPECT_SOON(FindInWindows("error_msg") == nullptr, true);
}

// It would go on into the main window, or into a letter that is being written.
TEST_F(RealInput, ARefusedPasswordIsTypedAgainIntoItsField) {
    SignIn();
    UI::IChangePwdFormAction::ShowForm(account->GetContext()->GetContextId(), L"Refused.", true);
    ASSERT_TRUE(WaitFor([] { return FindInWindows("password_id"); }));
    Pause(500);
    // Holding on to the window keeps its address from being used again, so the next one cannot be
    // mistaken for it in the comparison below.
    const CMiniComPointerT<ZQ::UI::INativeWindow> refused(FindInWindows("password_id")->GetWindow());
    Mouse(FindInWindows("password_id"));
    EXPECT_SOON(FindInWindows("password_id")->HasFocus(), true); // the window manager takes its time
    Hand({"type", "wrong"});
    Hand({"key", "Return"});
    ASSERT_TRUE(WaitFor([&] { // the first may have gone, and the next one come, at once
        auto* const field = FindInWindows("password_id");
        return field && field->GetWindow() != refused.Get();
    }));
    // Nothing is clicked this time. The new window follows from what the person has just typed, so
    // its field has to take the keyboard by itself.
    EXPECT_SOON(FindInWindows("password_id")->HasFocus(), true);
    Hand({"type", "again"});
    EXPECT_SOON(std::wstring(FindInWindows("password_id")->GetText()), L"again");

    // Where the server takes its time, the person has gone on to something else.
    FindInWindows("password_id")->GetWindow()->Close(0);
    Mouse(Control("old_search_frame_layout"));
    EXPECT_SOON(Control("filter_edit")->HasFocus(), true);
    // The same call as before, but now the person is in the search field, and the keyboard has to
    // stay there.
    UI::IChangePwdFormAction::ShowForm(account->GetContext()->GetContextId(), L"Refused.", true);
    ASSERT_TRUE(WaitFor([] { return FindInWindows("password_id"); }));
    Pause(500);
    Hand({"type", "ab"});
    EXPECT_SOON(std::wstring(Control("filter_edit")->GetText()), L"ab");
}

// Letters would go on into a field that shows neither its ring nor the caret.
TEST_F(RealInput, TheKeyboardComesBackFromACheckThatHasHardlyBegun) {
    SignIn();
    Control("email_list")->SetFocus();
    // As on a busy machine, it gets round to the check's window at any moment.
    const std::jthread busyManager([](const std::stop_token& isOver) {
        for (int i = 0; !isOver.stop_requested(); ++i) {
            s_desktop.HoldManager(true);
            std::this_thread::sleep_for(std::chrono::milliseconds(i * 67 % 400));
            s_desktop.HoldManager(false);
            std::this_thread::sleep_for(std::chrono::milliseconds(i * 7 % 30));
        }
    });
    for (int i = 0; i < 10; ++i) {
        // Any number is an answer, even 0, so an optional tells it from no answer yet.
        std::optional<int> result;
        Hand({"key", "Shift_L"}); // or the window manager would leave the keyboard where it is
        UI::PopupCheckAddressForm(form, "127.0.0.1:1", [&](int found) { result = found; });
        EXPECT_SOON(result.has_value(), true);
        Pause(500); // until the desktop has settled too
        EXPECT_SOON(Control("email_list")->HasFocus(), true);
    }
}

TEST_F(RealInput, KeysAlonePageSearchAndMove) {
    PutFillerMail(Server(), user, 70);
    Put({.subject = "会议记录", .text = "预算报告"});
    SignIn();
    list[L"会议记录"];
    EXPECT_SOON(std::ranges::count(list.TextsOf("email_summary"), Said("loading...")),
                0); // so they can be found
    // The loading row stands below the last conversation, and must come into sight with it.
    ASSERT_TRUE(WaitFor([&] {
        // Pressed anew on each try, as more mails may have been loaded since and the last row is
        // then another one. Note 1 is the very last.
        Hand({"key", "End"});
        Pause(200);
        return list.Selected() == Texts{L"Note 1 about the order"};
    })) << "list has the keyboard: "
        << Control("email_list")->HasFocus() << ", selected " << testing::PrintToString(list.Selected())
        << " of " << testing::PrintToString(list.Titles());
    Hand({"key", "Menu"});
    Choose("Star");
    EXPECT_SOON(OnServer("INBOX", "FLAGGED"), {"Note 1 about the order"});

    // The word stands only in the mail's text, 预算报告, and not in its subject, 会议记录, so the search
    // can find it only once the text is in the index.
    AwaitIndex("预算", 1);
    BackTo("old_search_frame_layout");
    Hand({"key", "space"});
    EXPECT_SOON(Control("filter_edit")->HasFocus(), true);
    InputMethod(L"", L"预算");
    Hand({"key", "Return"});
    EXPECT_SOON(list.Titles(), {L"会议记录"});
    Hand({"key", "Tab"});
    EXPECT_SOON(Control("email_list")->HasFocus(), true);
    Hand({"key", "Down", "Menu"});
    Choose("Move to Trash");
    EXPECT_SOON(OnServer("Trash").size(), 1u);

    // One more step back from the badge leads into the folders, where Down goes on to the trash.
    BackTo("email_badge");
    Hand({"key", "shift+Tab"});
    DownTo("delete");
    EXPECT_SOON(Shown("caption_lab"), Said("Delete_menu"));
    EXPECT_SOON(list.Titles(), {L"会议记录"});
}

} // namespace
