#pragma once

#include "kernel/MiniCom.h"

#include <QColor>
#include <QFont>
#include <QImage>

#include <map>
#include <optional>
#include <string>

// Colours, fonts, styles and pictures by name: from the file "ui/look.xml" and the folder "ui/image", with
// the theme's own values before them. UI thread only.
namespace Viewkit::Look {

struct Theme {
    std::map<std::string, QColor> colors;
    std::map<std::string, QImage> images; // a null image: none
};

// Replaces the theme and shows it in every open window. An empty one gives the built-in look.
void SetTheme(Theme theme);
void SetDark(bool dark);
ZORVAN_API bool IsDark();

ZORVAN_API std::optional<QColor> Color(const std::string& name);
std::optional<QFont> Font(const std::string& name);
int LineHeight(const QFont& font);
// Null when there is none. An icon takes the colour, or else the look's for icons.
QImage Picture(const std::string& name, const QColor& icon = {});

// All colours, fonts and icons as CSS variables of the root element.
ZORVAN_API QString PageStyle();

} // namespace Viewkit::Look
