#pragma once

#include <QFrame>

#include <map>
#include <optional>
#include <vector>

namespace Viewkit {

class Control;

enum class Direction { Column, Row, Stack, Flow };

// How a panel places its controls: beside each other, one over the other, or like words on lines.
struct Arrangement {
    Direction direction = Direction::Column;
    int gap = 0; // between neighbours
    QMargins padding;
};

// A widget that places others within itself.
class Arranger {
public:
    virtual void Arrange() = 0;

protected:
    ~Arranger() = default;
};

// The widget of a panel. It asks its controls for their sizes and places them itself.
class PanelWidget : public QFrame, public Arranger {
public:
    Arrangement arrangement;
    std::vector<Control*> controls;
    QColor background; // instead of the style's

    void Arrange() override;

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override;
    virtual int SmallestHeight(int width) const; // below it something would be cut off

protected:
    void ArrangeIn(const QRect& whole);
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    // What the panel has measured in this pass over the panels around it and within it.
    struct Measured {
        unsigned pass = 0;
        std::optional<QSize> hint, smallest;
        std::map<std::pair<int, bool>, int> heights; // by width, and whether it is the smallest
    };
    Measured& Known() const;
    int Height(int width, bool smallest) const;

    mutable Measured m_measured;
};

// Arranges everything from the window down to the widget.
void ArrangeAround(QWidget* widget);

} // namespace Viewkit
