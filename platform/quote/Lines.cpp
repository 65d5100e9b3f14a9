/*
 * Turns a document into the lines a reader would see. LineReader walks the nodes once and reads
 * their text from front to back. Breaks and blanks are only noted in m_inLine and m_gap, and take
 * effect when the next visible character or picture arrives. So neighbouring breaks make no empty
 * lines, and no line starts or ends with a blank.
 */
#include "platform/quote/Lines.h"

#include "platform/quote/Markup.h"

namespace Quote {

namespace {

// The length of the one of these characters that the text begins with, or 0.
std::size_t LengthOfAny(std::string_view text, std::initializer_list<std::string_view> characters) {
    const auto found =
        std::ranges::find_if(characters, [&](std::string_view c) { return text.starts_with(c); });
    return found == characters.end() ? 0 : found->size();
}

class LineReader {
public:
    explicit LineReader(const Document& document) : m_document(document) {}

    std::vector<Line> Run() {
        Walk(
            m_document, [this](int index) { Enter(index); }, [this](int index) { PassEdge(index, -1); });
        return std::move(m_lines);
    }

private:
    void Enter(int index) {
        const Node& node = m_document[index];
        PassEdge(index, 1);
        if (node.tag == "img")
            LineFor(index);
        for (std::string_view rest = node.text; !rest.empty();)
            rest.remove_prefix(Read(index, rest));
    }

    // Called on entering and on leaving, so text behind a block starts a new line just as text
    // within it does. Cells only ask for a blank: "a" and "b" in two cells of a row give "a b".
    void PassEdge(int index, int direction) {
        const Node& node = m_document[index];
        const Element* element = FindElement(node.tag);
        if (element && element->layout == Layout::Block)
            m_inLine = false;
        if (element && element->layout == Layout::Cell)
            m_gap = " ";
        if (node.tag == "pre")
            m_preDepth += direction;
    }

    // Gives the number of bytes that it has read.
    std::size_t Read(int index, std::string_view text) {
        if (text[0] == '\n' && m_preDepth > 0)
            m_inLine = false;
        if (kBlanks.find(text[0]) != kBlanks.npos) {
            m_gap = " ";
            return 1;
        }
        // Gives 0 for a visible character, whose bytes are then appended one by one.
        if (const std::size_t length = text[0] & 0x80 ? ReadInvisible(text) : 0)
            return length;
        std::string& line = LineFor(index).text;
        // At the start of a line the gap is dropped, which also removes one left over from the
        // line before.
        line.append(line.empty() ? "" : m_gap).push_back(text[0]);
        m_gap = {};
        return 1;
    }

    // Newsletters fill their preview line with these. A joiner within a word belongs to its spelling.
    std::size_t ReadInvisible(std::string_view text) {
        if (const std::size_t length =
                LengthOfAny(text, {"\u00A0", "\u2002", "\u2003", "\u2007", "\u2009", "\u202F", "\u3000"})) {
            m_gap = " ";
            return length;
        }
        // A blank that is already waiting wins over a joiner, and a later blank replaces it.
        if (const std::size_t length = LengthOfAny(text, {"\u200C", "\u200D"})) {
            m_gap = m_gap.empty() ? text.substr(0, length) : m_gap;
            return length;
        }
        // These vanish without a gap: a soft hyphen within "sofa" leaves one word.
        return LengthOfAny(text, {"\u00AD", "\u034F", "\u200B", "\u2060", "\uFEFF"});
    }

    Line& LineFor(int index) {
        // Only here does a line begin, so m_lines has a last line whenever m_inLine is true. A
        // picture alone leaves its text empty.
        if (!std::exchange(m_inLine, true))
            m_lines.push_back({"", index});
        m_lines.back().lastNode = index;
        return m_lines.back();
    }

    const Document& m_document;
    std::vector<Line> m_lines;
    bool m_inLine = false;
    std::string_view m_gap; // stands before the next character, if that is on the same line
    int m_preDepth = 0;
};

} // namespace

std::vector<Line> ReadLines(const Document& document) {
    return LineReader(document).Run();
}

} // namespace Quote
