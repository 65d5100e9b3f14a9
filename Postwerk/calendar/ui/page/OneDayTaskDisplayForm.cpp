/*
 * Shows the entries of one day in a pop-up list. Show builds the form, which reads the day from
 * the meeting manager and reads it again whenever meetings change. A click on a row tells the hub
 * which occurrence is selected and opens its card beside the row; a right click opens the menu and
 * a double click the meeting itself.
 */
#include "Postwerk/calendar/ui/page/OneDayTaskDisplayForm.h"

#include "DllUIWrapper/controls/table/BaseTableViewSolution.h"
#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "DllUIWrapper/form/FormScreenUtils.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/calendar/ui/page/CalendarMenuUtils.h"
#include "Postwerk/calendar/ui/page/CalendarUINotificationManager.h"
#include "Postwerk/calendar/ui/page/TaskInfoForm.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

namespace Varnu::PluginNS {
namespace {

using ZQ::UI::index_path_t;

// An entry may have begun on an earlier day, so the row needs the listing day to word its time.
struct CCalendarShowItem : CMeetingShowItem {
    int day = 0; // the local day that lists it
};

class CDayItemView : public UI::CLayoutCellT<CDayItemView> {
public:
    static constexpr const char* kLayout = "calendar/oneday_tasklist_cell.xml";

    void OnAttach() { m_line.Attach(*this, "ical_subject"); }
    void SetData(const boost::shared_ptr<CCalendarShowItem>& item) {
        m_line.Show(item->meeting, item->start,
                    MeetingTexts::BeginningOn(item->day, *item->meeting, item->start));
    }

private:
    CMeetingLine m_line;
};

class COneDayTaskDisplayTableView
    : public CBaseTableViewSolution<COneDayTaskDisplayTableView, CCalendarShowItem, CDayItemView>,
      public CBaseContextObject {
public:
    using CBaseContextObject::CBaseContextObject;
    // The form's members are destroyed before its base, so the table control may still be there;
    // it must not ask an adapter that is gone.
    ~COneDayTaskDisplayTableView() override { m_table.SetAdapter(nullptr); }

    void OnAttach() {
        m_table.EnableMultiSelect(false);
        m_table.SetListItemClick([this](index_path_t path) { __OnItemClick(path); });
        m_table.SetListItemRightClick([this](index_path_t path) { __OnItemRClick(path); });
        m_table.SetListItemDbClick([this](index_path_t path) {
            if (const auto item = __ItemAt(path))
                CCalendarMenuUtils::OpenCalendar(GetContext(), item->meeting);
        });
    }
    void LoadNextPage() {} // a day is read whole

private:
    // Null for a path that names no entry, which the click handlers take as nothing to do. The
    // pointer is a copy, so the entry stays alive even if a refresh replaces the list while a
    // handler is still at work.
    boost::shared_ptr<CCalendarShowItem> __ItemAt(index_path_t path) const {
        return path.section == 0 && path.row >= 0 && path.row < std::ssize(m_items) ? m_items[path.row]
                                                                                    : nullptr;
    }

    void __OnItemClick(index_path_t path) {
        const auto item = __ItemAt(path);
        if (!item)
            return;
        G::CalendarUINotificationManager()->onTaskSelected.Fire(item->meeting->GetMeetingId(), item->start);
        UI::CPanelView row;
        row.Attach(m_table.GetVisibleCellByIndex(path));
        // The row may have no visible cell, and then the card has nothing to stand beside.
        if (row.GetControl())
            CTaskInfoFormAction::ShowInfo(
                GetContext(), boost::make_shared<CTaskInfoWrapper>(item->meeting, item->start), row);
    }

    void __OnItemRClick(index_path_t path) {
        const auto item = __ItemAt(path);
        if (!item)
            return;
        // Selects the row itself, so that the person sees which entry the menu is for.
        m_table.SelectItem(path);
        G::CalendarUINotificationManager()->onTaskSelected.Fire(item->meeting->GetMeetingId(), item->start);
        CCalendarMenuUtils::PopupForMeeting(GetContext(), item->meeting);
    }
};

class COneDayTaskDisplayForm : public UI::CPopupBaseFormT<COneDayTaskDisplayForm>, public CBaseContextObject {
public:
    COneDayTaskDisplayForm(const boost::shared_ptr<CEMailContext>& context, int day)
        : CPopupBaseFormT("calendar/oneday_tasklist_popup_form.xml")
        , CBaseContextObject(context)
        , m_table(context)
        , m_day(day) {}

    // Needs a context, as the form listens to its notifications. The list is filled before that,
    // and the selection in the calendar is cleared, since no row is chosen yet.
    void BuildUI() override {
        CPopupBaseFormT::BuildUI();
        m_title.Attach(FindControl("date"));
        m_title.SetText(std::to_wstring(TimeHelper::GetLocalDay(m_day)));
        m_table.Attach(FindControl("calendar_list"));
        __Refresh();
        G::CalendarUINotificationManager()->onTaskSelected.Fire("", 0);
        m_meetingsChanged =
            GetContext()->UINotifyManager()->onMeetingInfoChanged.Add([this](const auto&) { __Refresh(); });
    }

private:
    void __Refresh() {
        const int day = LocalDays::Of(m_day);
        const auto manager = CMeetingManager::Of(GetContext());
        // Ends where the next local day starts, rather than 24 hours after m_day: when the clocks
        // go forward, a day has only 23 hours, and an hour of the next one would be read too.
        const auto found =
            manager ? manager->GetDisplayMeetingList(m_day, LocalDays::Start(day + 1)) : show_list_t();
        COneDayTaskDisplayTableView::ItemList items;
        // The set puts the entries in their own order and drops those that compare equal.
        for (const CMeetingShowItem& item : std::set(found.begin(), found.end()))
            items.push_back(boost::make_shared<CCalendarShowItem>(CCalendarShowItem{item, day}));
        m_table.SetListData(std::move(items), false);
    }

    COneDayTaskDisplayTableView m_table;
    UI::CTextView m_title;
    const int m_day;
    // Declared last, so it is destroyed first and no change arrives when the table is already
    // gone.
    UI::CTypedNotifyWrapper m_meetingsChanged;
};

} // namespace

void COneDayTaskDisplayFormAciton::Show(const boost::shared_ptr<CEMailContext>& context, int day,
                                        ZQ::UI::IUIObject* anchor) {
    const auto form = boost::make_shared<COneDayTaskDisplayForm>(context, day);
    form->BuildUI();
    const auto rect = UI::CFormScreenUtils::GetScreenRect(anchor);
    // Moved first and limited afterwards, as a cell near the edge of the screen would push the
    // form out of it. It is shown last, at its final place, and doesn't take the focus.
    form->MoveTo(rect.x, rect.y + 84);
    UI::CFormScreenUtils::LimitInScreen(form.get());
    form->ShowNoActive();
}

} // namespace Varnu::PluginNS
