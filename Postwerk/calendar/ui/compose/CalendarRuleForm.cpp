/*
 * Runs the dialog that edits a recurrence, held as a flat record whose keys are the names of the
 * controls. ShowCalendarRuleForm fills the window in layers: defaults, then proposals for the
 * first day, then the caller's record, so that later values win. BindData and GetData carry values
 * between record and controls, and handlers keep the enabled fields, the visible page and the end
 * time in step. OK checks the fields before the callback gets the record. MoveStart needs no
 * window and works on a record alone.
 */
#include "Postwerk/calendar/ui/compose/CalendarRuleForm.h"

#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/model/RulePattern.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

using namespace MeetingTexts;

namespace {

constexpr int kMinutesOfDay = 24 * 60;

constexpr const char* kOptions[] = {"every_fewdays", "weekdays",       "by_month_1",        "by_month_2",
                                    "by_month_3",    "every_year_1",   "every_year_2",      "every_year_3",
                                    "forever",       "radio_end_date", "radio_repeat_times"};

// Fields, and the words after them.
constexpr struct {
    const char *name, *word, *one, *many; // the last two are text ids
} kNumbers[] = {{"day_interval", "day_word", "rule day", "rule days"},
                {"week_interval", "week_word", "week on", "weeks on"},
                {"month_interval_1", "month_word_1", "month on", "months on"},
                {"month_interval_2", "month_word_2", "month on", "months on"},
                {"edit_repeat_times", "times_word", "rule time", "rule times"}};

// A list's index in the record is a position in its table, so the order of a table matters. That
// of s_freqItemInfo must match the rule_ constants, because combo_freq is also read as one of
// them.
const std::pair<const char*, const rule_items_t&> kLists[] = {
    {"combo_freq", s_freqItemInfo},
    {"combo_month_day_ordinal", kDayOrdinalItemInfoArr},
    {"combo_year_day_ordinal", kDayOrdinalItemInfoArr},
    {"combo_month_week_ordinal", kWeekOrdinalItemInfoArr},
    {"combo_year_week_ordinal", kWeekOrdinalItemInfoArr},
    {"combo_month_week", kWeekItemInfoArr},
    {"combo_year_week", kWeekItemInfoArr},
    {"combo_month_1", kMonthOrdinalItemInfoArr},
    {"combo_month_2", kMonthOrdinalItemInfoArr},
    {"combo_month_3", kMonthOrdinalItemInfoArr}};

// The controls that count only with an option.
const std::pair<const char*, std::vector<const char*>> kControlsOfOptions[] = {
    {"every_fewdays", {"day_interval"}},
    {"by_month_1", {"month_interval_1", "combo_month_day_ordinal"}},
    {"by_month_2", {"month_interval_2", "combo_month_week_ordinal", "combo_month_week"}},
    {"every_year_1", {"combo_month_1", "combo_year_day_ordinal"}},
    {"every_year_2", {"combo_month_2", "combo_year_week_ordinal", "combo_year_week"}},
    {"every_year_3", {"combo_month_3"}},
    {"radio_end_date", {"end_date", "btn_end_date"}},
    {"radio_repeat_times", {"edit_repeat_times"}}};

// Nothing happens every 0 days, and 0 times would be written as "without end".
void KeepToDigits(UI::CEditView& number) {
    const std::wstring text = number.GetText();
    // An empty text holds nothing but zeros too, so the first test catches "", "0" and "00", and
    // the second one "1a" or "-3". "007" stays as it is.
    if (text.find_first_not_of(L'0') == text.npos || text.find_first_not_of(L"0123456789") != text.npos)
        number.SetText(L"1");
}

// What each list offers first for a series that begins on that day.
rule_record_t ProposeDays(int day) {
    const int weekday = LocalDays::Weekday(day);
    // Counted from 0, to serve as an index. The 15th gives 14, and 14 / 7 = 2 is the third entry
    // of the week ordinals; the 29th to the 31st give 4.
    const int monthDay = TimeHelper::GetDay(LocalDays::Start(day)) - 1;
    const int month = TimeHelper::GetMonth(LocalDays::Start(day)) - 1;
    rule_record_t record{{"combo_month_day_ordinal", monthDay},
                         {"combo_year_day_ordinal", monthDay},
                         {"combo_month_week_ordinal", monthDay / 7},
                         {"combo_year_week_ordinal", monthDay / 7},
                         {"combo_month_week", weekday},
                         {"combo_year_week", weekday},
                         {"combo_month_1", month},
                         {"combo_month_2", month},
                         {"combo_month_3", 1}};
    // Each weekday gets a value, not just the one that is true, so that binding the proposal also
    // clears the other boxes. The table must be in the order in which LocalDays::Weekday counts.
    for (int number = 0; const auto& item : kWeekItemInfoArr)
        record[item.textId] = number++ == weekday;
    return record;
}

bool HappensOn(const rule_record_t& record, int day) {
    std::string rule;
    if (!CCalendarRuleForm::GetIcalRule(record, rule))
        return false;
    // The rule is expanded with this day as its start. The day belongs to the series only if it is
    // also the first day that comes out.
    const auto days = CRulePattern(MakeRuleRow(rule), day).TakePeriod();
    return !days.empty() && days.front() == day;
}

} // namespace

void CCalendarRuleForm::MoveStart(rule_record_t& record, int day) {
    // The old day has to be read before the next line overwrites it, since its proposals are
    // compared below.
    const auto known = LocalDays::Parse(json11::Json(record)["st_date"].string_value());
    record["st_date"] = Utf8(LocalDays::Text(day));
    // The new first day is already stored here. The other fields stay if the old day can't be
    // read, if it was no day of the series itself, or if the series happens on the new day anyway.
    if (!known || !HappensOn(record, *known) || HappensOn(record, day))
        return;
    const rule_record_t after = ProposeDays(day);
    // Only a value that still equals the old day's proposal moves. A weekly series on Monday and
    // Wednesday that goes from a Monday to a Tuesday loses Monday and gains Tuesday, while
    // Wednesday differs from the proposal and stays. In a monthly one, a move from the 10th to the
    // 18th turns day index 9 into 17.
    for (const auto& [name, value] : ProposeDays(*known))
        if (const auto own = record.find(name); own != record.end() && own->second == value)
            own->second = after.at(name);
}

void CCalendarRuleForm::ShowCalendarRuleForm(UI::CXmlForm* parent, const callback_t& callback,
                                             const rule_record_t& record) {
    // The form must belong to a shared pointer before BuildUI runs, as the handlers attached there
    // take weak_from_this.
    const auto form = boost::make_shared<CCalendarRuleForm>(callback);
    form->BuildUI();
    // The proposals go in before the record, so they only fill what the record leaves open. Bound
    // after it, they would overwrite the person's choices.
    if (const auto day = LocalDays::Parse(json11::Json(record)["st_date"].string_value()))
        form->BindData(ProposeDays(*day));
    form->BindData(record);
    form->ShowModal(parent);
    form->m_lists["combo_freq"].SetFocus();
}

CCalendarRuleForm::CCalendarRuleForm(const callback_t& callback)
    : CXmlFormT("email/meeting_period_setting.xml")
    , m_callback(callback) {}

void CCalendarRuleForm::BuildUI() {
    CXmlFormT::BuildUI();
    m_ok.Attach(FindControl("ok"), [this] { __OnBtnOK(); });
    m_cancel.Attach(FindControl("cancel"), [this] { __Answer(false, {}); });
    m_pages.Attach(FindControl("pages"));
    // The controls must be attached before the defaults are set: looking up a name that a map
    // lacks would add an empty control instead of failing.
    __AttachControls();
    __SetDefaultData();
}

void CCalendarRuleForm::__AttachControls() {
    for (const char* name : kOptions) {
        m_switches[name].Attach(FindControl(name));
        m_switches[name].SetOnClick([this, option = FindControl(name)] {
            __FollowChoices();
            option->SetFocus(); // its number comes next
        });
    }
    // These boxes need no click handler, as no other control depends on a weekday.
    for (const auto& weekday : kWeekItemInfoArr)
        m_switches[weekday.textId].Attach(FindControl(weekday.textId));
    for (const auto& [name, word, one, many] : kNumbers) {
        // A map doesn't move its entries when others are added, so the handlers below can hold
        // this reference as long as the entry exists.
        UI::CEditView& number = m_numbers[name];
        number.Attach(FindControl(name));
        number.SetOnTextChanged([&number, one, many, after = FindControl(word)] {
            after->SetText(Text(number.GetText() == L"1" ? one : many).c_str());
        });
        // Called once by hand, so that the word after the number is right before anybody types.
        number.OnTextChanged(nullptr);
        // Corrected only when the field loses the keyboard. During typing it may be empty for a
        // moment, and a "1" put in at once would get in the way.
        number.SetOnLoseFocusCallback([&number](auto*) { KeepToDigits(number); });
    }
    for (const auto& [name, items] : kLists) {
        std::vector<std::wstring> titles;
        for (const auto& item : items)
            titles.push_back(Text(item.textId));
        m_lists[name].Attach(FindControl(name));
        // The form is held weakly: a choice that comes after it has gone does nothing, and the
        // form doesn't keep itself alive through its own list.
        m_lists[name].SetChoices(titles, [weak = weak_from_this()](int) {
            if (const auto self = weak.lock())
                self->__FollowChoices();
        });
    }
    m_times["st_time"].Attach(FindControl("st_time"), [weak = weak_from_this()] {
        if (const auto self = weak.lock())
            self->__FollowStart();
    });
    // The end has no handler. A new end simply changes the distance that __FollowStart measures
    // when the start moves next.
    m_times["end_time"].Attach(FindControl("end_time"));
    for (const std::string name : {"st_date", "end_date"})
        m_days[name].Attach(FindControl(name), FindControl("btn_" + name));
}

void CCalendarRuleForm::__SetDefaultData() {
    const auto proposed = proposed_time_t::For(LocalDays::Today());
    m_days["st_date"].SetDay(proposed.firstDay);
    m_days["end_date"].SetDay(proposed.lastDay);
    // The times must be selected before BindData is called below, because it takes m_knownStart
    // from the start shown by then.
    m_times["st_time"].Select(proposed.start);
    m_times["end_time"].Select(proposed.end);

    BindData({{"combo_freq", int(rule_daily)}});
    BindData(ProposeDays(LocalDays::Today()));
}

void CCalendarRuleForm::BindData(const rule_record_t& record) {
    const auto bind = [&](auto& controls, const auto& set) {
        // A null counts as missing, so neither touches the control. A value of another type is
        // read by json11 as false, 0 or an empty text.
        for (auto& [name, control] : controls)
            if (const auto value = record.find(name); value != record.end() && !value->second.is_null())
                set(control, value->second);
    };
    bind(m_switches, [](auto& box, const auto& value) { box.SetChecked(value.bool_value()); });
    bind(m_numbers, [](auto& field, const auto& value) { field.SetText(Wide(value.string_value())); });
    bind(m_lists, [](auto& list, const auto& value) { list.SetSelectedIndex(value.int_value()); });
    bind(m_times, [](auto& list, const auto& value) { list.Select(value.string_value()); });
    bind(m_days, [](auto& field, const auto& value) { field.SetText(value.string_value()); });
    // Unlike the controls, the two flags don't keep their state when the record lacks them: they
    // become false. A record that carries them must therefore be bound last.
    m_fullDay = json11::Json(record)["bFullDay"].bool_value();
    m_lastsOverNight = json11::Json(record)["lastsOverNight"].bool_value();
    for (auto& [name, time] : m_times)
        time.SetEnabled(!m_fullDay);
    // Each binding sets a new point to measure from. Otherwise the next change of the start would
    // be counted from the one shown before.
    m_knownStart = m_times["st_time"].GetMinute();
    __FollowChoices();
}

// Takes the fields of options that are not chosen as well, so a record that is bound again brings
// them all back. GetIcalRule picks those that count.
rule_record_t CCalendarRuleForm::GetData() const {
    rule_record_t record{{"bFullDay", m_fullDay}, {"lastsOverNight", m_lastsOverNight}};
    const auto read = [&](const auto& controls, const auto& get) {
        for (const auto& [name, control] : controls)
            record[name] = std::invoke(get, control);
    };
    read(m_switches, &UI::CCheckbox::IsChecked);
    read(m_numbers, [](const auto& field) { return Utf8(field.GetText()); });
    read(m_lists, &UI::CPopupButtonWrapper::GetSelectedIndex);
    read(m_times, &CTimeChoice::GetText);
    read(m_days, &CDayField::GetText);
    return record;
}

void CCalendarRuleForm::__FollowChoices() {
    if (!GetNativeWindow())
        return;
    // With nothing selected the index is negative, and the first page is shown.
    m_pages.ShowPage(s_freqItemInfo[std::max(m_lists["combo_freq"].GetSelectedIndex(), 0)].value);
    for (const auto& [option, controls] : kControlsOfOptions)
        for (const char* name : controls)
            FindControl(name)->SetEnabled(m_switches[option].IsChecked());
}

void CCalendarRuleForm::__FollowStart() {
    const int end = m_times["end_time"].GetMinute(), start = m_times["st_time"].GetMinute();
    // The new start is remembered even if the function returns early below. From 9:00 to 10:00 is
    // 600 - 540 = 60 minutes, so a start moved to 14:00 (840) gives an end at 900, which is 15:00.
    int length = end - std::exchange(m_knownStart, start);
    // From 23:00 to 1:00 gives 60 - 1380 = -1320, and a day more makes it the true 120 minutes.
    if (length < 0 && m_lastsOverNight)
        length += kMinutesOfDay;
    const int newEnd = start + length;
    // An end before the start, in a meeting that isn't known to last over night, has no length to
    // keep. It is left for __CheckFormat to report.
    if (length < 0 || newEnd == end)
        return;
    // Passing midnight by moving the start has to set the flag, or __CheckFormat would refuse the
    // result. A start at 23:30 (1410) with 60 minutes gives 1470, so the end becomes 30, which is
    // 0:30.
    m_lastsOverNight |= newEnd >= kMinutesOfDay;
    m_times["end_time"].Select(newEnd % kMinutesOfDay);
}

const char* CCalendarRuleForm::__CheckFormat() const {
    int start = 0, end = 0;
    if (!TimeHelper::ConvertTime(m_times.at("st_time").GetText(), start) ||
        !TimeHelper::ConvertTime(m_times.at("end_time").GetText(), end))
        return "Time format error.";
    if (start > end && !m_lastsOverNight)
        return "Meeting end time should be later than start time.";
    // The end date counts only with its option, so what stands in the disabled field can't keep
    // the dialog open.
    if (!m_switches.at("radio_end_date").IsChecked())
        return nullptr;
    const auto first = LocalDays::Parse(m_days.at("st_date").GetText());
    const auto last = LocalDays::Parse(m_days.at("end_date").GetText());
    if (!first || !last)
        return "Date format error.";
    return *first > *last ? "Meeting end date should be later than start date." : nullptr;
}

void CCalendarRuleForm::__OnBtnOK() {
    // What was typed last may still have the keyboard.
    if (FindControl("st_time")->HasFocus())
        __FollowStart();
    // Return comes here without the field losing the keyboard, so its own correction may not have
    // run yet.
    for (auto& [name, number] : m_numbers)
        KeepToDigits(number);
    if (const char* fault = __CheckFormat())
        UI::IMessageBoxAction::ShowMessage(Text(fault));
    else
        __Answer(true, GetData());
}

void CCalendarRuleForm::__Answer(bool accepted, const rule_record_t& record) {
    // Keeps the form alive until Close has returned, even if the callback lets go of the last
    // other reference.
    const auto held = shared_from_this();
    CallCopy(m_callback, accepted, record);
    Close();
}

// Digits that follow a click on an option are meant for its number.
bool CCalendarRuleForm::__TypeIntoNumber(const ZQ::Types::NativeWindowKeyInfo& info) {
    if (info.ctrl || info.key < '0' || info.key > '9')
        return false;
    for (const auto& [option, controls] : kControlsOfOptions) {
        // Only an option whose first control is a number field takes digits, so in
        // kControlsOfOptions the number must stand first. every_year_1 starts with a list and is
        // passed over.
        const auto number = m_numbers.find(controls.front());
        if (number == m_numbers.end() || !m_switches[option].IsChecked() || !FindControl(option)->HasFocus())
            continue;
        // The digit replaces the old number instead of being added to it, and the keyboard goes to
        // the field for what follows.
        number->second.SetText(std::wstring(1, static_cast<wchar_t>(info.key)));
        number->second.SetFocus();
        return true;
    }
    return false;
}

void CCalendarRuleForm::KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) {
    // __TypeIntoNumber must stay last: it changes a field besides answering, and is skipped for
    // Escape and Return.
    handled = info.key == ZQ::Types::KeyEscape || info.key == ZQ::Types::KeyReturn || __TypeIntoNumber(info);
    if (info.key == ZQ::Types::KeyEscape)
        __Answer(false, {});
    else if (info.key == ZQ::Types::KeyReturn)
        __OnBtnOK();
}

} // namespace Varnu::PluginNS
