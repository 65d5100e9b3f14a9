#pragma once

#include "platform/viewkit/look/Look.h"

#include <QPalette>

class QPaintEvent;

namespace Viewkit {

// A field whose hint has the look's colour for hints. Qt's style sheets make it from the colour of the text.
template <class Field>
class HintedField : public Field {
protected:
    void paintEvent(QPaintEvent* event) override {
        QPalette colors = this->palette();
        if (const auto hint = Look::Color("hint"); hint && colors.placeholderText().color() != *hint) {
            colors.setColor(QPalette::PlaceholderText, *hint);
            this->setPalette(colors);
        }
        Field::paintEvent(event);
    }
};

} // namespace Viewkit
