#include "DllUIWrapper/form/CalendarForm.h"
#include "DllUIWrapper/form/FormScreenUtils.h"
#include "DllUIWrapper/helper/CommonUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "platform/viewkit/Testing.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>

using namespace Varnu;
using namespace Varnu::PluginNS;
using namespace ZQ::Testing;
using ZQ::UI::IUIObject;

namespace {

int LocalTime(int year, int month, int day, int hour = 0) {
    std::tm local{};
    local.tm_year = year - 1900;
    local.tm_mon = month - 1;
    local.tm_mday = day;
    local.tm_hour = hour;
    local.tm_isdst = -1;
    return static_cast<int>(std::mktime(&local));
}

void SetZone(const char* zone) {
    setenv("TZ", zone, 1);
    tzset();
}

// The cell that shows this number; of two, the later one.
IUIObject* CellShowing(const UI::CCalendarViewWrapper& grid, const std::wstring& number) {
    for (int cell = 41; cell >= 0; --cell) {
        IUIObject* view = grid.GetCellView(cell / 7, cell % 7);
        if (view->FindChild("text")->GetText() == number)
            return view;
    }
    return nullptr;
}

// An open date picker for the day.
class CPicker {
public:
    explicit CPicker(int day)
        : m_form(new CCalendarForm([this](int picked, int) { this->picked = picked; })) {
        m_form->SetCalendarDay(day);
        m_form->BuildUI();
        grid.Attach(m_form->FindControl("calendar"));
        m_form->ShowNoActive();
        Settle();
    }
    IUIObject* operator[](const char* name) const { return m_form->FindControl(name); }
    void Close() {
        m_form->Close();
        Settle();
    }

    int picked = -1;
    UI::CCalendarViewWrapper grid;

private:
    CCalendarForm* const m_form;
};

} // namespace

TEST(DatePicker, GivesTheDayThatWasClickedInEveryZone) {
    for (const char* zone : {"Europe/London", "America/New_York", "Asia/Shanghai", "Pacific/Auckland"})
        for (const int month : {1, 7}) {
            SetZone(zone);
            CPicker picker(LocalTime(2016, month, 10, 23));
            EXPECT_EQ(CellShowing(picker.grid, L"10")->GetState(), 4) << zone;
            Click(CellShowing(picker.grid, L"20"));
            Settle(); // the picker closes itself
            EXPECT_EQ(picker.picked, LocalTime(2016, month, 20)) << zone;
        }
    SetZone("UTC");
}

TEST(DatePicker, TurnsItsPages) {
    SetZone("Europe/London");
    CPicker picker(LocalTime(2016, 12, 20));
    EXPECT_STREQ(picker["month"]->GetText(), L"2016-12");
    Click(picker["next"]);
    EXPECT_STREQ(picker["month"]->GetText(), L"2017-01");
    EXPECT_NE(CellShowing(picker.grid, L"20")->GetState(), 4);
    Click(picker["previous"]);
    EXPECT_EQ(CellShowing(picker.grid, L"20")->GetState(), 4);
    picker.Close();
    EXPECT_EQ(picker.picked, -1);
    SetZone("UTC");
}

TEST(DatePicker, TheKeysPickADayAndClose) {
    SetZone("Europe/London");
    int picked = -1;
    const auto open = [&] {
        ICalendarFormAction::Popup(
            0, 0, [&](int day, int) { picked = day; }, LocalTime(2016, 10, 24));
        Settle();
    };
    open();
    for (const int key : {ZQ::Types::KeyDown, ZQ::Types::KeyRight, ZQ::Types::KeyRight, ZQ::Types::KeyLeft})
        PressKey(key);
    PressKey(ZQ::Types::KeyReturn);
    Settle();
    EXPECT_EQ(picked, LocalTime(2016, 11, 1)); // beyond the day of 25 hours
    open();
    PressKey(ZQ::Types::KeyEscape);
    Settle();
    EXPECT_FALSE(FindInWindows("calendar"));
    SetZone("UTC");
}

TEST(DatePicker, StaysOnTheScreen) {
    const auto screen = UI::CFormScreenUtils::GetWorkspaceRect();
    ICalendarFormAction::Popup(screen.x + screen.width - 40, screen.y + screen.height - 40, {}, -1);
    Settle();
    ZQ::UI::INativeWindow* const picker = FindInWindows("calendar")->GetWindow();
    EXPECT_TRUE(CommonUtils::IsInRect(picker->GetRect(), screen));
    picker->Close(1);
    Settle();
}
