/*
 * Keeps a table of due reminders in step with the account's meetings, while the selection stays on
 * the same meeting. RefreshUI runs on attaching, after a minute's delay and on each change; it
 * fetches the list, and __SetListData sorts it, reports the count and restores the selection.
 * m_selectedId decides which row is drawn as the large card, and the window is told the same id
 * for its buttons. A selection made by the person comes in through the listener and
 * __FollowSelection.
 */
#include "Postwerk/calendar/ui/reminder/CalendarAlarmTableView.h"

#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/calendar/ui/page/CalendarMenuUtils.h"
#include "Postwerk/calendar/ui/reminder/Reminders.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

namespace Varnu::UI {
namespace {

using namespace PluginNS;
using ZQ::UI::index_path_t;
using ZQ::UI::IUIObject;

class CCalendarAlarmNormalItemView : public CLayoutCellT<CCalendarAlarmNormalItemView> {
public:
    static constexpr const char* kLayout = "email/meeting/meeting_alert_cell.xml";

    void OnAttach() {
        m_subject.Attach(FindControl("ical_name"));
        m_time.Attach(FindControl("ical_time"));
    }
    void SetData(const meeting_info_ptr& meeting) {
        // Taken once, so that subject and time speak of the same occurrence.
        const int start = Reminders::DisplayStart(*meeting);
        m_subject.SetText(MeetingTexts::SubjectOf(*meeting, start));
        m_time.SetText(Reminders::RelativeTime(*meeting, start));
    }

private:
    CTextView m_subject, m_time;
};

class CCalendarAlarmSelectItemView : public CLayoutCellT<CCalendarAlarmSelectItemView> {
public:
    static constexpr const char* kLayout = "email/meeting/meeting_alert_select_cell.xml";

    void OnAttach() { m_card.Attach(GetControl()); }
    void SetData(const meeting_info_ptr& meeting) { m_card.Show(meeting); }

private:
    Reminders::CReminderCard m_card;
};

template <class Cell>
IUIObject* RowOf(const meeting_info_ptr& meeting, IUIObject* reused) {
    Cell* const cell = Cell::HandleView(reused);
    cell->SetData(meeting);
    return cell->GetControl();
}

class CCalendarAlarmTableView : public ICalendarAlaramTableViewAction,
                                public ZQ::UI::ITableViewAdapter,
                                public CBaseContextObject {
public:
    using CBaseContextObject::CBaseContextObject;
    // The table has a bare pointer to this object as its adapter, which must not stay behind.
    ~CCalendarAlarmTableView() override { m_table.SetAdapter(nullptr); }

    void Attach(IUIObject* table, const boost::weak_ptr<ICalendarAlarmFormAction>& window) override {
        // Set before anything is loaded, as the RefreshUI at the end already reports to the
        // window.
        m_window = window;
        m_table.Attach(table);
        m_table.SetAdapter(this);
        m_table.EnableMultiSelect(false);
        // By the keys too, or the buttons would answer another reminder than the marked one.
        m_table.AddSelectListener([this](const auto&, bool byUser) {
            if (byUser && !m_moving)
                __FollowSelection();
        });
        m_table.SetListItemDbClick(
            [this](index_path_t path) { CCalendarMenuUtils::OpenCalendar(GetContext(), __At(path)); });
        m_meetingsChanged =
            GetContext()->UINotifyManager()->onMeetingInfoChanged.Add([this](const auto&) { RefreshUI(); });
        m_reload.SetCallback([this] { RefreshUI(); });
        RefreshUI();
    }

    std::set<std::string> GetListedIds() const override {
        std::set<std::string> ids;
        for (const auto& meeting : m_list)
            ids.insert(meeting->GetMeetingId());
        return ids;
    }

    void RefreshUI() override {
        // Started before the list is read, so the next look comes even if there is no manager now.
        m_reload.StartDelayPost(Reminders::kMinute);
        if (const auto manager = CMeetingManager::Of(GetContext()))
            __SetListData(manager->GetAllAlertList(TimeHelper::Now()));
    }

    int GetSectionCount() override { return 1; }
    int GetRowCount(int) override { return int(m_list.size()); }
    // Made from the meeting and not from the row, so a meeting keeps its id when it moves. A row
    // outside the list gets 0.
    ZQ::UI::item_id_t GetItemId(index_path_t path) override {
        return __At(path) ? std::hash<std::string>()(__At(path)->GetMeetingId()) : 0;
    }
    // 1 for the selected row, 0 for the others. It must agree with GetItemHeight and GetView, or a
    // row would get the view or the height of the other kind.
    int GetViewType(index_path_t path) override { return __IsSelected(path); }
    int GetItemHeight(index_path_t path) override {
        return __IsSelected(path) ? CCalendarAlarmSelectItemView::GetHeight()
                                  : CCalendarAlarmNormalItemView::GetHeight();
    }
    int GetSectionItemHeight(int) override { return 0; }
    IUIObject* GetView(index_path_t path, IUIObject* reused) override {
        const auto meeting = __At(path);
        if (!meeting)
            return nullptr;
        return __IsSelected(path) ? RowOf<CCalendarAlarmSelectItemView>(meeting, reused)
                                  : RowOf<CCalendarAlarmNormalItemView>(meeting, reused);
    }

private:
    // Null for a row outside m_list. The table may still have the rows of an older, longer list.
    meeting_info_ptr __At(index_path_t path) const {
        return path.row >= 0 && path.row < std::ssize(m_list) ? m_list[path.row] : nullptr;
    }
    bool __IsSelected(index_path_t path) const {
        return __At(path) && __At(path)->GetMeetingId() == m_selectedId;
    }

    void __SetListData(meeting_list_t list) {
        m_list = std::move(list);
        // Puts what was agreed to first and keeps the order within both groups: from invitation A,
        // agreed B, invitation C, agreed D comes B, D, A, C.
        std::ranges::stable_partition(m_list, Reminders::IsAgreedTo);
        if (const auto window = m_window.lock()) {
            window->SetAlarmCount(int(m_list.size()));
            // m_firstLoad stays true while there has been no row, so a window that opens empty
            // isn't closed at once.
            if (m_list.empty() && !m_firstLoad)
                window->CloseForm();
        }
        // The exchange runs only for a list with rows, so the first such list picks the most
        // pressing reminder. Later ones keep the person's selection.
        if (!m_list.empty() && std::exchange(m_firstLoad, false))
            __SetSelectId(__MostPressing()->GetMeetingId());

        const auto selected = std::ranges::find(m_list, m_selectedId, &CEMailMeetingInfo::GetMeetingId);
        if (selected != m_list.end()) {
            // The table must know the new rows before one is selected by its new index.
            m_table.NotifyDataSetChanged();
            m_table.SelectItem({0, int(selected - m_list.begin())});
            return;
        }
        // The table still has the rows of before, and takes the one that follows into the new list.
        m_moving = true;
        // If B of A, B, C has been answered, m_list is already A, C while the table moves from B
        // to C in its old rows. m_moving keeps the listener from looking up that old row number in
        // the new list; __FollowSelection does so after the table has been told.
        m_table.SelectNext();
        m_moving = false;
        m_table.NotifyDataSetChanged();
        __FollowSelection();
    }

    // What starts this minute, a single meeting before a series.
    meeting_info_ptr __MostPressing() const {
        // Needs a list that isn't empty. The first single meeting within a minute of now ends the
        // search; among series alone the last one found wins. If nothing starts now, the first row
        // is taken.
        const int now = TimeHelper::Now();
        meeting_info_ptr found = m_list.front();
        for (const auto& meeting : m_list)
            if (Reminders::StartsWithin(*meeting, now - 60, now + 60)) {
                found = meeting;
                if (!meeting->GetRule())
                    break;
            }
        return found;
    }

    void __FollowSelection() {
        index_path_t path;
        const auto meeting = m_table.GetSelectedIndex(&path) ? __At(path) : nullptr;
        // Without a selection the id is empty. The rows are announced again because the selected
        // one has another view and height.
        __SetSelectId(meeting ? meeting->GetMeetingId() : "");
        m_table.NotifyDataSetChanged();
    }

    // All changes of m_selectedId go through here, so that the large row and the window's buttons
    // mean the same meeting.
    void __SetSelectId(const std::string& meetingId) {
        m_selectedId = meetingId;
        if (const auto window = m_window.lock())
            window->SetSelectId(meetingId);
    }

    CTableViewWrapper m_table;
    meeting_list_t m_list;
    std::string m_selectedId;
    bool m_firstLoad = true; // until there has been a row
    bool m_moving = false;
    // Weak, because the window holds this table; a shared pointer would keep both alive for good.
    boost::weak_ptr<ICalendarAlarmFormAction> m_window;
    // This and the timer stand after the data that their callbacks use, so they are destroyed
    // before it.
    CTypedNotifyWrapper m_meetingsChanged;
    CDelayPostProxy m_reload;
};

} // namespace

boost::shared_ptr<ICalendarAlaramTableViewAction>
ICalendarAlaramTableViewAction::CreateNew(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CCalendarAlarmTableView>(context);
}

} // namespace Varnu::UI
