/*
 * Builds controls and windows from layout trees. Element kinds register a maker under their tag;
 * Fill then describes a control by its attributes and makes its children from the top down.
 * Whatever doesn't fit throws through Refuse, and the entry points run the building inside Guarded
 * and give null if it fails. The tab order comes last, since it can name controls from anywhere in
 * the tree.
 */
#include "platform/viewkit/app/Application.h"
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/app/Text.h"
#include "platform/viewkit/control/Panel.h"
#include "platform/viewkit/layout/ElementRegistry.h"
#include "platform/viewkit/layout/LayoutFile.h"
#include "platform/viewkit/look/Book.h"
#include "platform/viewkit/window/Window.h"

#include <map>
#include <ranges>
#include <stdexcept>

namespace Viewkit {
namespace {

// Made on first use, because static Element objects in other files may register before the statics
// of this one exist.
std::map<QString, Control* (*)()>& Kinds() {
    static std::map<QString, Control* (*)()> kinds;
    return kinds;
}

using Holder = CMiniComPointerT<Control>;

[[noreturn]] void Refuse(const QString& what) {
    throw std::runtime_error(what.toStdString());
}

// A control takes those of its style's attributes that it knows.
void TakeFromStyle(Control& control, const QString& name) {
    const auto style = Look::TheBook().styles.find(name.toStdString());
    if (style == Look::TheBook().styles.end())
        return Log("no such style", qPrintable(name));
    // Unlike in Describe, the result of SetAttribute is ignored, since one style can serve several
    // kinds of controls. An unknown style is only logged and doesn't stop the building.
    for (const auto& [attribute, value] : style->second.attributes)
        if (attribute != "name")
            control.SetAttribute(attribute, value);
}

// The top element of the layout that it names, with its own further attributes.
LayoutNode Resolve(const LayoutNode& include) {
    const auto top = ReadLayoutFile(include.Attribute("layout"));
    if (!top)
        Refuse(QString("include: no layout \"%1\"").arg(include.Attribute("layout")));
    // A copy, because the tree read from the file is shared and must not change.
    LayoutNode node = *top;
    // These go behind the attributes of the included top element, so Describe sets them later.
    // LayoutNode::Attribute, however, finds the first of two with the same name, which is the
    // included one.
    for (const auto& attribute : include.attributes)
        if (attribute.first != "layout")
            node.attributes.push_back(attribute);
    return node;
}

// `textBefore` is the text element right before this one, if there is one; it names a field.
void Describe(Control& control, const LayoutNode& node, QString& textBefore) {
    // The style comes first, so that the element's own attributes are set after it.
    if (const QString style = node.Attribute("style"); !style.isEmpty())
        TakeFromStyle(control, style);
    if (node.tag == "edit" || node.tag == "richedit" || node.tag == "choice")
        control.SetSpokenName(Control::NameFrom::TextBefore, textBefore);
    for (const auto& [name, value] : node.attributes)
        if (!control.SetAttribute(name, value))
            Refuse(QString("%1: attribute %2=\"%3\"").arg(node.tag, name, value));
    // A childless element other than a panel renews the text: its own if it is a text, otherwise
    // none. Panels and elements with children leave it, so in a text followed by a panel with an
    // edit, the edit still gets its name from that text.
    if (node.children.empty() && node.tag != "panel")
        textBefore = control.IsText() ? control.SpokenName() : QString();
}

// Does nothing in a window that has no such control.
void FollowInTabOrder(const Control& control, const QString& name) {
    // Climbs to the outermost container, so that the name is found anywhere in the tree and not
    // only beside this control.
    Control* top = control.Container();
    while (top && top->Container())
        top = top->Container();
    if (auto* const before = top ? static_cast<Control*>(top->FindChild(name.toUtf8())) : nullptr)
        PutBehind(before->Widget(), control.Widget());
}

using Followers = std::vector<std::pair<Control*, QString>>; // and whom they follow, once all is there

// From the top down: Qt styles everything within a widget anew when that gets its parent.
void AddChildren(Control& control, const LayoutNode& node, QString& textBefore, Followers& followers) {
    for (const LayoutNode& written : node.children) {
        // Holds the resolved copy for the whole round, since child refers to it.
        const auto included = written.tag == "include" ? std::optional(Resolve(written)) : std::nullopt;
        const LayoutNode& child = included ? *included : written;
        const auto kind = Kinds().find(child.tag);
        if (kind == Kinds().end())
            Refuse(QString("unknown element %1").arg(child.tag));
        // The holder keeps the new control through the steps below and lets go of it when one of
        // them throws.
        const Holder made = kind->second();
        Describe(*made, child, textBefore);
        if (!control.AddElement(made.Get()))
            Refuse(QString("%1 can't stand in %2").arg(child.tag, node.tag));
        AddChildren(*made, child, textBefore, followers);
        // The control named here may come later in the file, so the pair is only noted.
        if (const QString before = child.Attribute("tab_after"); !before.isEmpty())
            followers.emplace_back(made.Get(), before);
    }
}

void Fill(Control& control, const LayoutNode& node) {
    QString textBefore;
    Describe(control, node, textBefore);
    Followers followers;
    AddChildren(control, node, textBefore, followers);
    // If A follows B and B follows C, going backwards puts B behind C and then A behind B, giving
    // C, B, A. Forwards, B would move away from A again.
    for (const auto& [follower, before] : followers | std::views::reverse) // one may follow a later one
        FollowInTabOrder(*follower, before);
}

// The outermost control of a window. Its own attributes belong to the window, the others to the panel.
class WindowRoot : public Panel {
public:
    WindowRoot() { SetStyle("window"); }

    // Keeps the window's attributes until BuildWindow reads them. A false from here, such as for a
    // malformed pair, makes Describe refuse the layout.
    bool SetAttribute(const QString& name, const QString& value) override {
        if (name == "id")
            id = value.toStdString();
        else if (name == "text")
            title = TextOfId(value);
        else if (name == "frame")
            frame = value != "none";
        else if (name == "shift")
            return ReadPair(value, shift.rx(), shift.ry());
        else if (name == "min")
            return ReadPair(value, smallest.rwidth(), smallest.rheight());
        else
            return Panel::SetAttribute(name, value);
        return true;
    }

    // The stated one, but never so low that something would be cut off.
    QSize StartSize() {
        const auto stated = GetLayout();
        // The width comes first, as the smallest height depends on it. A stated 300 by 200 whose
        // controls need a height of 240 at that width starts as 300 by 240.
        const int width = stated.width > 0 ? stated.width : Area()->sizeHint().width();
        return {width, stated.height > 0 ? std::max(stated.height, Area()->SmallestHeight(width))
                                         : Area()->heightForWidth(width)};
    }

    std::string id;
    QString title;
    bool frame = true;
    QPoint shift;
    QSize smallest{0, 0};

private:
    // Takes exactly two whole numbers: "10,20" gives 10 and 20, while "10" fails and changes
    // nothing. Each number has its own flag, or a good second one would hide a bad first.
    static bool ReadPair(const QString& value, int& first, int& second) {
        const QStringList parts = value.split(',');
        bool good = parts.size() == 2, good2 = good;
        if (good) {
            first = parts[0].toInt(&good);
            second = parts[1].toInt(&good2);
        }
        return good && good2;
    }
};

CMiniComPointerT<Window> BuildWindow(const LayoutNode& node) {
    if (node.tag != "window")
        Refuse("a window's layout begins with the element window");
    const CMiniComPointerT<WindowRoot> root = new WindowRoot;
    // Has to come before the window's settings: they read what the attributes have left in root,
    // and the start size measures the finished controls.
    Fill(*root, node);
    const CMiniComPointerT<Window> window = new Window(root.Get());
    window->SetLayoutAttributes(root->id, root->frame, root->shift);
    window->SetSizeLimits({root->smallest.width(), root->smallest.height()}, {});
    window->SetTitle(root->title.toStdWString().c_str());
    window->StartWith(root->StartSize());
    return window;
}

class XmlUIService : public ZQ::UI::INativeXmlUIService {
public:
    ZQ::UI::INativeWindow* CreateNativeWindow(const char* layout) override {
        CMiniComPointerT<Window> window;
        const auto node = Application::Get().HasQt() ? ReadLayoutFile(layout) : nullptr;
        if (node)
            Guarded(layout, [&] { window = BuildWindow(*node); });
        return window.Get();
    }

    ZQ::UI::INativeWindow* CreateChildWindow(ZQ::UI::INativeWindow* parent, const char* layout) override {
        ZQ::UI::INativeWindow* const window = CreateNativeWindow(layout);
        if (window)
            window->SetParent(parent);
        return window;
    }

    ZQ::UI::IUIObject* CreateView(const char* layout) override { return BuildView(layout); }

    ZQ::UI::IQueryObject* LoadMenu(const char* file) override {
        // Menus are loaded by a function set elsewhere; until there is one, the answer is null.
        return ProvidesMenus::s_load ? ProvidesMenus::s_load(file) : nullptr;
    }

    void ChangeStyle(ZQ::UI::IUIObject* control, const char* style) override {
        if (control)
            control->SetStyle(style);
    }

    bool GetLayoutSize(const char* layout, int* width, int* height) override {
        // Reads only the stated attributes and builds nothing. A size that isn't stated comes out
        // as 0; without a layout, width and height stay untouched.
        const auto node = ReadLayoutFile(layout);
        if (!node)
            return false;
        *width = node->Attribute("width").toInt();
        *height = node->Attribute("height").toInt();
        return true;
    }
};

const ProvidesService<ZQ::UI::INativeXmlUIService, XmlUIService> provider;

} // namespace

// A tag registered twice keeps the later maker.
void AddElementKind(const char* tag, Control* (*make)()) {
    Kinds()[tag] = make;
}

Control* BuildView(const char* layout) {
    const auto node = Application::Get().HasQt() ? ReadLayoutFile(layout) : nullptr;
    if (!node)
        return nullptr;
    Control* view = nullptr;
    Guarded(layout, [&] {
        const auto kind = Kinds().find(node->tag);
        if (kind == Kinds().end())
            Refuse(QString("unknown element %1").arg(node->tag));
        Holder made = kind->second();
        Fill(*made, *node);
        // Only a completely filled view leaves the holder; if Fill throws, the holder lets go of
        // the control and view stays null.
        view = made.Detach();
        view->ReleaseUnused();
    });
    return view;
}

} // namespace Viewkit
