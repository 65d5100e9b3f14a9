#pragma once

#include <QAbstractScrollArea>

#include <string>

namespace Viewkit {

class CellList;

// The widget of a CellList.
class CellArea : public QAbstractScrollArea {
public:
    explicit CellArea(CellList* list);
    void Detach() { m_list = nullptr; }
    void UpdateSoon();
    void SetBarRange(int range);
    // Around this part of the rows; an empty rectangle takes it away.
    void ShowRing(const QRect& around);
    bool IsSteeredByKeys();
    void SetSteeredByKeys(bool byKeys);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

    bool fitsRows = false;
    QString emptyText; // with the picture, in place of rows
    std::string emptyPicture;

protected:
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void UpdateNow();
    void TellPointer();

    CellList* m_list; // null while it is being destroyed
    QWidget* const m_ring;
    bool m_byKeys = false;
    bool m_scrolled = false;
};

} // namespace Viewkit
