/*
 * Lets a person choose one of several items by mouse or keyboard, and keeps the group's marks,
 * focus and Tab stop in step. A choice by either way ends in Pick, which goes through the group's
 * CheckItem; that one sets every item by Show and then tells the group's listener. Show itself
 * tells no listener, so it can be used to set states without a loop. The group stores no list of
 * its items but walks the tree of controls each time, so nothing has to be updated when items come
 * or go.
 */
#include "platform/viewkit/control/RadioItem.h"

#include "platform/viewkit/control/ShortenedMark.h"
#include "platform/viewkit/layout/ElementRegistry.h"

#include <algorithm>
#include <cstring>
#include <map>

namespace Viewkit {
namespace {

const Element<RadioItem> radio("radio");
const Element<Group> group("group");

// Goes depth first, so the items come in the order in which they were added; the arrow keys follow
// it. It does not look into an item, nor into a group inside this one, whose items are that
// group's own.
void Collect(const Control& around, std::vector<RadioItem*>& items) {
    for (Control* const child : around.Children()) {
        if (auto* const item = dynamic_cast<RadioItem*>(child))
            items.push_back(item);
        else if (!dynamic_cast<Group*>(child))
            Collect(*child, items);
    }
}

// The nearest container with its own Tab stop, or else the group; null if the item is in neither.
// ShareStop uses the pointer only as a key.
const Control* PartAround(const RadioItem& item) {
    const auto isPart = [](const Control* control) {
        const auto* const panel = dynamic_cast<const Panel*>(control);
        return dynamic_cast<const Group*>(control) || (panel && panel->HasOwnStop());
    };
    const Control* part = item.Container();
    while (part && !isPart(part))
        part = part->Container();
    return part;
}

RadioMark& MarkOf(const Control& mark) {
    return *static_cast<RadioMark*>(mark.Widget());
}

// It has the keyboard's focus for its item.
class FocusedMark : public Control {
public:
    FocusedMark() : Control(new RadioMark) {}

    bool OnKeyDown(int key, bool ctrl) override {
        // The cast holds because only RadioItem makes such a mark and adds it to itself. With Ctrl
        // the key is left to Control.
        auto* const item = static_cast<RadioItem*>(Container());
        return (item && !ctrl && item->TakeKey(key)) || Control::OnKeyDown(key, ctrl);
    }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override {
        // ShareStop passes over unchecked items that are not visible, so the choice has to be made
        // again once a mark appears.
        if (auto* const item = static_cast<RadioItem*>(Container()); item && event->type() == QEvent::Show)
            item->ShareStop();
        return Control::eventFilter(watched, event);
    }
};

} // namespace

RadioItem::RadioItem() : m_mark(new FocusedMark) {
    Area()->arrangement.direction = Direction::Row;
    Area()->arrangement.gap = 6;
    QRadioButton& mark = MarkOf(*m_mark);
    mark.setAutoExclusive(false); // the group decides
    // The mouse goes through the mark to the item, whose OnMouse picks it. The clicked signal
    // below is thus left for the keyboard, such as the space bar.
    mark.setAttribute(Qt::WA_TransparentForMouseEvents);
    QObject::connect(&mark, &QRadioButton::clicked, this, &RadioItem::PickByKey);
    m_mark->SetLayout({.weight = 1});
    AddChild(m_mark.Get());
}

void RadioItem::Show(bool checked) {
    MarkOf(*m_mark).setChecked(checked);
    // IsChecked reads this state, not the mark, which Qt may have switched by itself.
    SetSelected(checked);
    ShareStop();
}

void RadioItem::ShareStop() {
    if (const Group* const group = AroundIt())
        group->ShareStop();
}

void RadioItem::SetStop(bool isStop) {
    // Both let the item take the focus by a click or a call, but with ClickFocus the Tab key
    // passes it by.
    m_mark->Widget()->setFocusPolicy(isStop ? Qt::StrongFocus : Qt::ClickFocus);
}

bool RadioItem::TakeKey(int key) {
    using namespace ZQ::Types;
    // Return on an item that is already checked falls through to the end and is reported as not
    // taken.
    if (key == KeyReturn && !IsChecked()) {
        PickByKey();
        return true;
    }
    const bool back = key == KeyUp || key == KeyLeft;
    const Group* const group = AroundIt();
    if (!group || (!back && key != KeyDown && key != KeyRight))
        return false;
    // At the end of the row there is no neighbour, but the arrow still counts as taken, so nobody
    // else acts on it.
    if (RadioItem* const next = group->Beside(*this, back)) {
        // The focus moves first, so the listeners that the pick calls already find it on the new
        // item.
        next->SetFocus();
        next->PickByKey();
    }
    return true;
}

void RadioItem::PickByKey() {
    Pick();
    // No mouse action comes with a key, so the click has to be reported here.
    Fire(ZQ::UI::GuiEvent::Click);
}

bool RadioItem::SetAttribute(const QString& name, const QString& value) {
    if (name == "checked")
        Show(value == "yes");
    else
        return MarkOf(*m_mark).picture.SetAttribute(name, value) || Panel::SetAttribute(name, value);
    return true;
}

void* RadioItem::GetAction(const char* name) {
    return std::strcmp(name, "ICheckableAction") == 0 ? static_cast<ZQ::UI::ICheckableAction*>(this)
                                                      : Panel::GetAction(name);
}

void RadioItem::OnMouse(MouseAction& action) {
    // Picked before Control handles the click, so whatever that sets off finds the item checked.
    if (action.kind == MouseAction::Click && !action.taken)
        Pick();
    Control::OnMouse(action);
    // A right click is left open for others, unless it was taken before.
    action.taken |= action.kind != MouseAction::RightClick;
}

void RadioItem::Pick() {
    // Qt's button toggles at each click, since it is not exclusive. Show puts the mark back, and
    // no listener is called, as nothing has changed.
    if (IsChecked())
        return Show(true); // the keyboard has switched the mark off
    SetChecked(true);
    // The local copy stays valid if the listener replaces itself during the call.
    if (const auto listener = m_listener)
        Call([&] { listener->OnCheckedChanged(this, true); });
}

void RadioItem::OnLookChanged() {
    MarkOf(*m_mark).Changed();
}

void RadioItem::SetChecked(bool checked) {
    Group* const group = AroundIt();
    // Checking has to go through the group, which unchecks the others. Unchecking, or an item
    // without a group, concerns this item alone.
    if (checked && group)
        group->CheckItem(this);
    else
        Show(checked);
}

bool RadioItem::IsChecked() {
    return IsSelected();
}

void RadioItem::SetIcon(ZQ::UI::INativeDrawable* icon) {
    MarkOf(*m_mark).picture.picture = icon;
    OnLookChanged();
}

void RadioItem::ShowText(const QString& text) {
    MarkOf(*m_mark).ShowText(text);
}

Group* RadioItem::AroundIt() const {
    for (Control* around = Container(); around; around = around->Container())
        if (auto* const group = dynamic_cast<Group*>(around))
            return group;
    return nullptr;
}

void* Group::GetAction(const char* name) {
    return std::strcmp(name, "IRadioGroupAction") == 0 ? static_cast<ZQ::UI::IRadioGroupAction*>(this)
                                                       : Panel::GetAction(name);
}

void Group::CheckItem(const char* name) {
    CheckItem(FindChild(name));
}

void Group::CheckItem(ZQ::UI::IUIObject* wanted) {
    const auto items = Items();
    const auto found = std::ranges::find(items, wanted);
    // A null, a control that is no item of this group, or the checked item itself changes nothing
    // and calls no listener.
    if (found == items.end() || (*found)->IsChecked())
        return;
    const bool hasFocus = std::ranges::any_of(items, &RadioItem::HasFocus);
    // Each Show shares out the Tab stop again. While two items are still checked the result may be
    // wrong; it is settled by the last one.
    for (RadioItem* const item : items)
        item->Show(item == *found);
    if (hasFocus) // its ring must not stay on another one
        wanted->SetFocus();
    if (const auto listener = m_listener)
        Call([&] { listener->OnItemChecked(this, wanted); });
}

// Unlike CheckItem, this tells no listener.
void Group::ClearChecked() {
    for (RadioItem* const item : Items())
        item->Show(false);
}

ZQ::UI::IUIObject* Group::GetCheckedItem() {
    const auto items = Items();
    const auto found = std::ranges::find_if(items, &RadioItem::IsChecked);
    return found == items.end() ? nullptr : *found;
}

RadioItem* Group::Beside(const RadioItem& item, bool back) const {
    auto items = Items();
    // Hidden and disabled items are skipped, but the starting item stays in the list, or there
    // would be no place to count from. With A, a hidden B and C, going on from A gives C.
    std::erase_if(items, [&](RadioItem* other) {
        return other != &item && (!other->Widget()->isVisible() || !other->IsEnabled());
    });
    const auto place = std::ranges::find(items, &item);
    if (back)
        return place == items.begin() ? nullptr : *std::prev(place);
    return place == items.end() || std::next(place) == items.end() ? nullptr : *std::next(place);
}

// The checked one; without it the first in sight. So it is in each part that has a stop of its own.
void Group::ShareStop() const {
    const auto items = Items();
    std::map<const Control*, RadioItem*> stops;
    // The first visible item takes the free place and a checked one replaces it. With A, B and C
    // in sight and C checked, C is the stop; with none checked, A is.
    for (RadioItem* const item : items)
        if (RadioItem*& stop = stops[PartAround(*item)];
            item->IsChecked() || (!stop && item->Widget()->isVisible()))
            stop = item;
    // A part with nothing checked or visible has a null here, so none of its items is a stop.
    for (RadioItem* const item : items)
        item->SetStop(stops[PartAround(*item)] == item);
}

std::vector<RadioItem*> Group::Items() const {
    std::vector<RadioItem*> items;
    Collect(*this, items);
    return items;
}

} // namespace Viewkit
