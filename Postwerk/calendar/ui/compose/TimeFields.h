#pragma once

#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/menu/PopupButtonWrapper.h"

#include <optional>
#include <set>
#include <vector>

// What the meeting panel and the recurrence dialog share. UI thread.
namespace Varnu::PluginNS {

// Offers every half hour, and whatever other time it is told to show.
class CTimeChoice {
public:
    void Attach(ZQ::UI::IUIObject* control, const boost::function<void()>& picked = {});
    void SetEnabled(bool enabled) { m_choice.SetEnabled(enabled); }

    void Select(int minuteOfDay);
    void Select(const std::string& time); // what is no time changes nothing
    std::string GetText() const;          // 09:30, or nothing when no time was typed
    int GetMinute() const;                // of the day

private:
    void __Fill();

    UI::CPopupButtonWrapper m_choice;
    boost::function<void()> m_picked;
    std::set<int> m_minutes; // of the day, as the menu lists them
};

// A date that is typed, or picked behind a button.
class CDayField {
public:
    // `changed` hears of every change, whoever makes it.
    void Attach(ZQ::UI::IUIObject* field, ZQ::UI::IUIObject* button,
                const boost::function<void()>& changed = {});
    void SetEnabled(bool enabled);

    void SetDay(int day);
    void SetText(const std::string& text);
    std::string GetText() const; // 2016-03-05

private:
    UI::CEditView m_field;
    UI::CButton m_button;
    CLifeToken m_life;
};

// The half hour that is offered for a new meeting on a day. Late in the evening it slips into the next.
struct proposed_time_t {
    static proposed_time_t For(int day);

    int firstDay, start; // local day, and minute of that day
    int lastDay, end;
};

} // namespace Varnu::PluginNS
