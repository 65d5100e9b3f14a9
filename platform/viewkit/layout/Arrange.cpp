/*
 * Measures and places the controls of a panel as a column, a row, a stack or a flow. The panel
 * copies its visible controls into items with their stated sizes, and the same helpers either add
 * up the space these want or hand each widget its rectangle. Widths are settled before heights
 * throughout, because the height of a text or an inner panel can depend on its width. Panels
 * within panels are asked recursively; the shared number s_pass tells each panel whether the
 * answers it has kept still hold.
 */
#include "platform/viewkit/layout/Arrange.h"

#include "platform/viewkit/control/Control.h"

#include <QEvent>
#include <QPainter>
#include <QPushButton>

#include <algorithm>
#include <numeric>

namespace Viewkit {
namespace {

// One control on its way to a place, with its sizes along the panel's direction and across it.
struct Item {
    Control* control;
    // A width or height of 0 means that none is stated; a weight above 0 asks for a share of the
    // room left over.
    ZQ::UI::layout_record_t record;
    int size = 0, smallest = 0; // along, without margins
};

// A row seen along its width, or a column seen along its height.
struct Axis {
    bool row;

    int Along(QSize size) const { return row ? size.width() : size.height(); }
    int Across(QSize size) const { return row ? size.height() : size.width(); }
    int Stated(const Item& item) const { return row ? item.record.width : item.record.height; }
    int StatedAcross(const Item& item) const { return row ? item.record.height : item.record.width; }
    int Before(const Item& item) const { return row ? item.record.left : item.record.top; }
    int After(const Item& item) const { return row ? item.record.right : item.record.bottom; }
    int Margins(const Item& item) const { return Before(item) + After(item); }
    // The margins across are those along the other axis: for a row, top plus bottom.
    int MarginsAcross(const Item& item) const { return Axis{!row}.Margins(item); }
    // Turns along and across back into x and y. In a column, Rect(10, 5, 30, 100) gives x 5, y 10,
    // width 100 and height 30.
    QRect Rect(int along, int across, int size, int sizeAcross) const {
        return row ? QRect(along, across, size, sizeAcross) : QRect(across, along, sizeAcross, size);
    }
};

// Controls left out here cost neither margins nor a gap. The sizes along stay 0 until SizeAlong or
// its helpers set them.
std::vector<Item> Shown(const std::vector<Control*>& controls) {
    std::vector<Item> items;
    for (Control* const control : controls)
        if (control->TakesSpace() && control->Widget())
            items.push_back({control, control->GetLayout()});
    return items;
}

// The height that it wants at this width, or the smallest that cuts nothing off.
enum class Need { All, Smallest };

// A stated height wins over whatever the widget says. Otherwise the two needs differ only for
// panels and for widgets whose height doesn't depend on their width.
int HeightFor(const Item& item, int width, Need need = Need::All) {
    const QWidget* const widget = item.control->Widget();
    if (item.record.height > 0)
        return item.record.height;
    if (const auto* const panel = dynamic_cast<const PanelWidget*>(widget); panel && need == Need::Smallest)
        return panel->SmallestHeight(width);
    // Such a widget gives the same height for both needs, so a column never squeezes it below what
    // it wants at its width.
    if (widget->hasHeightForWidth())
        return widget->heightForWidth(width);
    return (need == Need::All ? widget->sizeHint() : widget->minimumSizeHint()).height();
}

int WidthOf(const Item& item) {
    return item.record.width > 0 ? item.record.width : item.control->Widget()->sizeHint().width();
}

// Only a control that shrinks and has no stated width may go below WidthOf. A widget without a
// size hint answers -1, which counts as 0 here.
int SmallestWidthOf(const Item& item) {
    const bool shrinks = item.record.width <= 0 && item.control->Shrinks();
    return std::max(shrinks ? item.control->Widget()->minimumSizeHint().width() : WidthOf(item), 0);
}

// A control that can grow fills the panel's other direction; others keep their size and stand in the middle
// of a row or at the start of a column.
int SizeAcross(const Axis& axis, const Item& item, int room) {
    const QWidget* const widget = item.control->Widget();
    // A stated size wins over filling, but is cut to the room.
    if (const int stated = axis.StatedAcross(item))
        return std::min(stated, room);
    const QSizePolicy policy = widget->sizePolicy();
    const auto across = axis.row ? policy.verticalPolicy() : policy.horizontalPolicy();
    if (item.control->PlaceAcross() == Place::Usual && across & QSizePolicy::GrowFlag)
        return room;
    // In a row the height depends on item.size, so SizeAlong has to run first. In a column the
    // size along isn't needed, which lets SizeAlong itself call this for the width.
    return std::min(room, axis.row ? HeightFor(item, item.size) : WidthOf(item));
}

// Gives the controls with a weight their shares of the room, but none less than it needs.
void ShareOut(std::vector<Item*> weighted, int room) {
    // Each round fixes one control whose share would be too small and shares the rest anew, since
    // that leaves less for the others. With room 100, equal weights and smallest sizes 70 and 10,
    // the first share of 50 is too small: the first control gets 70, the second 30. The weights
    // must be above 0, or the division below fails; SizeAlong passes only such controls.
    while (!weighted.empty()) {
        const int weights =
            std::accumulate(weighted.begin(), weighted.end(), 0,
                            [](int sum, const Item* item) { return sum + item->record.weight; });
        const auto tight = std::ranges::find_if(weighted, [&](const Item* item) {
            return room * item->record.weight / weights < item->smallest;
        });
        if (tight == weighted.end()) {
            // Dividing what is left by the weights left loses no pixel to rounding: 100 among
            // three equal weights gives 33, 33 and 34. Rounding down only leaves more for later
            // ones, so none falls below the smallest size just checked.
            int left = room, weightsLeft = weights;
            for (Item* const item : weighted) {
                item->size = left * item->record.weight / weightsLeft;
                left -= item->size;
                weightsLeft -= item->record.weight;
            }
            return;
        }
        (*tight)->size = (*tight)->smallest;
        room -= (*tight)->smallest;
        weighted.erase(tight);
    }
}

// Buttons leave out their texts all at once; gives the width that is won.
int ReduceButtons(std::vector<Item>& items) {
    // The exchange sets the size to the smallest and yields the old one, so a button going from 90
    // to 30 wins 60. Buttons with a weight are passed over, because ShareOut has yet to size them.
    int won = 0;
    for (Item& item : items)
        if (item.record.weight == 0 && qobject_cast<QPushButton*>(item.control->Widget()))
            won += std::exchange(item.size, item.smallest) - item.smallest;
    return won;
}

// Takes what is missing from the controls that can be smaller, in proportion.
void Squeeze(std::vector<Item>& items, int missing) {
    int give = 0;
    for (const Item& item : items)
        give += item.size - item.smallest;
    // More than the slack of all can't be taken; what is still missing then lets the controls
    // reach beyond the area.
    missing = std::min(missing, give);
    for (Item& item : items) {
        const int slack = item.size - item.smallest;
        if (slack <= 0)
            continue;
        // Both totals go down with each step, so the parts add up exactly. With 10 missing and
        // slacks of 30 and 10, the first gives 10 * 30 / 40 = 7 and the second 3 * 10 / 10 = 3.
        const int part = missing * slack / give;
        item.size -= part;
        missing -= part;
        give -= slack;
    }
}

// Sets the size of each item along the axis. Those without a weight get what they want first,
// those with a weight share the rest, and if that is too little for their smallest sizes, the
// others give some back.
void SizeAlong(const Axis& axis, std::vector<Item>& items, QSize area, int gap) {
    // Gaps lie only between neighbours, so three controls have two; the maximum keeps an empty
    // list from adding room.
    int room = axis.Along(area) - gap * std::max<int>(static_cast<int>(items.size()) - 1, 0);
    int needed = 0; // by those with a weight
    std::vector<Item*> weighted;
    for (Item& item : items) {
        const int stated = axis.Stated(item);
        // In a column the width decides the height and has to be known first. A row measures only
        // widths here and doesn't use it.
        const int width = axis.row ? 0 : SizeAcross(axis, item, area.width() - axis.MarginsAcross(item));
        const int smallest = axis.row ? SmallestWidthOf(item) : HeightFor(item, width, Need::Smallest);
        // A stated size is also the smallest, so Squeeze leaves such a control alone; with a
        // weight it is the least that ShareOut may give.
        item.smallest = stated ? stated : std::max(smallest, 0);
        room -= axis.Margins(item);
        if (item.record.weight > 0) {
            weighted.push_back(&item);
            needed += item.smallest;
            continue;
        }
        item.size = axis.row ? WidthOf(item) : HeightFor(item, width);
        // A widget may name a smallest size above the one it wants; without the minimum here its
        // slack would be negative and spoil the sums in Squeeze.
        item.smallest = std::min(item.smallest, item.size);
        room -= item.size;
    }
    // Button texts go before anything else shrinks. Without weighted controls, needed is 0 and
    // this asks whether the others overflow the row.
    if (axis.row && room < needed)
        room += ReduceButtons(items);
    // The maximum ensures that all smallest sizes fit, as if the missing room were there; Squeeze
    // then takes it from the others. In a row 100 wide, a label of 80 that can shrink to 40 leaves
    // 20 for a weighted control that needs 50: that one gets 50 and the label gives up 30.
    ShareOut(weighted, std::max(room, needed));
    if (room < needed)
        Squeeze(items, needed - room);
}

// Gives the part of the free space that goes before a control. It can be negative when a stated
// size in a stack exceeds the room; a centered control then stands out on both sides.
int FreeBefore(Place place, bool usuallyCentered, int free) {
    if (place == Place::End)
        return free;
    return place == Place::Center || (place == Place::Usual && usuallyCentered) ? free / 2 : 0;
}

void PlaceLine(const Axis& axis, std::vector<Item>& items, const QRect& area, int gap) {
    // Has to come before the loop, which reads item.size both for the place along and, in a row,
    // for the height.
    SizeAlong(axis, items, area.size(), gap);
    const QPoint origin = area.topLeft();
    int along = axis.row ? origin.x() : origin.y();
    const int start = axis.row ? origin.y() : origin.x();
    for (const Item& item : items) {
        const int room = axis.Across(area.size()) - axis.MarginsAcross(item);
        const int size = SizeAcross(axis, item, room);
        const int across = start + Axis{!axis.row}.Before(item) +
                           FreeBefore(item.control->PlaceAcross(), axis.row, room - size);
        along += axis.Before(item);
        // If this changes the size of an inner panel, the resize reaches its event(), which
        // arranges the controls there in turn.
        item.control->Widget()->setGeometry(axis.Rect(along, across, item.size, size));
        along += item.size + axis.After(item) + gap;
    }
}

// Every control gets the same area less its own margins, whatever the others do, so they may cover
// each other.
void PlaceStack(std::vector<Item>& items, const QRect& area) {
    for (const Item& item : items) {
        const auto& record = item.record;
        const QRect room = area.adjusted(record.left, record.top, -record.right, -record.bottom);
        const Place across = item.control->PlaceAcross(), down = item.control->PlaceDown();
        // A stated width is taken as it is, even beyond the room. Without one, the usual place
        // fills the room, and any other place takes the wanted width, at most the room.
        const int width = record.width             ? record.width
                          : across == Place::Usual ? room.width()
                                                   : std::min(WidthOf(item), room.width());
        // Comes after the width, since HeightFor needs it.
        const int height = record.height          ? record.height
                           : down == Place::Usual ? room.height()
                                                  : std::min(HeightFor(item, width), room.height());
        item.control->Widget()->setGeometry(room.x() + FreeBefore(across, true, room.width() - width),
                                            room.y() + FreeBefore(down, true, room.height() - height), width,
                                            height);
    }
}

// Places the controls on lines, or only measures them; gives the height. A control with a weight comes after
// the others and takes the rest of the last line.
int PlaceFlow(std::vector<Item>& items, const QRect& area, int gap, bool place) {
    // The sort is stable, so that the controls keep their order within both groups.
    std::ranges::stable_partition(items, [](const Item& item) { return item.record.weight == 0; });
    int x = 0, y = 0;
    // The controls of a line wait here with their y at 0, because the tallest, known only at the
    // end of the line, decides where the others stand.
    std::vector<std::pair<Item*, QRect>> line;
    // Centers each control in the height of its line: one 20 high without margins stands 5 down in
    // a line of 30. An empty line adds no height, so a flow without controls stays at 0.
    const auto finish = [&] {
        int height = 0;
        for (const auto& [item, rect] : line)
            height = std::max(height, rect.height() + item->record.top + item->record.bottom);
        for (const auto& [item, rect] : line)
            if (place)
                item->control->Widget()->setGeometry(rect.translated(
                    area.x(), area.y() + y + item->record.top +
                                  (height - item->record.top - item->record.bottom - rect.height()) / 2));
        if (!line.empty())
            y += height + gap;
        line.clear();
        x = 0;
    };
    for (Item& item : items) {
        const int margins = item.record.left + item.record.right;
        int width = std::min(WidthOf(item), std::max(area.width() - margins, 0));
        // A control at the start of a line stays there, however wide, so no empty line comes
        // before it. With a width of 100 and a gap of 5, a control of 60 sets x to 65, and one of
        // 40 would end at 105 and goes to the next line.
        if (x > 0 && x + width + margins > area.width())
            finish();
        if (item.record.weight > 0)
            width = std::max(area.width() - x - margins, width);
        line.emplace_back(&item, QRect(x + item.record.left, 0, width, HeightFor(item, width)));
        x += width + margins + gap;
    }
    finish();
    // Takes off the gap that finish added after the last line; without controls this would be
    // negative.
    return std::max(y - gap, 0);
}

// The items come by value, because SizeAlong writes their sizes and PlaceFlow changes their order.
int HeightOf(const Arrangement& arrangement, std::vector<Item> items, int width, Need need) {
    const int gaps = arrangement.gap * std::max<int>(static_cast<int>(items.size()) - 1, 0);
    int height = 0;
    switch (arrangement.direction) {
    case Direction::Column:
        for (const Item& item : items)
            height +=
                HeightFor(item, SizeAcross(Axis{false}, item, width - item.record.left - item.record.right),
                          need) +
                item.record.top + item.record.bottom;
        return height + gaps;
    case Direction::Row:
        // The heights depend on how the row shares out its width, so it is sized as for placing.
        // The area's height of 0 doesn't matter, since a row reads only the width here.
        SizeAlong(Axis{true}, items, QSize(width, 0), arrangement.gap);
        for (const Item& item : items)
            height =
                std::max(height, HeightFor(item, item.size, need) + item.record.top + item.record.bottom);
        return height;
    case Direction::Stack:
        for (const Item& item : items)
            height = std::max(height, HeightFor(item, width, need) + item.record.top + item.record.bottom);
        return height;
    case Direction::Flow:
        return PlaceFlow(items, QRect(0, 0, width, 0), arrangement.gap, false);
    }
    return height;
}

// The width that all controls want, or with `smallest` the one that they can live with.
int WidthFor(const Arrangement& arrangement, const std::vector<Item>& items, bool smallest) {
    int sum = 0, widest = 0;
    for (const Item& item : items) {
        const int wanted = smallest ? SmallestWidthOf(item) : WidthOf(item);
        const int width = std::max(wanted, 0) + item.record.left + item.record.right;
        sum += width + (sum ? arrangement.gap : 0);
        widest = std::max(widest, width);
    }
    // A flow wants all its controls on one line but can live with the widest alone, as it breaks
    // lines. Widths of 60 and 40 with a gap of 5 give 105 beside each other and 60 otherwise.
    const bool beside =
        arrangement.direction == Direction::Row || (arrangement.direction == Direction::Flow && !smallest);
    return beside ? sum : widest;
}

// What lies around the controls: the style's border and padding, and the panel's own padding.
QMargins Around(const PanelWidget& panel) {
    return panel.contentsMargins() + panel.arrangement.padding;
}

// Panels ask the panels within them for their sizes, and these ask again. During the outermost question each
// answer is kept, or the number of questions would double with every level.
unsigned s_pass = 0;

class Pass {
public:
    // Only the outermost pass starts a new number; passes opened within it keep the number and so
    // the answers.
    Pass() { s_pass += s_depth++ == 0; }
    ~Pass() { --s_depth; }
    // A copy would lower the depth at its end without having raised it.
    Pass(const Pass&) = delete;
    Pass& operator=(const Pass&) = delete;

private:
    static inline int s_depth = 0;
};

} // namespace

// Drops the answers of an earlier pass on first use. Callers hold a Pass, or they could get
// answers from before a change.
PanelWidget::Measured& PanelWidget::Known() const {
    if (m_measured.pass != s_pass)
        m_measured = {s_pass, {}, {}, {}};
    return m_measured;
}

void PanelWidget::Arrange() {
    ArrangeIn(rect());
}

// Takes the outer rectangle, so that a derived panel can arrange within something other than
// rect(). The pass also covers inner panels that are resized meanwhile.
void PanelWidget::ArrangeIn(const QRect& whole) {
    const Pass pass;
    std::vector<Item> items = Shown(controls);
    const QRect area = whole.marginsRemoved(Around(*this));
    switch (arrangement.direction) {
    case Direction::Column:
        PlaceLine(Axis{false}, items, area, arrangement.gap);
        break;
    case Direction::Row:
        PlaceLine(Axis{true}, items, area, arrangement.gap);
        break;
    case Direction::Stack:
        PlaceStack(items, area);
        break;
    case Direction::Flow:
        PlaceFlow(items, area, arrangement.gap, true);
        break;
    }
}

QSize PanelWidget::sizeHint() const {
    const Pass pass;
    if (!Known().hint) {
        const std::vector<Item> items = Shown(controls);
        const int width = WidthFor(arrangement, items, false);
        Known().hint = QSize(width, HeightOf(arrangement, items, width, Need::All)).grownBy(Around(*this));
    }
    return *Known().hint;
}

QSize PanelWidget::minimumSizeHint() const {
    const Pass pass;
    if (!Known().smallest) {
        const int width = WidthFor(arrangement, Shown(controls), true);
        // The height is left at the border and padding alone, because the real smallest height
        // depends on the width; SmallestHeight answers that.
        Known().smallest = QSize(width, 0).grownBy(Around(*this));
    }
    return *Known().smallest;
}

int PanelWidget::heightForWidth(int width) const {
    return Height(width, false);
}

int PanelWidget::SmallestHeight(int width) const {
    return Height(width, true);
}

int PanelWidget::Height(int width, bool smallest) const {
    const Pass pass;
    // The same width can have two heights, the wanted and the smallest, so both make up the key.
    const std::pair question(width, smallest);
    const auto known = Known().heights.find(question);
    if (known != Known().heights.end())
        return known->second;
    // The controls are asked for the width inside, and the top and bottom come back on. With 10
    // around, a width of 200 asks them at 180, and 50 high becomes 70.
    const QMargins around = Around(*this);
    const int height = HeightOf(arrangement, Shown(controls), width - around.left() - around.right(),
                                smallest ? Need::Smallest : Need::All) +
                       around.top() + around.bottom();
    return Known().heights[question] = height;
}

bool PanelWidget::event(QEvent* event) {
    // The frame handles the event first, so that the placing below works with its new state.
    const bool handled = QFrame::event(event);
    switch (event->type()) {
    case QEvent::LayoutRequest:
        // The wanted size may have changed too, so the surroundings are told before this panel
        // arranges its own controls.
        updateGeometry();
        [[fallthrough]];
    case QEvent::Resize:
    case QEvent::Show:
    case QEvent::ContentsRectChange:
    case QEvent::StyleChange:
        Arrange();
        break;
    default:
        break;
    }
    return handled;
}

void PanelWidget::paintEvent(QPaintEvent* event) {
    // A color that was never set is invalid and leaves the style's background. The fill comes
    // before the frame's own painting, which would otherwise be covered.
    if (background.isValid())
        QPainter(this).fillRect(contentsRect(), background); // within the border
    QFrame::paintEvent(event);
}

void ArrangeAround(QWidget* widget) {
    ++s_pass; // what was measured before may have changed
    // Goes up to the window first and arranges on the way back, so that each widget has its final
    // rectangle before it places what it holds. Widgets that are no Arranger are passed through.
    if (!widget->isWindow() && widget->parentWidget())
        ArrangeAround(widget->parentWidget());
    if (auto* const arranger = dynamic_cast<Arranger*>(widget))
        arranger->Arrange();
}

} // namespace Viewkit
