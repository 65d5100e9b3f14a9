/*
 * Holds the theme and the dark flag, answers lookups by name, and dresses the whole application to
 * match. Begin sets the flag and the style once Qt runs; later SetTheme and SetDark change the
 * state and call Apply, which builds palette and sheet anew and then tells the controls. Colours
 * and pictures are sought in the theme first, and colours then in the light or dark table that
 * IsDark picks. Loaded pictures are cached until the next Apply.
 */
#include "platform/viewkit/look/Look.h"

#include "platform/viewkit/app/Application.h"
#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/control/Control.h"
#include "platform/viewkit/look/Book.h"
#include "platform/viewkit/look/Drawing.h"
#include "platform/viewkit/look/SystemLook.h"

#include <QApplication>
#include <QDir>
#include <QPalette>
#include <QStyleFactory>

namespace Viewkit::Look {
namespace {

Theme s_theme;
bool s_dark = false;

// By name and icon colour.
auto& Pictures() {
    static auto& pictures = *new std::map<std::pair<std::string, QRgb>, QImage>;
    return pictures;
}

QColor IconColor() {
    return Color("icon").value_or(Qt::black);
}

// What "@name" stands for in a style sheet.
QString SheetValue(const std::string& name) {
    // A colour wins over a font of the same name. A font of weight 400 and 13 pixels becomes "400
    // 13px" and the families.
    if (const auto color = Color(name))
        return color->name(QColor::HexArgb);
    if (const auto font = Font(name))
        return QString("%1 %2px %3").arg(font->weight()).arg(font->pixelSize()).arg(QuotedFamilies());
    Log("look.xml", ("unknown colour or font " + name).c_str());
    return "magenta";
}

QPalette Palette() {
    using Role = QPalette::ColorRole;
    static const std::pair<Role, const char*> roles[] = {
        {QPalette::Window, "window"},
        {QPalette::WindowText, "text"},
        {QPalette::Base, "field"},
        {QPalette::AlternateBase, "panel"},
        {QPalette::Text, "text"},
        {QPalette::Button, "button"},
        {QPalette::ButtonText, "text"},
        {QPalette::Highlight, "accent"},
        {QPalette::HighlightedText, "accent_text"},
        {QPalette::Link, "link"},
        {QPalette::PlaceholderText, "hint"},
        {QPalette::ToolTipBase, "tip"},
        {QPalette::ToolTipText, "tip_text"},
    };
    QPalette palette;
    for (const auto& [role, name] : roles)
        if (const auto color = Color(name))
            palette.setColor(role, *color);
    // After the roles, for setColor() without a group writes the disabled group too and would undo
    // this.
    if (const auto faint = Color("disabled"))
        for (const Role role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
            palette.setColor(QPalette::Disabled, role, *faint);
    return palette;
}

// From one sheet to another, Qt styles each widget once for every widget around it; from none, just once.
// Nothing is measured without a sheet.
void DropSheet() {
    struct : QObject {
        bool eventFilter(QObject*, QEvent* event) override { return event->type() == QEvent::StyleChange; }
    } secrecy;
    // The filter swallows the StyleChange events that setStyleSheet() sends at once. It goes away
    // with the local object, so the sheet that Apply() sets next is heard.
    qApp->installEventFilter(&secrecy);
    qApp->setStyleSheet({});
}

void Apply() {
    // The key holds only the icon colour, while a drawing may use other colours by "@name", so
    // pictures of the former look cannot be kept.
    Pictures().clear();
    DropSheet();
    if (const auto font = Font("normal"))
        QApplication::setFont(*font);
    QApplication::setPalette(Palette());
    qApp->setStyleSheet(WithColoredFiles(WithValues(TheBook().sheet, &SheetValue), IconColor()));
    for (QWidget* const widget : QApplication::allWidgets())
        if (Control* const control = Control::Of(widget); control && control->Widget() == widget)
            control->OnLookChanged();
}

void Begin() {
    // The fallback reads the palette Qt came with, so this must run before Apply() puts in its
    // own.
    s_dark = DesktopIsDark().value_or(QApplication::palette().color(QPalette::Window).lightness() < 128);
    QApplication::setStyle(QStyleFactory::create("Fusion"));
    QDir::addSearchPath("image", ResourceFile("image")); // for "url(image:name.png)" in styles
    Apply();
    QApplication::setWindowIcon(QPixmap::fromImage(Picture("app_icon")));
}

const RunsIn begin(Phase::WithQt, &Begin);

// A drawing is drawn as sharp as the screen shows it.
QImage Load(const QString& name, const QColor& icon) {
    const QByteArray text = DrawingText(name, icon);
    return text.isEmpty() ? QImage(ResourceFile("image/" + name + ".png"))
                          : Draw(text, qApp->devicePixelRatio());
}

} // namespace

void SetTheme(Theme theme) {
    // Without Qt the theme is only stored, and shows when Begin() calls Apply().
    s_theme = std::move(theme);
    if (Application::Get().HasQt())
        Apply();
}

void SetDark(bool dark) {
    if (std::exchange(s_dark, dark) != dark)
        Apply();
}

// A theme with a ground of its own takes what it leaves open from the look that goes with that ground.
bool IsDark() {
    const auto ground = s_theme.colors.find("window");
    // A "window" of #202020 has lightness 32 and makes the look dark, whatever s_dark says.
    return ground == s_theme.colors.end() ? s_dark : ground->second.lightness() < 128;
}

std::optional<QColor> Color(const std::string& name) {
    const auto& own = IsDark() ? TheBook().dark : TheBook().light;
    for (const auto* colors : {&std::as_const(s_theme.colors), &own})
        if (const auto found = colors->find(name); found != colors->end())
            return found->second;
    return std::nullopt;
}

std::optional<QFont> Font(const std::string& name) {
    const auto found = TheBook().fonts.find(name);
    return found == TheBook().fonts.end() ? std::nullopt : std::optional(found->second.font);
}

int LineHeight(const QFont& font) {
    // Matched by pixel size alone; of two faces with the same size, the first by name gives the
    // line.
    for (const auto& [name, face] : TheBook().fonts)
        if (face.font.pixelSize() == font.pixelSize())
            return face.line;
    return QFontMetrics(font).height();
}

QImage Picture(const std::string& name, const QColor& icon) {
    // The theme's picture is given as it is, without the icon colour, and a null one ends the
    // search here.
    if (const auto own = s_theme.images.find(name); own != s_theme.images.end())
        return own->second;
    const QColor color = icon.isValid() ? icon : IconColor();
    const auto [known, isNew] = Pictures().try_emplace({name, color.rgba()});
    // A failed load is kept too, so a missing file is sought once for each colour until the next
    // Apply().
    if (isNew)
        known->second = Load(QString::fromStdString(name), color);
    return known->second;
}

} // namespace Viewkit::Look
