/*
 * Builds a Menu from a layout file. LoadMenu reads the file, Read turns the tree of elements into
 * items, and SetAttribute fills in each item. The first fault stops the whole load: its
 * description travels up in `fault`, is logged once, and no menu is made.
 */
#include "platform/viewkit/Application.h"
#include "platform/viewkit/Services.h"
#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/layout/LayoutFile.h"
#include "platform/viewkit/menu/Menu.h"

namespace Viewkit {
namespace {

CMiniComPointerT<ZQ::UI::INativeDrawable> IconOf(const QString& name) {
    CMiniComPointerT<ZQ::UI::INativeDrawable> icon;
    ZQ::UI::GetApplication()->GetServiceContainer()->GetResourceService()->LoadDrawable(
        name.toUtf8().constData(), icon.Receive());
    return icon;
}

// False, with the reason in `fault`, for what the menu language does not have.
bool SetAttribute(MenuItem& item, const QString& name, const QString& value, QString& fault) {
    bool valid = true;
    // A number that does not parse is a fault as well: id="12a" fails just like an unknown
    // attribute.
    if (name == "id")
        item.id = value.toInt(&valid);
    else if (name == "text")
        item.title = TextOfId(value).toStdWString();
    else if (name == "icon")
        item.icon = IconOf(value);
    else if (name == "key")
        item.key = value;
    else
        valid = false;
    // Both texts go into one arg() call, so a "%1" within the value is not taken for a place to
    // fill.
    if (!valid)
        fault = QString("attribute %1=\"%2\"").arg(name, value);
    return valid;
}

bool Read(const LayoutNode& node, MenuItem& parent, QString& fault) {
    for (const LayoutNode& child : node.children) {
        auto& item = *parent.items.emplace_back(std::make_unique<MenuItem>());
        // Without an "id" the item must not keep the default 0, or Menu::UpdateStates() would ask
        // the program about it.
        item.id = MenuItem::kNoId;
        item.line = child.tag == "line";
        if (!item.line && child.tag != "item") {
            fault = QString("element \"%1\"").arg(child.tag);
            return false;
        }
        for (const auto& [name, value] : child.attributes)
            if (!SetAttribute(item, name, value, fault))
                return false;
        if (!Read(child, item, fault))
            return false;
    }
    return true;
}

ZQ::UI::IQueryObject* LoadMenu(const char* file) {
    const auto root = ReadLayoutFile(file);
    if (!root)
        return nullptr;
    QString fault = root->tag == "menu" ? QString() : QString("element \"%1\"").arg(root->tag);
    MenuItem items;
    // Items read before the fault are thrown away with `items`, so a menu is either complete or
    // absent.
    if (!fault.isEmpty() || !Read(*root, items, fault)) {
        Log(file, qPrintable("unknown " + fault));
        return nullptr;
    }
    return new Menu(std::move(items));
}

const ProvidesMenus s_menus(&LoadMenu);

} // namespace
} // namespace Viewkit
