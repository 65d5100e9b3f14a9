#pragma once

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
bool IsDark();

std::optional<QColor> Color(const std::string& name);
std::optional<QFont> Font(const std::string& name);
QImage Picture(const std::string& name); // null when there is none

} // namespace Viewkit::Look
