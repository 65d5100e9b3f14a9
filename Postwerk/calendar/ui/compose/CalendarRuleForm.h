#pragma once

#include "DllUIWrapper/controls/Checkbox.h"
#include "DllUIWrapper/controls/TabPage.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "Postwerk/calendar/model/EMailMeetingInfo.h"
#include "Postwerk/calendar/ui/compose/RuleItems.h"
#include "Postwerk/calendar/ui/compose/TimeFields.h"

#include <map>

namespace Varnu::PluginNS {

struct calendar_context_t;

// The dialog in which a meeting gets its recurrence; CalendarRuleText.cpp converts what it edits. UI thread.
class CCalendarRuleForm : public UI::CXmlFormT<CCalendarRuleForm> {
public:
    // Only OK and Cancel answer.
    using callback_t = boost::function<void(bool accepted, const rule_record_t&)>;

    static void ShowCalendarRuleForm(UI::CXmlForm* parent, const callback_t& callback,
                                     const rule_record_t& record);

    // Appends the value of an RRULE. False for an unknown frequency or an end that is no date.
    static bool GetIcalRule(const rule_record_t& record, std::string& text);
    // Fills the meeting's rule record. False for a rule that the dialog can't say.
    static bool ConvertRule(const rule_info_ptr& rule, calendar_context_t& meeting);
    static std::wstring GetReadableStr(const rule_record_t& record);
    // Gives a series another first day. Its other days move with it, unless it happens then anyway.
    static void MoveStart(rule_record_t& record, int day);

    explicit CCalendarRuleForm(const callback_t& callback);

    void BuildUI() override;
    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override;
    void BindData(const rule_record_t& record); // what it lacks stays as it is
    rule_record_t GetData() const;

private:
    void __AttachControls();
    void __SetDefaultData();
    void __FollowChoices();
    void __FollowStart(); // the end keeps its distance
    bool __TypeIntoNumber(const ZQ::Types::NativeWindowKeyInfo& info);
    const char* __CheckFormat() const; // the text id of what is wrong, or null
    void __OnBtnOK();
    void __Answer(bool accepted, const rule_record_t& record);

    const callback_t m_callback;
    bool m_fullDay = false;
    bool m_lastsOverNight = false; // then it may end earlier in the day than it starts
    UI::CButton m_ok, m_cancel;
    UI::CTabPage m_pages;
    // By their names, which are the record's keys.
    std::map<std::string, UI::CCheckbox> m_switches;
    std::map<std::string, UI::CEditView> m_numbers;
    std::map<std::string, UI::CPopupButtonWrapper> m_lists;
    std::map<std::string, CTimeChoice> m_times;
    int m_knownStart = 0; // minute of the day
    std::map<std::string, CDayField> m_days;
};

} // namespace Varnu::PluginNS
