/*
 * Shows a month as six weeks of seven days below a header, with a view over each week. SetMonth
 * finds m_firstDay, the Sunday in the first cell, and DayAt counts the other cells from it. Build
 * makes the views from their layout files when the grid is shown or when SetCallback or
 * GetCellView needs them; after that a new month changes just the texts, through ShowDays. Clicks
 * and arrow keys meet in Pick, which reports row and column.
 */
#include "platform/viewkit/list/MonthGrid.h"

#include "platform/viewkit/layout/Arrange.h"
#include "platform/viewkit/layout/ElementRegistry.h"
#include "platform/viewkit/layout/LayoutFile.h"

#include <QLabel>

#include <algorithm>
#include <cstring>

namespace Viewkit {
namespace {

constexpr int kWeeks = 6, kDays = 7;

const Element<MonthGrid> s_element("month");

class WeekDay : public Control {
public:
    WeekDay() : Control(new QLabel) {
        Label()->setAlignment(Qt::AlignCenter);
        Label()->setTextFormat(Qt::PlainText);
        SetStyle("month_header");
    }

protected:
    void ShowText(const QString& text) override { Label()->setText(text); }

private:
    QLabel* Label() const { return static_cast<QLabel*>(Widget()); }
};

} // namespace

class MonthGrid::Area : public QWidget, public Arranger {
public:
    explicit Area(MonthGrid* grid) : m_grid(grid) {}
    void Detach() { m_grid = nullptr; }
    void Arrange() override {
        if (m_grid)
            m_grid->Arrange();
    }

protected:
    void resizeEvent(QResizeEvent*) override { Arrange(); }
    void showEvent(QShowEvent*) override {
        if (m_grid)
            m_grid->Build();
    }

private:
    MonthGrid* m_grid; // null while it is being destroyed
};

MonthGrid::MonthGrid() : Control(new Area(this)) {
    // Sunday comes first, in step with m_firstDay; a different order would put the names over the
    // wrong days.
    static const char* const names[kDays] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
    for (const char* const name : names) {
        const View& header = m_headers.emplace_back(new WeekDay);
        header->SetText(TextOfId(name).toStdWString().c_str());
        header->SetContainer(this, Widget());
    }
    const QDate today = QDate::currentDate();
    // There are no cells and no event object yet, so this does no more than set the dates.
    SetMonth(today.year(), today.month());
}

MonthGrid::~MonthGrid() {
    // A resize or show event that still reaches the area must not call into the dying grid.
    if (Widget())
        static_cast<Area*>(Widget())->Detach();
    // The program may hold some of these views longer than the grid lives, so they are told that
    // they have no container any more.
    for (const auto* views : {&m_headers, &m_cells, &m_weeks})
        for (const View& view : *views)
            view->SetContainer(nullptr, nullptr);
}

void MonthGrid::Build() {
    if (!Widget() || (m_cellLayout.isEmpty() && m_weekLayout.isEmpty()))
        return;
    // Taking the names out makes a second call return at once, also one that comes while the views
    // are being made.
    const QString cell = std::exchange(m_cellLayout, {}), week = std::exchange(m_weekLayout, {});
    const auto fill = [this](std::vector<View>& views, const QString& layout, int count) {
        // An empty name, or a layout that gives no view, adds nothing to its vector.
        for (int i = 0; i < count && !layout.isEmpty(); ++i)
            if (const View view = BuildView(layout.toUtf8().constData()))
                views.emplace_back(view)->SetContainer(this, Widget());
    };
    fill(m_cells, cell, kWeeks * kDays);
    fill(m_weeks, week, kWeeks);
    ShowDays();
    Arrange();
}

bool MonthGrid::SetAttribute(const QString& name, const QString& value) {
    if (name == "arrows") {
        Widget()->setFocusPolicy(value == "yes" ? Qt::TabFocus : Qt::NoFocus);
        return true;
    }
    if (name != "cell" && name != "row")
        return Control::SetAttribute(name, value);
    (name == "cell" ? m_cellLayout : m_weekLayout) = value;
    // The views are made later, but a file that cannot be read is reported right away.
    return ReadLayoutFile(value) != nullptr;
}

void* MonthGrid::GetAction(const char* name) {
    if (std::strcmp(name, "ICalendarViewAction") == 0)
        return static_cast<ZQ::UI::ICalendarViewAction*>(this);
    return Control::GetAction(name);
}

void MonthGrid::Arrange() {
    const int width = Widget()->width();
    const int top = m_headerShown ? m_headers.front()->Widget()->sizeHint().height() : 0;
    const int height = Widget()->height() - top;
    const auto place = [&](const View& view, int row, int column, int columns) {
        // Edges are computed from the full width, so neighbours share them and the rounding leaves
        // no gap. A width of 100 gives the edges 0, 14, 28, 42, 57, 71, 85 and 100, so column 3 is
        // 15 wide and column 0 is 14.
        const int left = width * column / kDays, right = width * (column + columns) / kDays;
        const int upper = top + height * row / kWeeks, lower = top + height * (row + 1) / kWeeks;
        view->Widget()->setGeometry(left, upper, right - left, lower - upper);
    };
    for (int i = 0; i < kDays; ++i)
        m_headers[i]->Widget()->setGeometry(width * i / kDays, 0, width * (i + 1) / kDays - width * i / kDays,
                                            top);
    for (int i = 0; i < std::ssize(m_cells); ++i)
        place(m_cells[i], i / kDays, i % kDays, 1);
    for (int i = 0; i < std::ssize(m_weeks); ++i)
        place(m_weeks[i], i, 0, kDays);
}

void MonthGrid::ShowDays() {
    const auto callback = m_callback;
    for (int i = 0; i < std::ssize(m_cells); ++i) {
        const std::wstring text = std::to_wstring(DayAt(i).day());
        // A cell layout may do without a "text" view. The callback comes after it and so has the
        // last word on what the cell shows.
        if (auto* const label = m_cells[i]->FindChild("text"))
            label->SetText(text.c_str());
        if (callback)
            Call([&] { callback->SetCellText(m_cells[i].Get(), text.c_str()); });
    }
}

void MonthGrid::SetMonth(int year, int month) {
    const QDate first(year, month, 1);
    // Month 13 is ignored, and the month already shown causes no second event, even if a handler
    // sets it again.
    if (!first.isValid() || first == m_month)
        return;
    m_month = first;
    // Qt counts Monday as 1 and Sunday as 7, which the remainder turns into 0. A month that begins
    // on a Wednesday goes back 3 days; one that begins on a Sunday starts in the first cell.
    m_firstDay = first.addDays(-(first.dayOfWeek() % kDays));
    ShowDays();
    // Comes last, so a handler that asks for the month or a day gets the new ones.
    if (const auto event = m_event)
        Call([&] { event->OnMonthChanged(); });
}

void MonthGrid::GetMonth(int* year, int* month) {
    *year = m_month.year();
    *month = m_month.month();
}

void MonthGrid::SetCallback(ZQ::UI::IBuildUIViewCallback* builder) {
    // Done before the new callback is stored, because Build calls ShowDays and the callback would
    // get texts for cells that it has not bound yet.
    Build();
    m_callback = builder;
    const auto callback = m_callback; // it may replace itself
    if (!callback)
        return;
    for (int i = 0; i < std::ssize(m_cells); ++i)
        Call([&] { callback->BindView(m_cells[i].Get(), i / kDays, i % kDays); });
    ShowDays();
    for (const View& header : m_headers)
        Call([&] { callback->SetHeaderCellText(header.Get(), header->GetText()); });
    for (int i = 0; i < std::ssize(m_weeks); ++i)
        Call([&] { callback->BindRowView(m_weeks[i].Get(), i); });
}

ZQ::UI::IUIObject* MonthGrid::GetCellView(int row, int column) {
    Build();
    const bool there = !m_cells.empty() && row >= 0 && row < kWeeks && column >= 0 && column < kDays;
    return there ? m_cells[row * kDays + column].Get() : nullptr;
}

ZQ::UI::IUIObject* MonthGrid::GetHeaderColumnView(int column) {
    return column >= 0 && column < kDays ? m_headers[column].Get() : nullptr;
}

void MonthGrid::GetDay(int row, int column, int* day) {
    // The result is in seconds since the start of 1970, at 86400 a day: 2 January 1970 gives
    // 86400.
    const qint64 number = QDate(1970, 1, 1).daysTo(DayAt(row * kDays + column));
    *day = static_cast<int>(number * 86400);
}

void MonthGrid::ShowHeader(bool show) {
    m_headerShown = show;
    for (const View& header : m_headers)
        header->SetShownByContainer(show);
    // A hidden header has the height 0 there, so the weeks move up and share its room.
    if (Widget())
        Arrange();
}

int MonthGrid::CellAt(const QPoint& onScreen) const {
    // Each cell tests the point in its own coordinates, so a view lying over it makes no
    // difference.
    const auto cell = std::ranges::find_if(m_cells, [&](const View& view) {
        return view->Widget() && view->Widget()->rect().contains(view->Widget()->mapFromGlobal(onScreen));
    });
    return cell == m_cells.end() ? -1 : static_cast<int>(cell - m_cells.begin());
}

QDate MonthGrid::Picked() const {
    // The last picked day comes first, then today, each only if it is among the 42 days in sight.
    // Otherwise the keys begin at the first of the month.
    for (const QDate& day : {m_picked, QDate::currentDate()})
        if (day.isValid() && day >= m_firstDay && day < DayAt(kWeeks * kDays))
            return day;
    return m_month;
}

// The arrows go from day to day, and on into the months beside.
bool MonthGrid::OnKeyDown(int key, bool ctrl) {
    using namespace ZQ::Types;
    const int days = key == KeyLeft    ? -1
                     : key == KeyRight ? 1
                     : key == KeyUp    ? -kDays
                     : key == KeyDown  ? kDays
                                       : 0;
    if (days == 0 || ctrl || m_cells.empty())
        return Control::OnKeyDown(key, ctrl);
    const QDate day = Picked().addDays(days);
    // Must come before the cell is computed, as it may move m_firstDay. From 31 January 2024,
    // Right leads to 1 February, a Thursday; the grid then begins on 28 January and the cell is 4.
    SetMonth(day.year(), day.month());
    const int cell = static_cast<int>(m_firstDay.daysTo(day));
    Pick(cell);
    // A pointer of its own keeps the cell alive while its click handler runs.
    const View view = m_cells[cell];
    view->Fire(ZQ::UI::GuiEvent::Click);
    return true;
}

void MonthGrid::Pick(int cell) {
    m_picked = DayAt(cell);
    // Cell 17 is reported as row 2, column 3. The day is stored before, so a handler that moves on
    // by key starts from it.
    if (const auto event = m_event)
        Call([&] { event->OnDaySelected(cell / kDays, cell % kDays); });
}

void MonthGrid::BeforeMouse(const MouseAction& action) {
    const int cell = CellAt(action.position);
    QWidget* const hit = Widget()->childAt(Widget()->mapFromGlobal(action.position));
    // False when the topmost widget at this point belongs to a view over the week, although CellAt
    // names a cell there.
    m_inCell =
        cell >= 0 && hit && (hit == m_cells[cell]->Widget() || m_cells[cell]->Widget()->isAncestorOf(hit));
    if (m_inCell && action.kind == MouseAction::Click)
        Pick(cell);
}

// What nothing over a week wants belongs to the day below.
void MonthGrid::OnMouse(MouseAction& action) {
    const int cell = CellAt(action.position);
    // A click in the cell itself was already picked in BeforeMouse, so m_inCell keeps it from
    // being picked twice. An action that the view over the week has taken does not reach the day.
    if (cell >= 0 && !m_inCell && !action.taken) {
        if (action.kind == MouseAction::Click)
            Pick(cell);
        const View day = m_cells[cell];
        day->OnMouse(action);
    }
    Control::OnMouse(action);
}

} // namespace Viewkit
