/*
 * Holds the tables that decide which elements and attributes of a mail are kept. Each function
 * looks up one name, which must be in lower case, as the comparison is exact. The sets and the map
 * are built on the first call and don't change afterwards.
 */
#include "platform/quote/Markup.h"

#include "platform/quote/Document.h"

#include <unordered_map>
#include <unordered_set>

namespace Quote {

namespace {

using Names = std::unordered_set<std::string_view>;

// The names are views into the list, so it must outlive the set, as a string literal does.
Names NamesIn(std::string_view list) {
    const auto names = SplitAtBlanks(list);
    return {names.begin(), names.end()};
}

std::unordered_map<std::string_view, Element> AllowedElements() {
    // ReadLines goes by these layouts: "br" counts as a block because it ends a line, and "tr" is
    // one while "td" is a cell, so each table row becomes a line of its own.
    const std::pair<std::string_view, Element> kinds[] = {
        {"a abbr acronym b bdi big cite code del dfn em font i ins kbd map mark nobr q rp rt ruby s samp "
         "small span strike strong sub sup time tt u var",
         {Layout::Inline}},
        {"area col img wbr", {Layout::Inline, true}},
        {"address article aside blockquote caption center colgroup dd dir div dl dt figcaption figure footer "
         "h1 "
         "h2 h3 h4 h5 h6 header li main menu nav ol p pre section table tbody tfoot thead tr ul",
         {Layout::Block}},
        {"br hr", {Layout::Block, true}},
        {"td th", {Layout::Cell}},
    };
    std::unordered_map<std::string_view, Element> elements;
    for (const auto& [tags, element] : kinds) {
        for (const std::string_view tag : SplitAtBlanks(tags))
            elements[tag] = element;
    }
    return elements;
}

} // namespace

// The pointer leads into the static map and stays valid until the program ends.
const Element* FindElement(std::string_view tag) {
    static const auto elements = AllowedElements();
    const auto found = elements.find(tag);
    return found == elements.end() ? nullptr : &found->second;
}

bool HidesContent(std::string_view tag) {
    static const Names tags =
        NamesIn("applet datalist iframe math noembed noframes script select style svg textarea title");
    return tags.contains(tag);
}

std::string_view SubstituteFor(std::string_view tag) {
    if (IsOneOf(tag, {"details", "fieldset", "form", "hgroup", "legend", "summary"}))
        return "div";
    if (tag == "bdo") // which can draw a number from its end
        return "span";
    // Becoming "pre" keeps their line breaks, which ReadLines heeds only there. An empty result
    // means that there is no substitute.
    return IsOneOf(tag, {"listing", "plaintext", "xmp"}) ? "pre" : "";
}

// Names such as "href", "src", "style" and "class" aren't listed and give false, since what they
// do depends on their value.
bool IsPlainAttribute(std::string_view name) {
    static const Names names = NamesIn("align alt bgcolor border bordercolor cellpadding cellspacing clear "
                                       "color colspan compact coords dir face "
                                       "frame headers height hidden hspace lang noshade nowrap reversed "
                                       "rowspan rules scope shape size span start "
                                       "summary title type valign value vspace width");
    return names.contains(name);
}

} // namespace Quote
