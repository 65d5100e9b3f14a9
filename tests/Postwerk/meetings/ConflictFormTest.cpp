/*
 * Checks the window that lists what overlaps a meeting, opened from a meeting's card or by the
 * check of a draft. The fixture fills a Diary with four meetings in UTC, each test opens the list
 * for one of them, and Listed gives back its rows as texts. The test clock is in Berlin, an hour
 * ahead of UTC in January.
 */
#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "Postwerk/calendar/send/MeetingMail.h"
#include "Postwerk/calendar/ui/compose/EMailCalendarFormat.h"
#include "Postwerk/email/page/PageActions.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/meetings/Diary.h"

namespace {

using namespace Varnu;
using namespace Varnu::PluginNS;
using namespace ZQ::Testing;
using testing::ElementsAre;

class ConflictForm : public Diary {
protected:
    ConflictForm() {
        Put("series",
            "SUMMARY:Team round\nDTSTART:20360107T090000Z\nDTEND:20360107T100000Z\nRRULE:FREQ=WEEKLY");
        // The series is on from 09:00 to 10:00 UTC. The bank runs into it on the 7th, the print
        // shop by half an hour on the 21st, and lunch not at all.
        Put("bank", "SUMMARY:Call the bank\nDTSTART:20360107T093000Z\nDTEND:20360107T103000Z");
        Put("print", "SUMMARY:Print shop\nDTSTART:20360121T080000Z\nDTEND:20360121T093000Z");
        Put("lunch", "SUMMARY:Lunch\nDTSTART:20360121T110000Z\nDTEND:20360121T120000Z");
    }

    // Settles first, so that a window just asked for has its rows. Rows below 0 are headings,
    // which have a day in place of a subject.
    static std::vector<std::wstring> Listed() {
        Settle();
        UI::CTableViewWrapper table;
        table.Attach(FindInWindows("meeting_list"));
        std::vector<ZQ::UI::index_path_t> paths;
        table.GetVisibleCells(paths);
        std::vector<std::wstring> texts;
        for (const auto path : paths)
            texts.push_back(table.GetVisibleCellByIndex(path)
                                ->FindChild(path.row < 0 ? "day" : "ical_subject")
                                ->GetText());
        return texts;
    }
};

TEST_F(ConflictForm, ACardOpensOneWindowWithWhatOverlapsItsMeeting) {
    for (int click = 0; click < 2; ++click)
        UI::CPageActions::Table().showConflicts(account.Context(), "series");
    EXPECT_THAT(Listed(), ElementsAre(L"2036-01-07", L"Call the bank", L"2036-01-21", L"Print shop"));
    SavePicture(FindInWindows("meeting_list")->GetWindow(), "meeting-conflicts.png");
    FindInWindows("meeting_list")->SetFocus();
    PressKey(ZQ::Types::KeyEscape);
    Settle();
    // One Escape must leave no list behind, so the second click has not opened another window.
    EXPECT_EQ(FindInWindows("meeting_list"), nullptr);
}

TEST_F(ConflictForm, TellsTheLatestWhenItIsAskedForAgain) {
    UI::CPageActions::Table().showConflicts(account.Context(), "print");
    EXPECT_THAT(Listed(), ElementsAre(L"2036-01-21", L"Team round"));
    // From 11:30 to 12:30 it no longer meets the series, but lunch until 12:00.
    Put("print", "SUMMARY:Print shop\nDTSTART:20360121T113000Z\nDTEND:20360121T123000Z");
    UI::CPageActions::Table().showConflicts(account.Context(), "print");
    EXPECT_THAT(Listed(), ElementsAre(L"2036-01-21", L"Lunch"));
}

TEST_F(ConflictForm, TheCheckOfADraftCanShowWhatIsInItsWay) {
    calendar_context_t moved;
    moved.startdate = moved.enddate = "2036-01-21";
    // 10:15 in Berlin is 09:15 UTC, while the print shop lasts until 09:30 and the series until
    // 10:00. The end, 11:30 UTC, falls into the old time of lunch, which must not stand in its own
    // way.
    moved.starttime = "10:15";
    moved.endtime = "12:30";
    const auto part =
        MeetingMail::NewPart("lunch", draft_file_meeting_update, IEMailCalendarFormat::Save(moved));
    const auto result = IEMailCalendarFormat::CheckAndSetCalendar(
        account.Context(), account.Services().EMailDraftManager()->FakeDraft("d"), part, "");
    ASSERT_TRUE(result.action);
    result.action();
    EXPECT_THAT(Listed(), ElementsAre(L"2036-01-21", L"Print shop", L"Team round"));
}

} // namespace
