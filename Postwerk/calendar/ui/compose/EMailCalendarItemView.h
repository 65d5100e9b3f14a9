#pragma once

#include "DllUIWrapper/controls/Checkbox.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/controls/table/ControlCell.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/calendar/ui/compose/EMailCalendarFormat.h"
#include "Postwerk/calendar/ui/compose/TimeFields.h"

namespace Varnu::UI {
class CXmlForm;
}

namespace Varnu::PluginNS {

// When and where a meeting is, its reminder and its rule. Its view owns it. UI thread.
class CEMailCalendarItemView : public UI::CBaseControlCellT<CEMailCalendarItemView> {
public:
    using part_ptr = IEMailCalendarFormat::part_ptr;

    // It proposes a meeting on the day of `time`; below 1 is now.
    CEMailCalendarItemView(UI::CXmlForm* form, int time);
    void DoInit();
    void OnAttach();

    part_ptr GetData() const;
    void SetData(const part_ptr& part);
    void Commit();    // a start that is still being typed: no click on a button ends that
    void GoToFault(); // to the first time that can't be read
    void OnRuleReturn(bool accepted, const rule_record_t& record);

private:
    void __InitCombox();
    void __NoteTimes();
    void __FollowStart();
    void __FollowJourney();
    void __OnFullDayCheckChanged(bool checked);
    rule_record_t __GetRule() const;
    void __ShowRule();
    void __ShowRuleForm();
    void __OnBtnClearRule();

    UI::CXmlForm* const m_form;
    const int m_baseDay;
    std::string m_uid;
    int m_kind = draft_file_invitation;
    std::optional<rule_record_t> m_rule;
    struct {
        int start = 0, end = 0;
    } m_known;          // as both could last be read, in minutes of the person's clock
    int m_startsAt = 0; // that start in UTC, which a journey doesn't change
    std::optional<std::pair<int, int>> m_clock; // start and end of day, while it lasts all day

    CDayField m_firstDay, m_lastDay;
    CTimeChoice m_start, m_end;
    UI::CEditView m_place;
    UI::CCheckbox m_fullDay;
    UI::CButton m_setRule, m_clearRule;
    UI::CTextView m_ruleText;
    UI::CPanelView m_times;
    UI::CPopupButtonWrapper m_reminder;
    UI::CTypedNotifyWrapper m_journey;
};

} // namespace Varnu::PluginNS
