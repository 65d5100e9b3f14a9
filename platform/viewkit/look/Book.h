#pragma once

#include "platform/viewkit/layout/LayoutFile.h"

#include <QColor>
#include <QFont>
#include <QStringList>

#include <map>
#include <string>

namespace Viewkit::Look {

// What "ui/look.xml" says.
struct Book {
    struct Face {
        QFont font;
        int line = 0; // pixels from one line to the next
    };

    std::map<std::string, QColor> light, dark;
    QStringList families;
    std::map<std::string, Face> fonts;
    std::map<std::string, LayoutNode> styles;
    QString sheet; // all styles in Qt's words, with the names of colours and fonts still in them
};

const Book& TheBook(); // read at the first call

// The text with every "@name" replaced by what the function gives for the name.
QString WithValues(const QString& text, QString (*valueOf)(const std::string& name));
QString QuotedFamilies();

} // namespace Viewkit::Look
