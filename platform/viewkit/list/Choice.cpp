/*
 * Puts a menu behind a Qt combo box. Box holds a single item whose text is what the user sees, and
 * asking it for its list runs Open on the menu instead. A pick comes back through
 * SetSelectedIndex, which records the index and sets the title as text. ShowText and ShownText
 * carry text to and from the box.
 */
#include "platform/viewkit/list/Choice.h"

#include "platform/viewkit/layout/ElementRegistry.h"

#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QStylePainter>

#include <algorithm>
#include <cstring>

namespace Viewkit {
namespace {

const Element<Choice> s_element("choice");

} // namespace

// Qt's combo box without a list of its own: the menu opens instead.
class Choice::Box : public QComboBox {
public:
    explicit Box(Choice* choice) : m_choice(choice) {
        // ShowText writes into item 0, so this empty item has to exist before the first text is
        // shown.
        addItem(QString());
        // Otherwise Return in an editable box would add the typed text as a second item.
        setInsertPolicy(NoInsert);
        setSizeAdjustPolicy(AdjustToContents);
        setFocusPolicy(Qt::TabFocus);
    }
    void Detach() { m_choice = nullptr; }
    void showPopup() override {
        if (m_choice)
            m_choice->Open();
    }

protected:
    // There is one item, among which the arrows find no other.
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() == Qt::Key_Up || event->key() == Qt::Key_Down)
            showPopup();
        else
            QComboBox::keyPressEvent(event);
    }

    // A text that has no room ends in dots.
    void paintEvent(QPaintEvent*) override {
        QStyleOptionComboBox option;
        initStyleOption(&option);
        const int room =
            style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this).width();
        // The shortened text goes into the option alone, so ShownText still returns the full one.
        option.currentText = fontMetrics().elidedText(option.currentText, Qt::ElideRight, room);
        QStylePainter painter(this);
        painter.setPen(palette().color(QPalette::Text));
        painter.drawComplexControl(QStyle::CC_ComboBox, option);
        painter.drawControl(QStyle::CE_ComboBoxLabel, option);
    }

private:
    Choice* m_choice; // null while it is being destroyed
};

Choice::Choice() : Control(new Box(this)) {}

Choice::~Choice() {
    // The box may outlive this object for a moment, and a late showPopup must then find null.
    if (Widget())
        Widget()->Detach();
}

Choice::Box* Choice::Widget() const {
    return static_cast<Box*>(Control::Widget());
}

bool Choice::SetAttribute(const QString& name, const QString& value) {
    if (name != "editable")
        return Control::SetAttribute(name, value);
    // A value other than "yes" makes the box read-only, but one that is neither "yes" nor "no" is
    // also reported as not accepted.
    Widget()->setEditable(value == "yes");
    Widget()->setFocusPolicy(value == "yes" ? Qt::StrongFocus : Qt::TabFocus);
    return value == "yes" || value == "no";
}

void* Choice::GetAction(const char* name) {
    if (std::strcmp(name, "IPopupButtonAction") == 0)
        return static_cast<ZQ::UI::IPopupButtonAction*>(this);
    return Control::GetAction(name);
}

// What is typed next takes the place of what is there, as after the Tab key.
void Choice::SetFocus() {
    Control::SetFocus();
    if (auto* const field = Widget()->lineEdit())
        field->selectAll();
}

void Choice::SetMenu(ZQ::UI::IQueryObject* menu) {
    m_menu = dynamic_cast<Menu*>(menu);
    m_selected = -1;
    // The text in sight chooses the item: with titles A, B, C and B shown, index 1 is selected.
    // Without a match it is item 0. A null or empty menu leaves the index at -1 and the text as it
    // was.
    const std::wstring shown = GetText();
    const int count = m_menu ? m_menu->GetItemCount() : 0;
    int index = 0;
    while (index < count && m_menu->GetTitle(index) != shown)
        ++index;
    SetSelectedIndex(index < count ? index : 0);
}

void Choice::SetSelectedIndex(int index) {
    // An index past the end changes nothing, while a negative one clears the text and is stored as
    // -1.
    if (!m_menu || index >= m_menu->GetItemCount())
        return;
    m_selected = std::max(index, -1);
    SetText(index < 0 ? L"" : m_menu->GetTitle(index));
}

void Choice::Open() {
    if (m_menu)
        m_menu->Open({.control = {Widget()->mapToGlobal(QPoint()), Widget()->size()},
                      .current = m_selected,
                      .picked = [self = CMiniComPointerT<Choice>(this)](int position) {
                          self->SetSelectedIndex(position);
                      }});
}

void Choice::ShowText(const QString& text) {
    Widget()->setItemText(0, text);
    // The user may have typed something else than the item says, so the field is set as well.
    if (Widget()->isEditable())
        Widget()->setEditText(text);
}

QString Choice::ShownText() const {
    return Widget()->currentText();
}

} // namespace Viewkit
