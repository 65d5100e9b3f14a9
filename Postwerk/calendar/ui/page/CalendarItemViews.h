/*
 * These cells draw the rows of the meeting list: a heading for a day, a closed meeting and an
 * opened one. Both meeting cells share a base that attaches the subject line and the menu button,
 * shows the button only under the pointer, and marks an occurrence as past. Each of them supplies
 * only the wording of its time, and the opened one adds the details below. OnAttach has to run
 * before SetData, which writes into the attached controls.
 */
#pragma once

#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/calendar/ui/page/MeetingControls.h"

// The cells of the meeting list.
namespace Varnu::UI {

class CSectionCellView : public CLayoutCellT<CSectionCellView> {
public:
    static constexpr const char* kLayout = "email/meeting/meeting_manage_section_cell.xml";

    void OnAttach() { m_day.Attach(FindControl("day")); }
    void SetData(const std::wstring& title) { m_day.SetText(title); }

private:
    CTextView m_day;
};

// What the two sizes of a meeting's row share. The menu button keeps its room while it is hidden.
template <class Cell>
class CCalendarItemViewT : public CLayoutCellT<Cell> {
public:
    void OnAttach() {
        m_line.Attach(*this, "ical_subject");
        m_menu.Attach(this->FindControl("btn_menu"));
        this->SetOnGotHoverCallback([this] { m_menu.SetVisible(1); });
        this->SetOnLoseHoverCallback([this] { m_menu.SetVisible(2); });
    }
    void SetOnMenu(const CBaseControl::Callback& callback) { m_menu.SetOnClick(callback); }

protected:
    void _Show(const PluginNS::CMeetingShowItem& item, const std::wstring& time) {
        m_menu.SetVisible(2);
        m_line.Show(item.meeting, item.start, time);
        // This goes by the end of the occurrence in this row, not of the whole series, and it is
        // worked out only when the row is filled.
        m_line.SetPast(TimeHelper::Now() > item.meeting->GetEndOf(item.start));
    }

private:
    PluginNS::CMeetingLine m_line;
    CButton m_menu;
};

class CCalendarItemView : public CCalendarItemViewT<CCalendarItemView> {
public:
    static constexpr const char* kLayout = "email/meeting/meeting_manage_form_cell.xml";

    // In the list of that local day.
    void SetData(const PluginNS::CMeetingShowItem& item, int day) {
        _Show(item, PluginNS::MeetingTexts::BeginningOn(day, *item.meeting, item.start));
    }
};

class CCalendarItemSelectView : public CCalendarItemViewT<CCalendarItemSelectView> {
public:
    static constexpr const char* kLayout = "email/meeting/meeting_manage_select_cell.xml";

    void OnAttach() {
        // This OnAttach hides the one of the base, so it has to call it; otherwise the line and
        // the menu button would stay unattached.
        CCalendarItemViewT::OnAttach();
        m_details.Attach(GetControl(), {});
    }
    // The day goes unused, because the span gives both start and end; the parameter keeps the call
    // the same as for the closed row.
    void SetData(const PluginNS::CMeetingShowItem& item, int) {
        _Show(item, PluginNS::MeetingTexts::Span(
                        {item.start, item.meeting->GetEndOf(item.start), item.meeting->IsAllDay()}));
        m_details.Show(item.meeting, item.start);
    }

private:
    PluginNS::CMeetingDetails m_details;
};

} // namespace Varnu::UI
