/*
 * Lists what a window tells assistive programs, one line of role and name for each object, with a
 * parent before its children.
 */
#include "platform/viewkit/Testing.h"

#include "platform/viewkit/window/Window.h"

#include <QAccessible>

#include <map>

namespace ZQ::Testing {
namespace {

void Collect(const QAccessibleInterface& object, std::vector<std::wstring>& names) {
    // An object of another role gets no line, but its children are still visited.
    static const std::map<QAccessible::Role, std::wstring> roles = {
        {QAccessible::Button, L"button"},     {QAccessible::CheckBox, L"check"},
        {QAccessible::RadioButton, L"radio"}, {QAccessible::EditableText, L"field"},
        {QAccessible::ComboBox, L"choice"},   {QAccessible::List, L"list"},
        {QAccessible::ListItem, L"row"},      {QAccessible::StaticText, L"text"},
    };
    // This leaves out everything inside the object too.
    if (object.state().invisible)
        return;
    const QString name = object.text(QAccessible::Name);
    const auto role = roles.find(object.role());
    // Text without a name is dropped, while a nameless button still shows up as "button: ".
    if (role != roles.end() && !(name.isEmpty() && role->first == QAccessible::StaticText))
        names.push_back(role->second + L": " + name.toStdWString());
    // A combo box counts as one line; its inner parts are not visited.
    for (int i = 0; object.role() != QAccessible::ComboBox && i < object.childCount(); ++i)
        if (const QAccessibleInterface* const child = object.child(i))
            Collect(*child, names);
}

} // namespace

std::vector<std::wstring> AccessibleNames(UI::INativeWindow* window) {
    Settle();
    std::vector<std::wstring> names;
    if (const auto* const root =
            QAccessible::queryAccessibleInterface(static_cast<Viewkit::Window*>(window)->Widget()))
        Collect(*root, names);
    return names;
}

} // namespace ZQ::Testing
