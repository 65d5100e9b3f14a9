/*
 * Drives the calendar page through the main window: the tests write entries into a diary, click,
 * and read back what is drawn. It is 12 March 2026, 08:00 in Berlin, and the March grid runs from
 * Sunday 1 March to 11 April, so 1:4 (row and column from 0) is the 12th. Open must come before a
 * look at the page. After a change made elsewhere the tests wait, since the page follows by itself
 * but not at once. Many of the later tests are about invitations that must neither hide the
 * person's own entries nor be answered unread.
 */
#include "DllUIWrapper/controls/CalendarViewWrapper.h"
#include "DllUIWrapper/controls/ContainerControl.h"
#include "DllUIWrapper/form/FormScreenUtils.h"
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/calendar/ui/page/CalendarDisplayTableView.h"
#include "Postwerk/calendar/ui/page/CalendarUINotificationManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/main/MainUISwitchMonitor.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "platform/viewkit/Dialogs.h"
#include "tests/Postwerk/calendar-page/Diary.h"
#include "tests/Postwerk/main/MainWindow.h"
#include "tests/support/ProcessorTime.h"

using namespace Varnu;
using namespace ZQ::Testing;
using PluginNS::MeetingTexts::Text;
using ZQ::UI::IUIObject;

namespace {

// in minutes, the unit of Entry::minutes
constexpr int kDay = 24 * 60;

// MarchInBerlin is the first base: zone and date are set before the window and the diary are
// built, and taken back after both are gone.
class CalendarPage : MarchInBerlin, public MainWindow {
protected:
    CalendarPage() {
        small.Attach(Control("calendar"));
        large.Attach(Control("calendar_big"));
        // The window takes up the new account in its own time; a test that began earlier would
        // look at a page without the diary.
        WaitFor([&] { return form->GetContext() == diary.Context(); });
    }

    void Open() const {
        Click("btn_calendar");
        Settle();
    }
    void Turn(const char* button) const {
        Click(button);
        Settle();
    }

    static std::vector<IUIObject*> Children(IUIObject* panel) {
        UI::CControlPanel container;
        container.Attach(panel);
        std::vector<IUIObject*> children;
        for (int i = 0; i < container.GetChildCount(); ++i)
            children.push_back(container.GetChildAt(i));
        return children;
    }

    // Row and column under a point near the top left, or the top right, of the control.
    std::pair<int, int> CellUnder(IUIObject* control, bool right = false) const {
        // Five dots inside the edge, so that a bar ending on a border counts for its own cell. In
        // a grid 700 wide, a bar from 400 to 500 is probed at 405 and 495, both in column 4; 500
        // itself would give 5.
        const auto grid = large.GetControl()->GetRect(), rect = control->GetRect();
        const int x = right ? rect.x + rect.width - 5 : rect.x + 5;
        return {(rect.y - grid.y) * 6 / grid.height, (x - grid.x) * 7 / grid.width};
    }

    std::vector<IUIObject*> BarViews() const {
        // Lets pending drawing finish. The bars then come week by week and, within a week, lane by
        // lane, which is also the order of Bars.
        Settle();
        std::vector<IUIObject*> bars;
        for (IUIObject* week : weeks.panels)
            for (IUIObject* lane : Children(week))
                for (IUIObject* view : Children(lane))
                    if (IUIObject* const bar = view->FindChild("taskbar"))
                        bars.push_back(bar);
        return bars;
    }
    // As "subject time row:first-last", by where they are drawn.
    Texts Bars() const {
        Texts bars;
        for (IUIObject* bar : BarViews()) {
            std::wstring text = bar->FindChild("text")->GetText();
            text += L" " + std::wstring(bar->FindChild("ical_time")->GetText());
            // The row is taken at the left end alone, because an entry that runs over several
            // weeks has a bar of its own in each.
            const auto [row, first] = CellUnder(bar);
            bars.push_back(text + L" " + std::to_wstring(row) + L":" + std::to_wstring(first) + L"-" +
                           std::to_wstring(CellUnder(bar, true).second));
        }
        return bars;
    }

    // The numbers of the days for which it holds.
    static Texts Days(const UI::CCalendarViewWrapper& grid, const std::function<bool(IUIObject*)>& holds) {
        Texts days;
        // Six weeks of seven days, in reading order. Days of the neighbouring months count too: in
        // March, a 5 that follows the 30 is 5 April.
        for (int i = 0; i < 42; ++i)
            if (IUIObject* const cell = grid.GetCellView(i / 7, i % 7); holds(cell))
                days.push_back(cell->FindChild("text")->GetText());
        return days;
    }
    static Texts DaysWith(const UI::CCalendarViewWrapper& grid, const char* mark) {
        return Days(grid, [&](IUIObject* cell) { return cell->FindChild(mark)->GetVisible() == 1; });
    }
    static Texts Chosen(const UI::CCalendarViewWrapper& grid) {
        return Days(grid, [](IUIObject* cell) { return cell->GetState() == 4; });
    }

    // The number of a day, dot by dot.
    std::vector<unsigned> Drawn(IUIObject* cell) const {
        const auto rect = cell->FindChild("text")->GetRect();
        std::vector<unsigned> colors;
        for (int y = rect.y; y < rect.y + rect.height; ++y)
            for (int x = rect.x; x < rect.x + rect.width; ++x)
                colors.push_back(ColorAt(form->GetNativeWindow(), x, y));
        return colors;
    }

    // The grid tells of its rows to whoever asks.
    struct Weeks {
        struct Asker : CBaseMiniComImplT<Asker, ZQ::UI::IBuildUIViewCallback> {
            void BindView(IUIObject*, int, int) override {}
            void SetCellText(IUIObject*, const wchar_t*) override {}
            void SetHeaderCellText(IUIObject*, const wchar_t*) override {}
            void BindRowView(IUIObject* row, int) override {
                panels.push_back(row->FindChild("task_list_panel"));
            }
            std::vector<IUIObject*> panels;
        };
        // The grid has to call BindRowView for its rows within SetCallback, since the panels are
        // copied right after it.
        explicit Weeks(IUIObject* control) {
            const CMiniComPointerT<Asker> asker = new Asker;
            UI::CCalendarViewWrapper grid;
            grid.Attach(control);
            grid.SetCallback(asker.Get());
            panels = asker->panels;
        }
        std::vector<IUIObject*> panels;
    };

    Diary diary;
    UI::CCalendarViewWrapper small, large;
    // Asked once per test, so the row panels have to stay the same while months turn and bars are
    // rebuilt.
    const Weeks weeks{Control("calendar_big")};
    Rows day{Control("meeting_list"), "ical_subject"};
};

TEST_F(CalendarPage, BarsCoverTheirDaysAlsoAcrossWeeksAndTheChangeOfTheClocks) {
    // Night runs from the 7th, 22:00, to the 9th, 01:00: one bar on Saturday, another on Sunday
    // and Monday. Moment has no length and still gets a bar. Outside begins one day after the last
    // cell.
    diary.Add({{"Night", At("2026-03-07 22:00"), 27 * 60},
               {.subject = "Fair", .start = At("2026-03-21 00:00"), .minutes = 2 * kDay, .allDay = true},
               {"Early", At("2026-03-30 00:30")},
               {"Moment", At("2026-04-05 00:00"), 0},
               {"Outside", At("2026-04-12 00:00")}});
    Open();
    EXPECT_EQ(Shown("caption_lab"), Said("Calendar_menu"));
    EXPECT_EQ(Shown("month_date"), L"12");
    EXPECT_EQ(Shown("caption_title_time"), Text("%d Y %d M", 2026, Said("March")));
    // A bar continued from the week before shows "Multi days" in place of the start time, unless
    // the entry is all day.
    const std::wstring wholeDay = L" " + Said("all day"), later = L" " + Said("Multi days");
    EXPECT_EQ(Bars(),
              (Texts{L"Night 22:00 0:6-6", L"Night" + later + L" 1:0-1", L"Fair" + wholeDay + L" 2:6-6",
                     L"Fair" + wholeDay + L" 3:0-0", L"Early 00:30 4:1-1", L"Moment 00:00 5:0-0"}));
    // The small month marks just the day on which an entry begins: the 8th, 9th and 22nd stay
    // without a mark.
    EXPECT_EQ(DaysWith(small, "day_state"), (Texts{L"7", L"21", L"30", L"5"}));
    EXPECT_EQ(DaysWith(large, "today"), Texts{L"12"});

    // The 8th, which Night covers from end to end.
    ZQ::Testing::Click(small.GetCellView(1, 0));
    EXPECT_EQ(day.TextsOf("ical_time"), Texts{Said("Multi days")});
    ZQ::Testing::Click(small.GetCellView(4, 0)); // of 23 hours
    // Early begins at 00:30 on the 30th. Counting 24 hours from midnight of the 29th would reach
    // 01:00 and list it a day too soon.
    EXPECT_EQ(day.Titles(), Texts{});
}

TEST_F(CalendarPage, FollowsTheDayByItself) {
    diary.Add({{"Tomorrow", At("2026-03-13 16:00")}});
    Open();
    // No event is fired here: the page has to notice the date itself. The choice moves along,
    // since it stood on today.
    TimeHelper::SetNow(At("2026-03-13 08:00"));
    EXPECT_SOON(Shown("month_date"), L"13");
    EXPECT_EQ(DaysWith(large, "today"), Texts{L"13"});
    EXPECT_EQ(Chosen(large), Texts{L"13"});
    EXPECT_EQ(Chosen(small), Texts{L"13"});
    EXPECT_EQ(day.Titles(), Texts{L"Tomorrow"});

    ZQ::Testing::Click(small.GetCellView(2, 3)); // the 18th
    TimeHelper::SetNow(At("2026-03-14 08:00"));
    // The person has now chosen a day, so a new date moves the mark of today but not the choice.
    G::CalendarUINotificationManager()->onNextDay.Fire();
    EXPECT_EQ(DaysWith(large, "today"), Texts{L"14"});
    EXPECT_EQ(Chosen(large), Texts{L"18"});

    // Yesterday looks as it does once the month has been turned.
    const auto yesterday = [this] {
        Settle();
        return std::pair(Drawn(small.GetCellView(1, 5)), Drawn(large.GetCellView(1, 5)));
    };
    // Cell 1:5 is the 13th. Turning away and back draws both months anew, so equal dots mean that
    // the mark of today has left no trace.
    const auto now = yesterday();
    Turn("month_right");
    Turn("month_left");
    EXPECT_TRUE(now == yesterday());
}

TEST_F(CalendarPage, FollowsAJourneyByItself) {
    diary.Add({{"Call", At("2026-03-12 16:00")}, {"Early", At("2026-03-13 03:00")}});
    Open();
    EXPECT_EQ(Bars(), (Texts{L"Call 16:00 1:4-4", L"Early 03:00 1:5-5"}));
    // Berlin is at UTC+1 and New York, already on summer time, at UTC-4, so clocks go back five
    // hours: 16:00 becomes 11:00, and 03:00 on the 13th becomes 22:00 on the 12th.
    setenv("TZ", "America/New_York", 1);
    tzset();
    EXPECT_SOON(Bars(), (Texts{L"Call 11:00 1:4-4", L"Early 22:00 1:4-4"}));
    EXPECT_SOON(day.TextsOf("ical_time"), (Texts{L"11:00", L"22:00"}));
    // 08:00 in Berlin is 03:00 in New York, still on the same date.
    EXPECT_EQ(Chosen(large), Texts{L"12"});
}

TEST_F(CalendarPage, BothMonthsTurnAndChooseTogether) {
    diary.Add({{"Now", At("2026-03-12 16:00")},
               {.subject = "Round", .start = At("2026-05-25 09:00"), .frequency = "WEEKLY"}});
    Open();
    EXPECT_EQ(day.Titles(), Texts{L"Now"});
    Turn("month_right");
    Turn("month_right");
    // The May grid begins on 26 April, which puts 25 May at 4:1 and 1 June at 5:1.
    EXPECT_EQ(Bars(), (Texts{L"Round 09:00 4:1-1", L"Round 09:00 5:1-1"}));
    EXPECT_EQ(DaysWith(large, "today"), Texts{});

    ZQ::Testing::Click(large.GetCellView(5, 1)); // beside the bar, and a day of June
    EXPECT_EQ(Chosen(small), Texts{L"1"});
    EXPECT_EQ(day.Titles(), Texts{L"Round"});
    // The 13th shows that choosing a day of June has not turned the page: in a June grid this cell
    // would be the 17th.
    ZQ::Testing::Click(small.GetCellView(2, 3));
    EXPECT_EQ(Chosen(large), Texts{L"13"});
    // Opening the page again keeps the month at which it was left.
    Open();
    EXPECT_EQ(Shown("caption_title_time"), Text("%d Y %d M", 2026, Said("May")));

    Turn("backtoday");
    EXPECT_EQ(Bars(), Texts{L"Now 16:00 1:4-4"});
    EXPECT_EQ(Chosen(small), Texts{L"12"});
    EXPECT_EQ(Chosen(large), Texts{L"12"});
    EXPECT_EQ(day.Titles(), Texts{L"Now"});
}

TEST_F(CalendarPage, TheChosenDayIsNeverLeftInAMonthThatIsNotShown) {
    diary.Add({{"Now", At("2026-03-12 16:00")}, {"First", At("2026-04-01 16:00")}});
    Open();
    const std::tuple<const char*, Texts, Texts> turns[] = {{"month_right", {L"1"}, {L"First"}},
                                                           {"month_right", {L"1"}, {}},
                                                           {"month_left", {L"1"}, {L"First"}},
                                                           {"month_left", {L"12"}, {L"Now"}}};
    // The turns build on each other. A month without today gets its first day chosen; the return
    // to March chooses today, the 12th.
    for (const auto& [button, chosen, titles] : turns) {
        Turn(button);
        EXPECT_EQ(Chosen(small), chosen);
        EXPECT_EQ(Chosen(large), chosen);
        EXPECT_EQ(day.Titles(), titles);
    }
}

TEST_F(CalendarPage, FollowsChangesAndTheAccount) {
    Open();
    // Written while the page is open, which has to follow without a click.
    diary.Add({{"Moved", At("2026-03-12 10:00")}});
    EXPECT_SOON(Bars(), Texts{L"Moved 10:00 1:4-4"});
    EXPECT_SOON(day.Titles(), Texts{L"Moved"});
    {
        // The window goes over to the newer account, and nothing of the first may remain in view.
        // This account ends with the block, so the context is set back by hand.
        const Diary other("other@example.org");
        other.Add({{"Theirs", At("2026-03-13 10:00")}});
        WaitFor([&] { return form->GetContext() == other.Context(); });
        Open();
        EXPECT_EQ(Bars(), Texts{L"Theirs 10:00 1:5-5"});
        EXPECT_EQ(day.Titles(), Texts{});
    }
    form->SetContext(diary.Context());
    Open();
    EXPECT_EQ(Bars(), Texts{L"Moved 10:00 1:4-4"});

    // Changed in the store, not through the page. In July the entry lies outside the March grid
    // and has to leave both the bars and the day's list.
    diary.Write([&](auto&) {
        auto meeting = diary.Writing()->QueryMeetingBean("Moved");
        meeting->starttime = At("2026-07-01 10:00");
        meeting->endtime = At("2026-07-01 11:00");
        meeting.Update();
    });
    EXPECT_SOON(Bars(), Texts{});
    EXPECT_SOON(day.Titles(), Texts{});
}

// As when a mailbox is read for the first time.
TEST_F(CalendarPage, HundredsOfInvitationsDontHoldTheWindowUp) {
    for (const char* name : {"Early", "Late"})
        diary.Add({{.subject = name, .start = At("2026-03-01 09:00"), .frequency = "DAILY"}});
    Open();
    const auto change = boost::make_shared<DbStringChangeInfo_t>();
    change->createSet.insert("Late");
    // Processor time, so waiting for other programs doesn't count. Two endless daily series fill
    // all 42 cells, and building them anew for each of the 100 events is what would take too long.
    const std::clock_t begin = std::clock();
    for (int i = 0; i < 100; ++i)
        diary.Context()->UINotifyManager()->onMeetingInfoChanged.Fire(change);
    EXPECT_LT(std::clock() - begin, ProcessorTime(2));
}

TEST_F(CalendarPage, OutOfSightItWaitsToBeBuiltUntilItIsShown) {
    diary.Add({{"Early", At("2026-03-12 10:00")}});
    Open();
    UI::CMainUISwitchMonitor::Show(UI::view_mail);
    bool isTold = false;
    // Tells when the change has gone out; before that, an unchanged page would prove nothing.
    const UI::CTypedNotifyWrapper changed =
        diary.Context()->UINotifyManager()->onMeetingInfoChanged.Add([&](const auto&) { isTold = true; });
    diary.Add({{"Late", At("2026-03-12 16:00")}});
    ASSERT_TRUE(WaitFor([&] { return isTold; }));
    // This wait is meant to run out: for its whole length the hidden page must keep its one bar.
    EXPECT_FALSE(WaitFor([&] { return BarViews().size() != 1; }, 1000));

    Open();
    EXPECT_EQ(Bars(), (Texts{L"Early 10:00 1:4-4", L"Late 16:00 1:4-4"}));
    EXPECT_EQ(day.Titles(), (Texts{L"Early", L"Late"}));
}

// A stranger's invitation has any, and the buttons stood below the screen.
TEST_F(CalendarPage, AQuestionNamesTheBeginningOfAnEndlessSubject) {
    std::string subject = "Lunch";
    // Adds 2000 characters on 400 lines, while the question has to stay below 400 characters and
    // on one line.
    for (int i = 0; i < 400; ++i)
        subject += "\nline";
    diary.Add({{.subject = subject, .start = At("2026-03-12 10:00")}});
    Open();
    ZQ::Testing::Click(BarViews()[0]);
    // The answer is laid ready before the click that brings up the question.
    AnswerMessageBox(ZQ::UI::AnswerCancel);
    ZQ::Testing::Click(FindInWindows("btn_delete"));
    const auto asked = TakeMessages();
    ASSERT_EQ(asked.size(), 1u);
    EXPECT_LT(asked[0].size(), 400u);
    EXPECT_EQ(asked[0].find(L'\n'), asked[0].npos);
}

TEST_F(CalendarPage, ABarOpensTheCardOfItsOccurrenceWhichDeletesTheSeriesOnceThePersonAgrees) {
    diary.Add({{.subject = "Round", .start = At("2026-03-30 09:00"), .minutes = 90, .frequency = "WEEKLY"}});
    Open();
    const auto bars = BarViews();
    // These are 30 March and 6 April; the next occurrence, on the 13th, is past the grid.
    ASSERT_EQ(bars.size(), 2u);
    ZQ::Testing::Click(bars[1]);
    // Both bars belong to one series, but the click marks the one occurrence and leaves the chosen
    // day alone.
    EXPECT_EQ(bars[0]->GetState(), 1);
    EXPECT_EQ(bars[1]->GetState(), 17);
    EXPECT_EQ(Chosen(large), Texts{L"12"});
    ASSERT_TRUE(FindInWindows("task_card"));
    // The date is that of the clicked occurrence, not of the series' start, and 90 minutes from
    // 09:00 end at 10:30.
    EXPECT_STREQ(FindInWindows("time")->GetText(), L"2026-04-06 09:00 - 10:30");
    EXPECT_STREQ(FindInWindows("organizer")->GetText(), L"dan@example.org");

    AnswerMessageBox(ZQ::UI::AnswerCancel);
    ZQ::Testing::Click(FindInWindows("btn_delete"));
    EXPECT_EQ(TakeMessages(),
              Texts{Text("Delete %1% with all its occurrences? The organizer will not be told.", L"Round")});
    // A refusal leaves both occurrences; the agreement below removes both and closes the card.
    EXPECT_SOON(Bars().size(), 2u);
    ZQ::Testing::Click(BarViews()[0]);
    AnswerMessageBox(ZQ::UI::AnswerOK);
    ZQ::Testing::Click(FindInWindows("btn_delete"));
    EXPECT_SOON(Bars(), Texts{});
    EXPECT_FALSE(FindInWindows("task_card"));
}

TEST_F(CalendarPage, AtTheEdgeOfTheScreenTheCardLeavesItsBarFree) {
    diary.Add({{"Saturday", At("2026-03-14 09:00")}});
    Open();
    UI::CPanelView bar;
    bar.Attach(BarViews().at(0));
    ZQ::Types::ZQPoint middle;
    UI::CFormScreenUtils::GetScreenCenterPt(middle);
    const auto window = form->GetWindowRect(), before = bar.GetScreenRect();
    // Twice the middle is taken as the right edge of the screen. With a middle of 960 and a bar
    // from 1000 to 1150, the window moves 770 to the right and the bar ends at 1920.
    form->MoveTo(window.x + 2 * middle.x - before.x - before.width, window.y);
    Settle();

    ZQ::Testing::Click(bar.GetControl());
    ASSERT_TRUE(FindInWindows("task_card"));
    const auto card = FindInWindows("task_card")->GetWindow()->GetRect();
    // There is no room to the right, so the card stands on the left with a gap of 2.
    EXPECT_EQ(card.x + card.width + 2, bar.GetScreenRect().x);
    FindInWindows("task_card")->GetWindow()->Close(0);
}

TEST_F(CalendarPage, AFullDayShowsWhatFitsAndListsAllInAPopup) {
    for (int hour = 10; hour < 14; ++hour)
        diary.Add({{"At " + std::to_string(hour), At("2026-03-17 " + std::to_string(hour) + ":00")}});
    // At this height the day has room for one bar, and the arrow stands for the other three. At
    // 1100 all four fit and the arrow goes.
    form->Resize(1280, 560);
    Open();
    EXPECT_EQ(Bars(), Texts{L"At 10 10:00 2:2-2"});
    EXPECT_EQ(DaysWith(large, "arrow"), Texts{L"17"});
    form->Resize(1280, 1100);
    EXPECT_SOON(Bars().size(), 4u);
    EXPECT_EQ(DaysWith(large, "arrow"), Texts{});
    form->Resize(1280, 560);
    EXPECT_SOON(Bars().size(), 1u);

    ZQ::Testing::Click(large.GetCellView(2, 2)->FindChild("arrow"));
    ASSERT_TRUE(FindInWindows("calendar_list"));
    const Rows all(FindInWindows("calendar_list"), "ical_subject");
    EXPECT_SOON(all.Titles(), Texts{L"At 10", L"At 11", L"At 12", L"At 13"});
    // Deleted past the popup, which has to follow by itself.
    diary.Meetings().DeleteMeeting("At 11");
    EXPECT_SOON(all.Titles(), Texts{L"At 10", L"At 12", L"At 13"});
    ZQ::Testing::Click(all[L"At 13"]);
    ASSERT_TRUE(FindInWindows("task_card"));
    EXPECT_STREQ(FindInWindows("subject")->GetText(), L"At 13");
}

TEST_F(CalendarPage, NoDayOfATripLooksFreeForWantOfRoom) {
    // Trip lasts 46 hours, until noon on the 19th. Lesson takes the one place on the 17th, and as
    // Trip then gets no bar, the 18th and 19th need the arrow too, though nothing else happens on
    // them.
    diary.Add({{"Lesson", At("2026-03-17 10:00")}, {"Trip", At("2026-03-17 14:00"), 46 * 60}});
    form->Resize(1280, 560);
    Open();
    EXPECT_EQ(DaysWith(large, "arrow"), (Texts{L"17", L"18", L"19"}));
}

TEST_F(CalendarPage, ADayReadsFromMorningToEveningWhateverIsAnswered) {
    // An accepted entry goes first when room is short, but where both fit the hour alone decides
    // the order.
    diary.Add({{"Early", At("2026-03-17 08:00")},
               {.subject = "Late", .start = At("2026-03-17 15:00"), .answer = "ACCEPTED"}});
    Open();
    EXPECT_EQ(Bars(), (Texts{L"Early 08:00 2:2-2", L"Late 15:00 2:2-2"}));
}

TEST_F(CalendarPage, AnInvitationToAllDaysHidesNoOther) {
    // Offer is unanswered and covers the whole grid. With little room the accepted Dentist must
    // show; in the taller window Lunch must appear as well, and once.
    diary.Add({{.subject = "Offer", .start = At("2026-01-01 00:00"), .minutes = 300 * kDay, .allDay = true},
               {"Lunch", At("2026-03-17 12:00")},
               {.subject = "Dentist", .start = At("2026-03-17 15:00"), .answer = "ACCEPTED"}});
    form->Resize(1280, 560);
    Open();
    EXPECT_THAT(Bars(), testing::Contains(L"Dentist 15:00 2:2-2"));
    form->Resize(1280, 700);
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return std::ranges::count(Bars(), L"Lunch 12:00 2:2-2") == 1; }));
}

// Where a day has room for one bar.
TEST_F(CalendarPage, ASeriesThatFillsTheWeeksHidesNeitherThePersonsOwnNorWhatAFriendAsksFor) {
    // Makes Eva a friend, so that her Wedding counts for more than Sale on the same day.
    diary.WriteTo("eva@example.org");
    // An update can make what was agreed to as long as its organizer likes.
    diary.Add(
        {{.subject = "Choir", .start = At("2026-03-02 18:00"), .minutes = 300 * kDay, .answer = "ACCEPTED"},
         {.subject = "Fair",
          .start = At("2026-01-05 18:00"),
          .minutes = 30 * kDay,
          .frequency = "WEEKLY",
          .answer = "ACCEPTED"},
         {.subject = "Planted",
          .start = At("2026-03-02 18:00"),
          .minutes = 300 * kDay,
          .organizer = "me@example.org",
          .inviter = "eva@example.org"},
         {.subject = "Offer",
          .start = At("2026-03-01 00:00"),
          .minutes = kDay,
          .frequency = "DAILY",
          .allDay = true},
         {.subject = "Sale", .start = At("2026-03-18 00:00"), .minutes = kDay, .allDay = true},
         {.subject = "Dentist", .start = At("2026-03-17 15:00"), .organizer = "me@example.org"},
         {.subject = "Wedding", .start = At("2026-03-18 13:00"), .inviter = "eva@example.org"},
         {.subject = "Surgery", .start = At("2026-03-19 13:00")}});
    form->Resize(1280, 560);
    Open();
    // Fair repeats weekly and lasts 30 days, so four or five of its occurrences overlap; Choir,
    // Planted and Offer cover these days as well. Each day still has to show its single entry: the
    // person's own on the 17th, a friend's on the 18th, and on the 19th even an unanswered one
    // from dan.
    EXPECT_THAT(Bars(), testing::IsSupersetOf(
                            {L"Dentist 15:00 2:2-2", L"Wedding 13:00 2:3-3", L"Surgery 13:00 2:4-4"}));
}

TEST_F(CalendarPage, RowsTellHowAnEntryStandsAndOfferWhatFitsIt) {
    const int mail = diary.AddMail({.folderId = diary.AddFolder("Trips"), .subject = "Ticket"});
    diary.Add({{.subject = "Invited", .start = At("2026-03-12 09:00"), .answer = "ACCEPTED"},
               {.subject = "Mine", .start = At("2026-03-12 10:00"), .organizer = "Me@Example.org"},
               {.subject = "Bank", .start = At("2026-03-12 11:00"), .appointment = true},
               {.subject = "Train", .start = At("2026-03-12 12:00"), .appointment = true, .linkedMail = mail},
               // Anybody can write in the person's name.
               {.subject = "Resigning",
                .start = At("2026-03-12 13:00"),
                .organizer = "me@example.org",
                .inviter = "?"}});
    Open();
    // Mine is the person's although its organizer is written in another case. Resigning names the
    // person too, but its inviter is somebody else, so it counts as untreated.
    EXPECT_EQ(day.TextsOf("ical_state"), (Texts{Said("Accepted"), Said("Promoter"), Said("Appointment"),
                                                Said("Appointment"), Said("Untreated")}));
    EXPECT_THAT(PluginNS::MeetingTexts::Organizer(*diary.Meetings().GetMeeting("Resigning")),
                testing::HasSubstr(LangUtils::GetMText("EMailBoxTypeSent")));

    const std::pair<const wchar_t*, Texts> menus[] = {
        {L"Invited", {Said("Open"), Said("Accept"), Said("Tentative"), Said("Decline"), Said("Delete")}},
        {L"Mine", {Said("Open"), Said("Update the meeting"), Said("Cancel the meeting")}},
        {L"Bank", {Said("Open"), Said("Edit"), Said("Delete")}},
        {L"Train", {Said("Open the appointment"), Said("Open its mail"), Said("Edit"), Said("Delete")}},
        {L"Resigning",
         {Said("Open"), Said("Update the meeting"), Said("Cancel the meeting"), Said("Delete")}},
    };
    for (const auto& [subject, titles] : menus) {
        RightClick(day[subject]);
        EXPECT_EQ(MenuTitles(), titles);
        // Invited alone has this command in its menu, and there it can't be picked. As nothing is
        // picked, Escape has to close the menu before the next row's turn.
        EXPECT_FALSE(PickFromMenu(Said("Accept"))); // it is the present answer
        PressKey(ZQ::Types::KeyEscape);
        Settle();
    }

    RightClick(day[L"Resigning"]); // which writes to none of the guests that a stranger has named
    AnswerMessageBox(ZQ::UI::AnswerOK);
    Pick("Delete");
    EXPECT_SOON(day.Titles().size(), 4u);
    EXPECT_EQ(TakeMessages(), Texts{Text("Delete %1%? No guest will be told.", L"Resigning")});

    // A click opens a row to its details. Both rows must stay open when the deletion of Bank
    // changes the list, while Mine, never clicked, keeps the short time.
    ZQ::Testing::Click(day[L"Train"]);
    ZQ::Testing::Click(day[L"Invited"]);
    RightClick(day[L"Bank"]);
    AnswerMessageBox(ZQ::UI::AnswerOK);
    Pick("Delete");
    EXPECT_SOON(day.TextsOf("ical_time"),
                Texts{L"2026-03-12 09:00 - 10:00", L"10:00", L"2026-03-12 12:00 - 13:00"});
    // The two opened rows have this field; it is empty for Invited, which has no mail linked to
    // it.
    EXPECT_EQ(day.TextsOf("ical_linkemail"), (Texts{L"", L"Ticket"}));
    EXPECT_FALSE(diary.Meetings().GetMeeting("Bank"));
}

// He has answered an invitation that was never sent.
TEST_F(CalendarPage, WhatOnlyAStrangerTellsOfIsNotThePersons) {
    diary.Add({{.subject = "Why I leave",
                .start = At("2026-03-12 09:00"),
                .organizer = "me@example.org",
                .inviter = "x@evil.example"}});
    // The organizer is the person, but the mail came from another address; together they raise the
    // doubt.
    EXPECT_TRUE(diary.Meetings().GetMeeting("Why I leave")->MayBeForged());
}

// The line is cut where it has no room.
TEST_F(CalendarPage, AnAddressThatBeginsWithAFriendsShowsHowItEnds) {
    // These are 89 characters, to be cut to 50 at most. The end has to remain, because it tells to
    // which domain the address belongs.
    diary.Add({{.subject = "Call",
                .start = At("2026-03-12 09:00"),
                .organizer = "ann@example.org." + std::string(60, 'x') + ".evil.example"}});
    Open();
    const std::wstring organizer = PluginNS::MeetingTexts::Organizer(*diary.Meetings().GetMeeting("Call"));
    EXPECT_THAT(organizer, testing::EndsWith(L"x.evil.example"));
    EXPECT_LE(organizer.size(), 50u);
}

// Ann would get the stranger's words in the person's name, who has read no more than the first ones.
TEST_F(CalendarPage, WhatAStrangerInvitesToInAFriendsNameIsReadBeforeItIsAnswered) {
    diary.Add({{.subject = "Lunch on Thursday. You are a fool, Ann",
                .start = At("2026-03-12 09:00"),
                .organizer = "ann@example.org",
                .inviter = "x@evil.example"}});
    Open();
    RightClick(day[L"Lunch on Thursday. You are a fool, Ann"]);
    // Picking Accept must not answer yet, as the inviter is not the organizer whom the invitation
    // names.
    Pick("Accept");
    Settle();
    EXPECT_EQ(diary.Meetings()
                  .GetMeeting("Lunch on Thursday. You are a fool, Ann")
                  ->GetOwnMember()
                  ->GetResponseType(),
              PluginNS::ical_response_needs_action);
}

// The answer names the series, not the date.
TEST_F(CalendarPage, ASeriesWhoseDatesAreCalledOtherwiseIsReadBeforeItIsAnswered) {
    // Both events share these lines and so the UID. The first is a series of two weeks; the second
    // renames its date of 12 March, and the list shows that name, Lunch.
    const std::string date = "UID:lunch\nDTSTART:20260312T090000Z\nDTEND:20260312T100000Z\n"
                             "ORGANIZER:mailto:x@evil.example\nATTENDEE:mailto:me@example.org\n";
    diary.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(
        "BEGIN:VCALENDAR\nMETHOD:REQUEST\nBEGIN:VEVENT\nSUMMARY:I owe you 50 "
        "euros\nRRULE:FREQ=WEEKLY;COUNT=2\n" +
            date + "END:VEVENT\nBEGIN:VEVENT\nSUMMARY:Lunch\nRECURRENCE-ID:20260312T090000Z\n" + date +
            "END:VEVENT\nEND:VCALENDAR",
        {});
    StoreAccount::Settle();
    Open();
    RightClick(day[L"Lunch"]);
    Pick("Accept");
    Settle();
    // The answer is kept under the UID, so it is the series that must still be unanswered.
    EXPECT_EQ(diary.Meetings().GetMeeting("lunch")->GetOwnMember()->GetResponseType(),
              PluginNS::ical_response_needs_action);
}

TEST_F(CalendarPage, OneDayOfASeriesIsNotTakenForAllUnasked) {
    diary.Add({{.subject = "Team", .start = At("2026-03-12 09:00"), .frequency = "WEEKLY"},
               {.subject = "Mine",
                .start = At("2026-03-12 10:00"),
                .frequency = "WEEKLY",
                .organizer = "me@example.org"}});
    Open();
    for (const auto& [subject, command, question] :
         {std::tuple(L"Team", "Decline", "Decline %1% with all its occurrences?"),
          {L"Mine", "Cancel the meeting", "Cancel %1% with all its occurrences?"}}) {
        RightClick(day[subject]);
        // Clears what earlier steps have left, so that the messages below come from this command
        // alone.
        TakeMessages();
        AnswerMessageBox(ZQ::UI::AnswerCancel);
        Pick(command);
        std::vector<std::wstring> questions;
        // The question comes some time after the pick, and taking the messages removes them, so
        // the wait itself has to keep what it took.
        EXPECT_TRUE(WaitFor([&] { return !(questions = TakeMessages()).empty(); }));
        EXPECT_EQ(questions, Texts{Text(question, subject)});
    }
    for (const char* const id : {"Team", "Mine"})
        EXPECT_FALSE(diary.Meetings().GetMeeting(id)->IsDeleted());
}

TEST_F(CalendarPage, TheListHasARangeForEachFilterOrShowsWhatItIsGiven) {
    // The names are days counted from 12 March. -31 and 30 lie just outside the widest ranges; 30
    // begins at the very midnight at which the last one ends.
    diary.Add({{"-31", At("2026-02-09 12:00")},
               {"-30", At("2026-02-10 12:00")},
               {"-1", At("2026-03-11 12:00")},
               {"0", At("2026-03-12 23:00")},
               {"1", At("2026-03-13 12:00")},
               {"6", At("2026-03-18 12:00")},
               {"7", At("2026-03-19 12:00")},
               {"29", At("2026-04-10 23:00")},
               {"30", At("2026-04-11 00:00")}});
    Open();
    const auto meetings = UI::ICalendarDisplayTableViewAction::CreateNew();
    meetings->SetContext(diary.Context());
    meetings->Attach(Control("meeting_list"));
    const std::pair<int, Texts> ranges[] = {{UI::meetings_next_days, {L"1", L"6"}},
                                            {UI::meetings_next_weeks, {L"7", L"29"}},
                                            {UI::meetings_past, {L"-1", L"-30"}},
                                            {UI::meetings_today, {L"0"}}};
    // No day is in two ranges: the next days are 1 to 6, the next weeks 7 to 29, and the past runs
    // backwards from -1 to -30.
    for (const auto& [mode, titles] : ranges) {
        meetings->SetTypeFilter(mode);
        EXPECT_EQ(day.Titles(), titles);
    }
    EXPECT_EQ(day.TextsOf("day"), Texts{Said("Today")});

    // No filter applies to items that are given: 30 was in none of the ranges. Given twice, it is
    // listed once, and its menu offers nothing but Open.
    const PluginNS::CMeetingShowItem item{diary.Meetings().GetMeeting("30"), At("2026-04-11 00:00")};
    meetings->SetDisplayData({item, item});
    EXPECT_EQ(day.TextsOf("day"), Texts{L"2026-04-11"});
    EXPECT_EQ(day.Titles(), Texts{L"30"});
    RightClick(day[L"30"]);
    EXPECT_EQ(MenuTitles(), Texts{Said("Open")});
    PressKey(ZQ::Types::KeyEscape);
}

TEST_F(CalendarPage, TheMainWindowRemindsByItself) {
    diary.Add({{.subject = "Soon", .start = At("2026-03-12 08:15"), .reminder = At("2026-03-12 08:00")}});
    // The reminder is due at the time the test begins, and the calendar page has not been opened,
    // so the main window has to bring it up alone.
    ASSERT_TRUE(WaitFor([] { return FindInWindows("meeting_item_panel"); }, 90'000));
    // From 08:00 to the start at 08:15.
    EXPECT_EQ(FindInWindows("reminder_time")->GetText(), Text("%1% minutes", 15) + Said("later"));
    Open();
    Turn("btn_meeting_alarm");
    ASSERT_TRUE(FindInWindows("reminder_num"));
    EXPECT_EQ(FindInWindows("reminder_num")->GetText(), Text("%1% Reminder(s)", 1));
}

} // namespace
