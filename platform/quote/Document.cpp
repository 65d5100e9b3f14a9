/*
 * Builds the flat tree and looks things up in it: Append lets a node end right behind itself, and
 * Finish then stretches the ends over the descendants.
 */
#include "platform/quote/Document.h"

namespace Quote {

std::string_view Node::Get(std::string_view name) const {
    const auto found = std::ranges::find(attributes, name, &Attribute::name);
    return found == attributes.end() ? std::string_view() : found->value;
}

bool Node::HasClass(std::string_view name) const {
    return std::ranges::count(SplitAtBlanks(Get("class")), name) > 0;
}

int Append(Document& document, int parent, Node node) {
    const int index = static_cast<int>(document.size());
    node.parent = parent;
    node.end = index + 1;
    document.push_back(std::move(node));
    return index;
}

void Finish(Document& document) {
    // Backwards, so that a node's end is final before its parent takes it over: in a chain of
    // three nodes the ends 1, 2, 3 become 3, 3, 3.
    for (auto node = document.rbegin(); node != document.rend() && node->parent >= 0; ++node)
        document[node->parent].end = std::max(document[node->parent].end, node->end);
}

std::string_view Trim(std::string_view text, std::string_view characters) {
    text.remove_prefix(std::min(text.find_first_not_of(characters), text.size()));
    // For nothing but blanks, npos + 1 wraps to 0 and the result is empty.
    return text.substr(0, text.find_last_not_of(characters) + 1);
}

std::vector<std::string_view> SplitAtBlanks(std::string_view text) {
    std::vector<std::string_view> words;
    while (!(text = Trim(text)).empty()) {
        words.push_back(text.substr(0, text.find_first_of(kBlanks)));
        text.remove_prefix(words.back().size());
    }
    return words;
}

} // namespace Quote
