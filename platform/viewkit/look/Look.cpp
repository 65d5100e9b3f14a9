#include "platform/viewkit/look/Look.h"

#include "platform/viewkit/app/Application.h"
#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/control/Control.h"
#include "platform/viewkit/layout/LayoutFile.h"

#include <QApplication>
#include <QDir>
#include <QFile>
#include <QPainter>
#include <QPalette>
#include <QRegularExpression>
#include <QStyleFactory>
#include <QSvgRenderer>

namespace Viewkit::Look {
namespace {

struct Book {
    std::map<std::string, QColor> light, dark;
    std::map<std::string, QFont> fonts;
    QString styles; // with colour names in them
};

Theme s_theme;
bool s_dark = false;
std::map<std::string, QImage>& Pictures() {
    static auto& pictures = *new std::map<std::string, QImage>;
    return pictures;
}

Book ReadBook() {
    Book book;
    const auto root = ReadLayoutFile("look.xml");
    if (!root)
        return book;
    for (const LayoutNode& node : root->children) {
        const std::string name = node.Attribute("name").toStdString();
        if (node.tag == "color") {
            const QString dark = node.Attribute("dark");
            book.light[name] = QColor(node.Attribute("value"));
            book.dark[name] = dark.isEmpty() ? book.light[name] : QColor(dark);
        } else if (node.tag == "font") {
            QFont font = QApplication::font();
            if (const QString family = node.Attribute("family"); !family.isEmpty())
                font.setFamily(family);
            font.setPixelSize(node.Attribute("size").toInt());
            font.setBold(node.Attribute("bold") == "yes");
            book.fonts[name] = font;
        } else if (node.tag == "style") {
            static const QRegularExpression self("\\bself\\b");
            const QString own = QString::fromStdString("[look=\"" + name + "\"]");
            book.styles += QString(node.content).replace(self, own);
        } else {
            Log("look.xml", qPrintable("unknown element " + node.tag));
        }
    }
    return book;
}

const Book& TheBook() {
    static const Book& book = *new Book(ReadBook());
    return book;
}

// What "@name" stands for in a style sheet.
QString SheetValue(const std::string& name) {
    if (const auto color = Color(name))
        return color->name(QColor::HexArgb);
    if (const auto font = Font(name))
        return QString("%1 %2px \"%3\"")
            .arg(font->bold() ? "bold" : "normal")
            .arg(font->pixelSize())
            .arg(font->family());
    Log("look.xml", ("unknown colour or font " + name).c_str());
    return "magenta";
}

QString WithValues(const QString& text) {
    static const QRegularExpression name("@(\\w+)");
    QString result;
    qsizetype done = 0;
    for (auto match = name.globalMatch(text); match.hasNext();) {
        const auto found = match.next();
        result += QStringView(text).mid(done, found.capturedStart() - done);
        result += SheetValue(found.captured(1).toStdString());
        done = found.capturedEnd();
    }
    result += QStringView(text).mid(done);
    return result;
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
    if (const auto faint = Color("disabled"))
        for (const Role role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
            palette.setColor(QPalette::Disabled, role, *faint);
    return palette;
}

void Apply() {
    Pictures().clear();
    if (const auto font = Font("normal"))
        QApplication::setFont(*font);
    QApplication::setPalette(Palette());
    qApp->setStyleSheet(WithValues(TheBook().styles));
    for (QWidget* const widget : QApplication::allWidgets())
        if (Control* const control = Control::Of(widget); control && control->Widget() == widget)
            control->OnLookChanged();
}

void Begin() {
    s_dark = QApplication::palette().color(QPalette::Window).lightness() < 128;
    QApplication::setStyle(QStyleFactory::create("Fusion"));
    QDir::addSearchPath("image", ResourceFile("image")); // for "url(image:name.svg)" in styles
    Apply();
    QApplication::setWindowIcon(QPixmap::fromImage(Picture("app_icon")));
}

const RunsIn begin(Phase::WithQt, &Begin);

QImage Draw(QSvgRenderer& drawing) {
    const double scale = qApp->devicePixelRatio();
    QImage image(drawing.defaultSize() * scale, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    drawing.render(&painter);
    painter.end();
    image.setDevicePixelRatio(scale);
    return image;
}

// A drawing is drawn as sharp as the screen shows it, in the colour for icons where it says "currentColor".
QImage Load(const std::string& name) {
    const QString path = ResourceFile("image/" + QString::fromStdString(name));
    if (QFile file(path + ".svg"); file.open(QIODevice::ReadOnly)) {
        QByteArray text = file.readAll();
        text.replace("currentColor", Color("icon").value_or(Qt::black).name().toUtf8());
        QSvgRenderer drawing(text);
        return drawing.isValid() ? Draw(drawing) : QImage();
    }
    return QImage(path + ".png");
}

} // namespace

void SetTheme(Theme theme) {
    s_theme = std::move(theme);
    if (Application::Get().HasQt())
        Apply();
}

void SetDark(bool dark) {
    if (std::exchange(s_dark, dark) != dark)
        Apply();
}

bool IsDark() {
    return s_dark;
}

std::optional<QColor> Color(const std::string& name) {
    const auto& own = s_dark ? TheBook().dark : TheBook().light;
    for (const auto* colors : {&std::as_const(s_theme.colors), &own})
        if (const auto found = colors->find(name); found != colors->end())
            return found->second;
    return std::nullopt;
}

std::optional<QFont> Font(const std::string& name) {
    const auto found = TheBook().fonts.find(name);
    return found == TheBook().fonts.end() ? std::nullopt : std::optional(found->second);
}

QImage Picture(const std::string& name) {
    if (const auto own = s_theme.images.find(name); own != s_theme.images.end())
        return own->second;
    const auto [known, isNew] = Pictures().try_emplace(name);
    if (isNew)
        known->second = Load(name);
    return known->second;
}

} // namespace Viewkit::Look
