#include "Postwerk/calendar/ui/page/CalendarDisplayTableView.h"

#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "Postwerk/calendar/ui/page/CalendarItemViews.h"
#include "Postwerk/calendar/ui/page/CalendarMenuUtils.h"
#include "Postwerk/calendar/ui/page/MeetingChanges.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/helper/TraceService.h"

#include <boost/container_hash/hash.hpp>

#include <map>

namespace Varnu::UI {
namespace {

using namespace PluginNS;
using ZQ::UI::index_path_t;
using ZQ::UI::IUIObject;

// By meeting_list_mode_t: the first day and the one after the last, counted from today.
constexpr std::pair<int, int> kRanges[] = {{0, 1}, {1, 7}, {7, 30}, {-30, 0}};

struct itemSection_t {
    int day = 0;
    show_list_t items;
};

using item_key_t = std::pair<std::string, int>;

item_key_t KeyOf(const CMeetingShowItem& item) {
    return {item.meeting->GetMeetingId(), item.start};
}

void RecordUsage(IEMailAccountManager& account, std::size_t meetings) {
    TraceService::PostEvent(
        account, {{"action", "calendar"}, {"detail_info", std::to_string(meetings) + "meeting(s)"}});
}

class CCalendarDisplayTableView : public ICalendarDisplayTableViewAction, public ZQ::UI::ITableViewAdapter {
public:
    ~CCalendarDisplayTableView() override { m_table.SetAdapter(nullptr); }

    void Attach(IUIObject* table) override {
        m_table.Attach(table);
        m_table.SetAdapter(this);
        m_table.EnableMultiSelect(false);
        m_table.SetListItemClick([this](index_path_t path) { __OnItemClick(path); });
        m_table.SetListItemRightClick([this](index_path_t path) {
            if (const auto item = __ItemAt(path)) {
                m_table.SelectItem(path);
                __MenuOf (*item)();
            }
        });
        m_table.SetListItemDbClick([this](index_path_t path) {
            if (const auto item = __ItemAt(path))
                CCalendarMenuUtils::OpenCalendar(GetContext(), item->meeting);
        });
    }

    void SetTypeFilter(int mode) override {
        if (mode != m_mode && mode >= 0 && mode < std::ssize(kRanges))
            __Filter(mode, 0);
    }
    void SetFilterDate(int time) override { __Filter(meetings_chosen_day, time); }
    void SetDisplayData(const show_list_t& items) override {
        m_changes.Follow(nullptr);
        m_mode = meetings_given;
        __Show(items);
    }

    int GetSectionCount() override { return int(m_sections.size()); }
    int GetRowCount(int section) override {
        return __Has(section) ? int(m_sections[section].items.size()) : 0;
    }
    ZQ::UI::item_id_t GetItemId(index_path_t path) override {
        if (const auto item = __ItemAt(path))
            return boost::hash_value(KeyOf(*item));
        return __Has(path.section) ? m_sections[path.section].day : 0;
    }
    int GetViewType(index_path_t path) override {
        if (const auto item = __ItemAt(path))
            return m_expanded.contains(KeyOf(*item)) ? kExpanded : kNormal;
        return __Has(path.section) && path.row < 0 ? kHeader : kNone;
    }
    int GetItemHeight(index_path_t path) override {
        const int type = GetViewType(path);
        return type == kNone       ? 0
               : type == kExpanded ? CCalendarItemSelectView::GetHeight()
                                   : CCalendarItemView::GetHeight();
    }
    int GetSectionItemHeight(int) override {
        return m_mode == meetings_chosen_day ? 0 : CSectionCellView::GetHeight();
    }
    IUIObject* GetView(index_path_t path, IUIObject* reused) override {
        switch (GetViewType(path)) {
        case kHeader:
            return __Header(m_sections[path.section].day, reused);
        case kExpanded:
            return __Row<CCalendarItemSelectView>(path, reused);
        case kNormal:
            return __Row<CCalendarItemView>(path, reused);
        }
        return nullptr;
    }

private:
    enum ViewType { kNone, kHeader, kExpanded, kNormal };

    // The rows of the account before are let go; those of this one come with the next search.
    void _OnContextChanged() override {
        m_sections.clear();
        m_table.ResetAll();
        m_changes.Follow(GetContext());
    }

    void __Filter(int mode, int time) {
        m_mode = mode;
        m_filterTime = time;
        m_expanded.clear();
        m_table.Reset();
        __DoSearch();
    }

    void __DoSearch() {
        m_changes.Forget();
        const int today = LocalDays::Today();
        if (m_mode == meetings_chosen_day)
            m_days = {LocalDays::Of(m_filterTime), LocalDays::Of(m_filterTime) + 1};
        else if (m_mode != meetings_given)
            m_days = {today + kRanges[m_mode].first, today + kRanges[m_mode].second};

        const auto manager = CMeetingManager::Of(GetContext());
        const auto items = manager ? manager->GetDisplayMeetingList(LocalDays::Start(m_days.first),
                                                                    LocalDays::Start(m_days.second))
                                   : show_list_t();
        __Show(items);
        if (!items.empty() && m_days == std::pair(today, today + 1))
            RecordUsage(*GetContext()->EMailAccountManager(), items.size());
    }

    void __Show(const show_list_t& items) {
        const bool oneDay = m_mode == meetings_chosen_day;
        std::map<int, std::set<CMeetingShowItem>> days;
        if (oneDay)
            days[m_days.first];
        for (const CMeetingShowItem& item : items)
            days[oneDay ? m_days.first : LocalDays::Of(item.start)].insert(item);

        m_sections.clear();
        for (const auto& [day, ofDay] : days)
            m_sections.push_back({day, {ofDay.begin(), ofDay.end()}});
        if (m_mode == meetings_past)
            std::ranges::reverse(m_sections);
        m_table.NotifyDataSetChanged();
    }

    bool __Has(int section) const { return section >= 0 && section < std::ssize(m_sections); }
    std::optional<CMeetingShowItem> __ItemAt(index_path_t path) {
        if (path.row < 0 || path.row >= GetRowCount(path.section))
            return std::nullopt;
        return m_sections[path.section].items[path.row];
    }

    IUIObject* __Header(int day, IUIObject* reused) const {
        const bool isNear = m_mode == meetings_today || m_mode == meetings_next_days;
        auto* const cell = CSectionCellView::HandleView(reused);
        cell->SetData(isNear
                          ? TimeHelper::GetICalTimeLabelString(TimeHelper::FetchDate(LocalDays::Start(day)))
                          : LocalDays::Text(day));
        return cell->GetControl();
    }

    template <class Cell>
    IUIObject* __Row(index_path_t path, IUIObject* reused) {
        const CMeetingShowItem item = *__ItemAt(path);
        Cell* const cell = Cell::HandleView(reused);
        cell->SetData(item, m_sections[path.section].day);
        cell->SetOnMenu(__MenuOf(item));
        return cell->GetControl();
    }

    CBaseControl::Callback __MenuOf(const CMeetingShowItem& item) const {
        const auto popup =
            m_mode == meetings_given ? CCalendarMenuUtils::PopupForOpen : CCalendarMenuUtils::PopupForMeeting;
        return [popup, context = GetContext(), meeting = item.meeting] { popup(context, meeting); };
    }

    void __OnItemClick(index_path_t path) {
        if (const auto item = __ItemAt(path); item && !m_expanded.erase(KeyOf(*item)))
            m_expanded.insert(KeyOf(*item));
        m_table.NotifyDataSetChanged();
    }

    int m_mode = meetings_today;
    int m_filterTime = 0;
    std::pair<int, int> m_days; // of the last search, without the second
    std::set<item_key_t> m_expanded;
    std::vector<itemSection_t> m_sections;
    CTableViewWrapper m_table;
    CMeetingChanges m_changes{[this](const auto&) { __DoSearch(); }};
};

} // namespace

boost::shared_ptr<ICalendarDisplayTableViewAction> ICalendarDisplayTableViewAction::CreateNew() {
    return boost::make_shared<CCalendarDisplayTableView>();
}

} // namespace Varnu::UI
