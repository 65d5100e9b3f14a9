#pragma once

#include <QAbstractScrollArea>

namespace Viewkit {

class CellList;

// The widget of a CellList.
class CellArea : public QAbstractScrollArea {
public:
    explicit CellArea(CellList* list);
    void Detach() { m_list = nullptr; }
    void UpdateSoon();

protected:
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void UpdateNow();

    CellList* m_list; // null while it is being destroyed
};

} // namespace Viewkit
