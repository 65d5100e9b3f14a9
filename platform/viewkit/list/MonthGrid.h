#pragma once

#include "platform/viewkit/Lists.h"
#include "platform/viewkit/control/Control.h"

#include <QDate>

namespace Viewkit {

// The layout element "month": six weeks of days from one layout file, and over each week a view from another.
// They are made when they are first seen or asked for, and kept.
class MonthGrid : public Control, public ZQ::UI::ICalendarViewAction {
public:
    MonthGrid();
    ~MonthGrid() override;

    bool SetAttribute(const QString& name, const QString& value) override;
    void* GetAction(const char* name) override;

    void SetMonth(int year, int month) override;
    void SetCallback(ZQ::UI::IBuildUIViewCallback* callback) override;
    ZQ::UI::IUIObject* GetCellView(int row, int column) override;
    ZQ::UI::IUIObject* GetHeaderColumnView(int column) override;
    void GetDay(int row, int column, int* day) override;
    void SetCalendarEvent(ZQ::UI::ICalendarActionEvent* event) override { m_event = event; }
    void ShowHeader(bool show) override;
    void GetMonth(int* year, int* month) override;

protected:
    void BeforeMouse(const MouseAction& action) override;
    void OnMouse(MouseAction& action) override;
    bool OnKeyDown(int key, bool ctrl) override;

private:
    class Area;
    using View = CMiniComPointerT<Control>;

    void Build();
    void Arrange();
    void ShowDays();
    QDate DayAt(int cell) const { return m_firstDay.addDays(cell); }
    int CellAt(const QPoint& onScreen) const; // -1 outside
    void Pick(int cell);
    QDate Picked() const; // or a day in sight to begin at

    std::vector<View> m_headers, m_cells, m_weeks; // seven; row by row; empty without a layout
    QString m_cellLayout, m_weekLayout;            // until they are built
    QDate m_month, m_firstDay, m_picked;
    bool m_headerShown = true;
    bool m_inCell = false; // the mouse action goes to a day itself, not to what lies over it
    CMiniComPointerT<ZQ::UI::IBuildUIViewCallback> m_callback;
    CMiniComPointerT<ZQ::UI::ICalendarActionEvent> m_event;
};

} // namespace Viewkit
