#pragma once

#include "platform/viewkit/control/Control.h"

namespace Viewkit {

// Gives the layout language an element: static const Element<TableView> element("table");
// The class has a constructor without arguments; its SetAttribute and AddElement take what the element holds.
void AddElementKind(const char* tag, Control* (*make)());

template <class Kind>
struct Element {
    explicit Element(const char* tag) {
        AddElementKind(tag, []() -> Control* { return new Kind; });
    }
};

// Builds the view of a layout file, without a reference; null when the file is missing or wrong.
Control* BuildView(const char* layout);

} // namespace Viewkit
