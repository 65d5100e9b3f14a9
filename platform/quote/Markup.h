#pragma once

#include <string_view>

// Which HTML a mail may keep.
namespace Quote {

enum class Layout { Inline, Block, Cell };

struct Element {
    Layout layout = Layout::Inline;
    bool isVoid = false;
};

const Element* FindElement(std::string_view tag); // null when it is not allowed
// Whether the content of a forbidden element goes with it.
bool HidesContent(std::string_view tag);
// The allowed element that takes the place of a forbidden one, so that its lines stay; mostly none.
std::string_view SubstituteFor(std::string_view tag);
// Those whose value can do no harm, whatever it is.
bool IsPlainAttribute(std::string_view name);

} // namespace Quote
