/*
 * Runs the panel of the mail editor in which a meeting's times, place, rule and reminder are set.
 * SetData fills the controls from a draft's part, and GetData makes a new part from them. Changes
 * of the start go through __FollowStart, which moves the end along, and changes of the end through
 * __NoteTimes. Both rely on m_known, the last pair of times that could be read, and on m_startsAt,
 * the UTC time of that start, from which __FollowJourney sets the clock anew when the zone
 * changes.
 */
#include "Postwerk/calendar/ui/compose/EMailCalendarItemView.h"

#include "DllUIWrapper/form/XmlUIHelper.h"
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/send/MeetingMail.h"
#include "Postwerk/calendar/ui/compose/CalendarRuleForm.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

namespace Varnu::PluginNS {

using namespace MeetingTexts;

namespace {

constexpr int kMinutesOfDay = 24 * 60, kMorning = 9 * 60;

// In minutes of the person's clock; nothing when it can't be read.
std::optional<int> Read(const CDayField& dayField, const CTimeChoice& time) {
    // Day and time make one number, so lengths across midnight are plain differences: day 3 at
    // 09:30 is 3 * 1440 + 570 = 4890.
    const auto day = LocalDays::Parse(dayField.GetText());
    return day && !time.GetText().empty() ? std::optional(*day * kMinutesOfDay + time.GetMinute())
                                          : std::nullopt;
}

} // namespace

// A time below 1 stands for no particular day, and today is taken. The random ID belongs to a new
// meeting; SetData replaces it with that of the part.
CEMailCalendarItemView::CEMailCalendarItemView(UI::CXmlForm* form, int time)
    : m_form(form)
    , m_baseDay(time < 1 ? LocalDays::Today() : LocalDays::Of(time))
    , m_uid("ical_" + UUIDHelper::RandomOne()) {}

void CEMailCalendarItemView::DoInit() {
    Attach(UI::CXmlUIHelper::CreateXmlViewFromFile("email/email_editor_calendar.xml"));
}

void CEMailCalendarItemView::OnAttach() {
    m_firstDay.Attach(FindControl("st_date"), FindControl("btn_st_date"), [this] { __FollowStart(); });
    m_lastDay.Attach(FindControl("end_date"), FindControl("btn_end_date"), [this] { __NoteTimes(); });
    m_start.Attach(FindControl("st_time"), [this] { __FollowStart(); });
    m_end.Attach(FindControl("end_time"), [this] { __NoteTimes(); });
    m_times.Attach(FindControl("time_panel"));
    m_place.Attach(FindControl("address_lab"));
    m_fullDay.Attach(FindControl("full_day_event"));
    // Commit comes first, so that a start just typed has moved its end before the switch sets the
    // hours to 0 or back.
    m_fullDay.SetOnCheckChanged([this](bool checked) {
        Commit();
        __OnFullDayCheckChanged(checked);
    });
    m_ruleText.Attach(FindControl("text_rule"));
    m_setRule.Attach(FindControl("btn_set_rule"), [this] { __ShowRuleForm(); });
    m_clearRule.Attach(FindControl("btn_clear_rule"), [this] { __OnBtnClearRule(); });
    m_reminder.Attach(FindControl("combo_alert_time"));
    __InitCombox();

    // The last __NoteTimes makes the proposal the known state, against which later changes are
    // measured.
    const auto proposed = proposed_time_t::For(m_baseDay);
    m_firstDay.SetDay(proposed.firstDay);
    m_lastDay.SetDay(proposed.lastDay);
    m_start.Select(proposed.start);
    m_end.Select(proposed.end);
    __NoteTimes();
    m_journey = G::GlobalNotificationManager()->onZoneChanged.Add([this] { __FollowJourney(); });
}

void CEMailCalendarItemView::__InitCombox() {
    // Indexed by the unit, like the tables that write the reminder. The choices keep the order of
    // kEntries because the selected index itself is saved as alertIndex.
    constexpr const char* texts[] = {"", "%1% Min Earlier", "%1% Hour Earlier", "%1% Day Earlier"};
    std::vector<std::wstring> titles;
    for (const auto [amount, unit] : CAlertTable::kEntries)
        titles.push_back(unit == CAlertTable::none                 ? Text("None")
                         : unit == CAlertTable::days && amount > 1 ? Text("%1% Days Earlier", amount)
                                                                   : Text(texts[unit], amount));
    m_reminder.SetChoices(titles);
    m_reminder.SetSelectedIndex(CAlertTable::kUsual);
}

void CEMailCalendarItemView::__NoteTimes() {
    const auto start = Read(m_firstDay, m_start), end = Read(m_lastDay, m_end);
    if (!start || !end)
        return;
    // The UTC time is reckoned anew only for a new start. If the zone has changed and the reading
    // hasn't, reckoning it again would put the meeting at another instant, and __FollowJourney
    // would have nothing to go by.
    if (*start != m_known.start)
        m_startsAt = LocalDays::TimeAt(*start / kMinutesOfDay, *start % kMinutesOfDay * 60);
    m_known = {*start, *end};
}

// A meeting that is moved stays as long as it was. An end that was set while the start could not be read is
// left alone, and so is one that doesn't fit.
void CEMailCalendarItemView::__FollowStart() {
    if (LocalDays::Parse(m_firstDay.GetText()))
        __ShowRule();
    const auto start = Read(m_firstDay, m_start), end = Read(m_lastDay, m_end);
    if (!start || !end)
        return;
    // The end differs from the known one if it was set while the start couldn't be read, as
    // __NoteTimes recorded nothing then.
    const bool isNewEnd = *end != m_known.end;
    if (isNewEnd && FindControl("st_date")->HasFocus())
        return; // "2030-07-1" may go on
    // The known length is added to the new start. A meeting from 23:00 to 00:30 is 90 minutes
    // long; moved to 23:30 it gives 1410 + 90 = 1500, the next day at 01:00. A negative length is
    // not carried along.
    if (const int length = m_known.end - m_known.start; !isNewEnd && length >= 0) {
        m_lastDay.SetDay((*start + length) / kMinutesOfDay);
        m_end.Select((*start + length) % kMinutesOfDay);
    }
    __NoteTimes();
}

// As a draft that is opened there. What is being typed stays.
void CEMailCalendarItemView::__FollowJourney() {
    // The instant stays and its reading changes: these are its day and minute by the clock of the
    // new zone.
    const int day = LocalDays::Of(m_startsAt), minute = TimeHelper::FetchTime(m_startsAt) / 60;
    const auto start = Read(m_firstDay, m_start), end = Read(m_lastDay, m_end);
    // Controls that can't be read, or that differ from what was noted, are being edited. Whole
    // days have no hour to move, and a series isn't moved to another day, as in the file format's
    // own FollowJourney.
    if (m_fullDay.IsChecked() || start != m_known.start || end != m_known.end ||
        (m_rule && day != m_known.start / kMinutesOfDay))
        return;
    m_firstDay.SetDay(day);
    m_start.Select(minute);
    // The start now differs from the known one, so this moves the end by the known length and
    // notes both.
    __FollowStart();
}

void CEMailCalendarItemView::Commit() {
    __FollowStart();
}

// Takes the first field that can't be read, dates before times. If all four can be read, the focus
// stays, even when the end lies before the start.
void CEMailCalendarItemView::GoToFault() {
    const std::pair<const char*, bool> fields[] = {
        {"st_date", LocalDays::Parse(m_firstDay.GetText()).has_value()},
        {"end_date", LocalDays::Parse(m_lastDay.GetText()).has_value()},
        {"st_time", !m_start.GetText().empty()},
        {"end_time", !m_end.GetText().empty()}};
    const auto fault = std::ranges::find(fields, false, &std::pair<const char*, bool>::second);
    if (fault != std::end(fields))
        FindControl(fault->first)->SetFocus();
}

void CEMailCalendarItemView::__OnFullDayCheckChanged(bool checked) {
    m_start.SetEnabled(!checked);
    m_end.SetEnabled(!checked);
    // The hours are kept only on the first call. A second one with the box still checked would
    // find 00:00 in the controls and lose them.
    if (checked && !m_clock)
        m_clock = {m_start.GetMinute(), m_end.GetMinute()};
    // Without kept hours, unchecking leaves those that the controls show.
    const auto [start, end] =
        checked ? std::pair(0, 0) : m_clock.value_or(std::pair(m_start.GetMinute(), m_end.GetMinute()));
    if (!checked)
        m_clock.reset();
    m_start.Select(start);
    m_end.Select(end);
    __NoteTimes();
    __ShowRule();
}

// Its first day and its times are those of the controls, which may have changed since the dialog.
rule_record_t CEMailCalendarItemView::__GetRule() const {
    // Without a rule yet, the record still gives the dialog the meeting's last day as a proposed
    // end.
    rule_record_t record = m_rule.value_or(rule_record_t{{"end_date", m_lastDay.GetText()}});
    const auto firstDay = LocalDays::Parse(m_firstDay.GetText()),
               lastDay = LocalDays::Parse(m_lastDay.GetText());
    // MoveStart has to come before st_date is written below, while the record still has its former
    // first day.
    if (firstDay)
        CCalendarRuleForm::MoveStart(record, *firstDay);
    record["bFullDay"] = m_fullDay.IsChecked();
    record["st_date"] = m_firstDay.GetText();
    record["st_time"] = m_start.GetText();
    record["end_time"] = m_end.GetText();
    // True only if both dates can be read and the last one is later.
    record["lastsOverNight"] = firstDay && lastDay && *firstDay < *lastDay;
    return record;
}

void CEMailCalendarItemView::__ShowRule() {
    // The rule's sentence takes the place of the time controls, which keep their values while
    // hidden.
    m_times.SetVisible(!m_rule);
    m_clearRule.SetVisible(m_rule.has_value());
    m_ruleText.SetVisible(m_rule.has_value());
    m_ruleText.SetText(m_rule ? CCalendarRuleForm::GetReadableStr(__GetRule()) : L"");
}

void CEMailCalendarItemView::__ShowRuleForm() {
    // The record for the dialog is read from the controls, so a start just typed must first have
    // moved the end.
    Commit();
    const CCalendarRuleForm::callback_t answer = std::bind_front(&CEMailCalendarItemView::OnRuleReturn, this);
    CCalendarRuleForm::ShowCalendarRuleForm(m_form, _Guard(answer), __GetRule());
}

void CEMailCalendarItemView::OnRuleReturn(bool accepted, const rule_record_t& record) {
    if (!accepted)
        return;
    // Measured before the controls change. Only a meeting shorter than a day gets its last day
    // from the new hours: 22:00 to 01:00 ends on the next day, 09:00 to 10:00 on the same.
    const auto start = Read(m_firstDay, m_start), end = Read(m_lastDay, m_end);
    const bool isShort = start && end && *end - *start < kMinutesOfDay;
    m_rule = record;
    const json11::Json rule(record);
    m_firstDay.SetText(rule["st_date"].string_value()); // the last one follows
    m_start.Select(rule["st_time"].string_value());
    m_end.Select(rule["end_time"].string_value());
    // What was proposed late in the evening ends on the next day, and may not do so at its new hours.
    if (const auto firstDay = LocalDays::Parse(m_firstDay.GetText()); isShort && firstDay)
        m_lastDay.SetDay(*firstDay + (m_end.GetMinute() < m_start.GetMinute()));
    __NoteTimes();
    __ShowRule();
}

void CEMailCalendarItemView::__OnBtnClearRule() {
    // Dates and hours stay in the controls, so a single meeting on the first day remains.
    m_rule.reset();
    __ShowRule();
}

CEMailCalendarItemView::part_ptr CEMailCalendarItemView::GetData() const {
    // The texts are taken as they stand, readable or not; CheckAndSetCalendar refuses what can't
    // be parsed.
    const calendar_context_t meeting{.startdate = m_firstDay.GetText(),
                                     .starttime = m_start.GetText(),
                                     .enddate = m_lastDay.GetText(),
                                     .endtime = m_end.GetText(),
                                     .address = Utf8(m_place.GetText()),
                                     .alertIndex = m_reminder.GetSelectedIndex(),
                                     .fullDay = m_fullDay.IsChecked(),
                                     .bHasRule = m_rule.has_value(),
                                     .rule = m_rule ? __GetRule() : rule_record_t()};
    return MeetingMail::NewPart(m_uid, m_kind, IEMailCalendarFormat::Save(meeting));
}

void CEMailCalendarItemView::SetData(const part_ptr& part) {
    // ID and kind are taken even if the record can't be loaded, so GetData still answers for the
    // same meeting.
    m_uid = part->GetCID();
    m_kind = part->GetFileType();
    calendar_context_t meeting;
    if (!IEMailCalendarFormat::Load(meeting, part->GetFullPath()))
        return;
    m_firstDay.SetText(meeting.startdate);
    m_lastDay.SetText(meeting.enddate);
    m_reminder.SetSelectedIndex(meeting.alertIndex);
    m_place.SetText(Wide(meeting.address));
    m_fullDay.SetChecked(meeting.fullDay);
    // Locks or frees the time controls. It also sets hours of its own, so the record's hours are
    // selected only afterwards.
    __OnFullDayCheckChanged(meeting.fullDay);
    // A whole-day record has no hours worth returning to, so unchecking the box offers 09:00 to
    // 09:30.
    if (meeting.fullDay)
        m_clock = {kMorning, kMorning + 30};
    m_start.Select(meeting.starttime);
    m_end.Select(meeting.endtime);
    // The loaded times become the known state before the rule is set and shown.
    __NoteTimes();
    m_rule = meeting.bHasRule ? std::optional(meeting.rule) : std::nullopt;
    __ShowRule();
}

} // namespace Varnu::PluginNS
