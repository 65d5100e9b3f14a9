/*
 * Describes tables, rows and texts to Qt's accessibility. Make is installed as a factory and picks
 * the interface by what the control behind a widget says of itself. AccessibleList and
 * AccessibleRow store neither rows nor controls but look them up at each call, so their answers
 * follow the table as it changes. Parent and child are both found through InterfaceOf, which leads
 * back to Qt and so to Make.
 */
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/table/CellArea.h"
#include "platform/viewkit/table/CellList.h"

#include <QAbstractButton>
#include <QAccessibleWidget>

// To a screen reader a table is a list of the rows in sight, and a row is what its texts say.
namespace Viewkit {
namespace {

QAccessibleInterface* InterfaceOf(QObject* widget) {
    return QAccessible::queryAccessibleInterface(widget);
}

// Buttons tell nothing of a row, and a mark without a text, such as a star, only while it is set.
bool Tells(const Control& control) {
    const auto* const button = qobject_cast<QAbstractButton*>(control.Widget());
    // A "Reply" button is left out, a checkable one with a text is always told, and a star without
    // a text is told only while checked.
    return !button || (button->isCheckable() && (button->isChecked() || !button->text().isEmpty()));
}

// A control's own name comes before those of its children, in their order. Children that are
// hidden or take no space are skipped with all that is in them.
void CollectWords(const Control& control, QStringList& words) {
    if (const QString name = control.SpokenName(); !name.isEmpty() && Tells(control))
        words << name;
    for (Control* const child : control.Children())
        if (child->GetVisible() == 1 && child->TakesSpace())
            CollectWords(*child, words);
}

class AccessibleList : public QAccessibleWidget {
public:
    explicit AccessibleList(QWidget* area) : QAccessibleWidget(area, QAccessible::List) {}

    int childCount() const override { return static_cast<int>(Rows().size()); }
    // An index out of range gives a null object, and so no interface.
    QAccessibleInterface* child(int index) const override { return InterfaceOf(Rows().value(index)); }
    int indexOfChild(const QAccessibleInterface* row) const override {
        return row ? static_cast<int>(Rows().indexOf(row->object())) : -1;
    }

private:
    QObjectList Rows() const {
        QObjectList rows;
        // Without a list behind the widget there are simply no rows: the count is 0 and no child
        // is found.
        if (const auto* const list = dynamic_cast<CellList*>(Control::Of(object())))
            for (const Control* const row : list->Rows())
                rows << row->Widget();
        return rows;
    }
};

class AccessibleRow : public QAccessibleWidget {
public:
    explicit AccessibleRow(QWidget* row) : QAccessibleWidget(row, QAccessible::ListItem) {}

    QAccessibleInterface* parent() const override { return List() ? InterfaceOf(List()->Widget()) : nullptr; }
    QString text(QAccessible::Text kind) const override {
        // Only the name is put together here, as in "Anna, Lunch" for a row with these two texts.
        // Other kinds of text are left to Qt.
        if (kind != QAccessible::Name || !Row())
            return QAccessibleWidget::text(kind);
        QStringList words;
        CollectWords(*Row(), words);
        return words.join(", ");
    }
    QAccessible::State state() const override {
        QAccessible::State state = QAccessibleWidget::state();
        state.selectable = state.focusable = true;
        state.selected = Row() && Row()->IsSelected();
        // The keyboard focus is the list's, not the row's own. A row counts as focused when it is
        // the current one of a list that has the focus.
        state.focused = List() && List()->HasFocus() && List()->CurrentRow() == Row();
        return state;
    }

private:
    Control* Row() const { return Control::Of(object()); }
    CellList* List() const { return Row() ? dynamic_cast<CellList*>(Row()->Container()) : nullptr; }
};

QAccessibleInterface* Make(const QString&, QObject* object) {
    Control* const control = Control::Of(object);
    // Control::Of may also lead from an inner widget to the control around it. Only the control's
    // own widget is described here, or one list could appear twice; null leaves the others to Qt.
    if (!control || control->Widget() != object)
        return nullptr;
    if (control->HoldsRows())
        return new AccessibleList(control->Widget());
    if (control->IsRow())
        return new AccessibleRow(control->Widget());
    return control->IsText() ? new QAccessibleWidget(control->Widget(), QAccessible::StaticText) : nullptr;
}

const RunsIn install(Phase::WithQt, [] { QAccessible::installFactory(&Make); });

} // namespace
} // namespace Viewkit
