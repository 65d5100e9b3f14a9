#pragma once

#include "platform/viewkit/Images.h"

#include <QImage>
#include <QWidget>

namespace Viewkit {

// The picture as this widget shows it: an icon has the colour that the widget's style gives to icons.
QImage PixelsIn(const QWidget& widget, ZQ::UI::INativeDrawable* picture);

// The picture beside the text of a button, check box or radio item.
struct Icon {
    CMiniComPointerT<ZQ::UI::INativeDrawable> picture;
    int gap = 6; // to the text

    // "image" and "image_gap"; false for others and for what is wrong.
    bool SetAttribute(const QString& name, const QString& value);
    QSize Size() const; // 0 x 0 without a picture
};

} // namespace Viewkit
