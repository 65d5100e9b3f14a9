#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

namespace Quote {

struct Attribute {
    std::string name; // in lower case
    std::string value;
};

// An element or a text.
struct Node {
    bool IsText() const { return tag.empty(); }
    std::string_view Get(std::string_view name) const; // empty when the attribute is missing
    bool HasClass(std::string_view name) const;

    std::string tag; // in lower case
    std::string text{};
    std::vector<Attribute> attributes{};
    std::string cloudFiles{}; // what the editor wrote into data-cloud-files
    int parent = -1;
    int end = 0; // its descendants stand between it and this index
};

// A tree as its nodes in document order, the root first. Mail may be nested to any depth: nothing recurses.
using Document = std::vector<Node>;

// Adds a node as the last child of `parent`, and gives its index. Finish must follow the last one.
int Append(Document& document, int parent, Node node);
void Finish(Document& document);

// Calls enter(index) for each node and leave(index) after its descendants.
template <class Enter, class Leave>
void Walk(const Document& document, const Enter& enter, const Leave& leave) {
    int open = -1;
    for (int index = 0; index <= std::ssize(document); ++index) {
        for (; open >= 0 && document[open].end <= index; open = document[open].parent)
            leave(open);
        if (index < std::ssize(document))
            enter(open = index);
    }
}

inline constexpr std::string_view kBlanks = " \t\n\f\r";

std::string_view Trim(std::string_view text, std::string_view characters = kBlanks);
std::vector<std::string_view> SplitAtBlanks(std::string_view text);

inline bool IsOneOf(std::string_view word, std::initializer_list<std::string_view> words) {
    return std::ranges::find(words, word) != words.end();
}

} // namespace Quote
