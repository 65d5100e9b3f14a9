#include "Postwerk/calendar/ui/compose/TimeFields.h"

#include "DllUIWrapper/form/CalendarForm.h"
#include "DllUIWrapper/helper/Callback.h"
#include "Postwerk/calendar/model/LocalDays.h"
#include "Postwerk/calendar/model/MeetingTexts.h"

#include <boost/algorithm/string.hpp>
#include <boost/date_time/gregorian/gregorian.hpp>

#include <regex>

namespace Varnu::PluginNS {

using namespace MeetingTexts;

namespace {

constexpr int kHalfHour = 30, kDay = 24 * 60; // minutes

std::wstring ClockText(int minute) {
    wchar_t text[32];
    std::swprintf(text, std::size(text), L"%02d:%02d", minute / 60, minute % 60);
    return text;
}

// Of the day. People also type 930 and 6 pm, and Chinese keyboards a wide colon.
std::optional<int> MinuteOf(std::string typed) {
    static const std::regex halfOfDay(R"(^\s*(\d{1,2})([:.]?\d\d)?\s*([ap])\.?m\.?\s*$)", std::regex::icase);
    boost::replace_all(typed, "：", ":");
    if (std::smatch parts; std::regex_match(typed, parts, halfOfDay)) {
        const int hour = std::stoi(parts[1]);
        if (hour < 1 || hour > 12)
            return {};
        const bool isAfternoon = parts[3] == "p" || parts[3] == "P";
        typed =
            std::to_string(hour % 12 + (isAfternoon ? 12 : 0)) + (parts[2].matched ? parts[2].str() : ":00");
    }
    if (typed.size() > 2 && boost::all(typed, boost::is_digit()))
        typed.insert(typed.size() - 2, ":");
    int seconds = 0;
    const bool isTime = TimeHelper::ConvertTime(typed, seconds) && seconds >= 0 && seconds < kDay * 60;
    return isTime ? std::optional(seconds / 60) : std::nullopt;
}

// 2016-03-05 for 2016/3/5 and 5.3.2016; what is no date stays as it is. Which of 3/5/2016 is the month,
// nobody knows.
std::string DateText(const std::string& typed) try {
    static const std::regex dayFirst(R"(^(\d{1,2})\.(\d{1,2})\.(\d{4})$)");
    const std::string yearFirst = std::regex_replace(boost::trim_copy(typed), dayFirst, "$3-$2-$1");
    return boost::gregorian::to_iso_extended_string(boost::gregorian::from_string(yearFirst));
} catch (const std::exception&) {
    return typed;
}

} // namespace

void CTimeChoice::Attach(ZQ::UI::IUIObject* control, const boost::function<void()>& picked) {
    m_picked = picked;
    m_choice.Attach(control);
    m_choice.SetOnLoseFocusCallback([this, picked](auto*) { // it may have been typed
        if (const auto minute = MinuteOf(Utf8(m_choice.GetText())))
            Select(*minute);
        CallCopy(picked);
    });
    for (int minute = 0; minute < kDay; minute += kHalfHour)
        m_minutes.insert(minute);
    __Fill();
    Select(0);
}

void CTimeChoice::__Fill() {
    std::vector<std::wstring> titles;
    std::ranges::transform(m_minutes, back_inserter(titles), ClockText);
    m_choice.SetChoices(titles, [picked = m_picked](int) { CallCopy(picked); });
}

void CTimeChoice::Select(int minuteOfDay) {
    const auto [entry, isNew] = m_minutes.insert(minuteOfDay);
    if (isNew)
        __Fill();
    m_choice.SetSelectedIndex(int(std::distance(m_minutes.begin(), entry)));
}

void CTimeChoice::Select(const std::string& time) {
    if (int seconds = 0; TimeHelper::ConvertTime(time, seconds))
        Select(seconds / 60);
}

std::string CTimeChoice::GetText() const {
    const auto minute = MinuteOf(Utf8(m_choice.GetText()));
    return minute ? Utf8(ClockText(*minute)) : "";
}

int CTimeChoice::GetMinute() const {
    return MinuteOf(Utf8(m_choice.GetText())).value_or(0);
}

void CDayField::Attach(ZQ::UI::IUIObject* field, ZQ::UI::IUIObject* button,
                       const boost::function<void()>& changed) {
    m_field.SetOnTextChanged(changed);
    m_field.Attach(field);
    m_field.SetOnLoseFocusCallback([this, changed](auto*) { // it may have been typed
        if (const std::string date = GetText(); date != Utf8(m_field.GetText()))
            SetText(date);
        CallCopy(changed);
    });
    m_button.Attach(button, [this] {
        const boost::function<void(int, int)> picked = [this](int time, int code) {
            if (code == 0)
                SetDay(LocalDays::Of(time));
        };
        const auto day = LocalDays::Parse(GetText());
        ICalendarFormAction::Popup(&m_button, m_life.Guard(picked), day ? LocalDays::Start(*day) : -1);
    });
}

void CDayField::SetEnabled(bool enabled) {
    m_field.SetEnabled(enabled);
    m_button.SetEnabled(enabled);
}

void CDayField::SetDay(int day) {
    m_field.SetText(LocalDays::Text(day));
}

void CDayField::SetText(const std::string& text) {
    m_field.SetText(Wide(text));
}

std::string CDayField::GetText() const {
    return DateText(Utf8(m_field.GetText()));
}

proposed_time_t proposed_time_t::For(int day) {
    const int now = TimeHelper::FetchTime(TimeHelper::Now()) / 60;
    const int start = day == LocalDays::Today() ? now - now % kHalfHour + 2 * kHalfHour : 9 * 60;
    const int end = start + kHalfHour;
    return {day + start / kDay, start % kDay, day + end / kDay, end % kDay};
}

} // namespace Varnu::PluginNS
