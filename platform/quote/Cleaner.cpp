#include "platform/quote/Cleaner.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/StringFormatUtils.h"
#include "platform/quote/CssTokens.h"
#include "platform/quote/Markup.h"
#include "platform/quote/SignFonts.h"
#include "platform/quote/Styles.h"

#include <boost/algorithm/string/replace.hpp>
#include <boost/regex.hpp>

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <ranges>
#include <set>
#include <span>

namespace Quote {

namespace {

using Varnu::PluginNS::StringFormatUtils;

constexpr int kDeepest = 200;
constexpr int kDeepestRuby = 4; // with each one around it, the engine takes twice as long
// The engine may compare each selector with each element and all that it stands in. Over more than this it
// stands still for many seconds, also while an answer is written above the mail.
constexpr std::size_t kMostComparisons = 100'000'000;
constexpr std::size_t kMostSelectors = 100'000; // it takes minutes to read millions
// The reading pane tests each, whenever its width changes.
constexpr std::size_t kMostMediaRules = 1000;
// It fills each place of a table that a cell covers, and stands still over cells that cover thousands of rows
// and columns.
constexpr std::size_t kMostCovered = 200'000;
// It looks for the place of each beside all others, which takes minutes for tens of thousands.
constexpr std::size_t kMostFloating = 5000;
// No page gets narrower than the longest word in its tables. Below the button of a sign-in mail, that is
// often an address of hundreds of letters.
constexpr std::size_t kLongestWord = 60;
constexpr std::size_t kPieceOfWord = 30;
constexpr const char* kFloat = "float:";

// The classes and ids that the program's own pages and its editor go by. A quoted mail keeps the class with
// its id, which its style sheet names.
bool IsOwnName(std::string_view name) {
    const std::string lower = Varnu::AsciiText::Lower(name);
    return (lower.starts_with("zorvan") && !lower.starts_with("zorvan-mail-")) || lower.starts_with("-qzt");
}

std::string CleanClasses(std::string_view classes) {
    std::string kept;
    for (const std::string_view name : SplitAtBlanks(classes)) {
        if (!IsOwnName(name))
            kept.append(kept.empty() ? "" : " ").append(name);
    }
    return kept;
}

// Old mail leaves out the "#".
std::string ColorDeclaration(const std::string& property, std::string_view color) {
    color = Trim(color, "# ");
    if (color.empty() || !std::ranges::all_of(color, IsCssNameCharacter))
        return {};
    const bool isNumber = std::ranges::all_of(color, [](unsigned char c) { return std::isxdigit(c); });
    return property + (isNumber ? ":#" : ":") + std::string(color) + ";";
}

// What the mail says of it itself comes later, and counts if it means anything.
void AddStyle(std::vector<Attribute>& attributes, const std::string& declaration) {
    const auto style = std::ranges::find(attributes, "style", &Attribute::name);
    if (style == attributes.end())
        attributes.push_back({"style", declaration});
    else
        style->value = declaration + ";" + style->value;
}

void AddClass(std::vector<Attribute>& attributes, const std::string& name) {
    const auto names = std::ranges::find(attributes, "class", &Attribute::name);
    if (names == attributes.end())
        attributes.push_back({"class", name});
    else
        names->value += " " + name;
}

// Many programs don't know the attribute, and would show to others what nobody sees here.
void HideEverywhere(std::vector<Attribute>& attributes) {
    if (std::ranges::find(attributes, "hidden", &Attribute::name) != attributes.end())
        AddStyle(attributes, "display:none");
}

// A box in a list of tasks says what is done. What can be clicked is part of a form.
std::string_view SignOfTask(const Node& node) {
    const auto has = [&](const char* name) {
        return std::ranges::find(node.attributes, name, &Attribute::name) != node.attributes.end();
    };
    if (node.tag != "input" || Varnu::AsciiText::Lower(node.Get("type")) != "checkbox" || !has("disabled"))
        return {};
    return has("checked") ? "\u2611" : "\u2610";
}

// Some mail draws the button that confirms an address as a field within a link, which would be empty.
std::string_view WordsOfButton(const Node& node, const Node& around) {
    const bool isButton =
        node.tag == "input" && IsOneOf(Varnu::AsciiText::Lower(node.Get("type")), {"button", "submit"});
    return isButton && !around.Get("href").empty() ? node.Get("value") : "";
}

// A picture that can't be shown has it in its place. The engine takes minutes for a long word there, and the
// pages, which break up those of the text, don't count what reads like a picture's data.
std::string ShortenReplacement(const std::string& words) {
    constexpr std::size_t kLongest = 1000;
    return words.starts_with("data:") ? ""
                                      : words.substr(0, StringFormatUtils::FindCharacter(words, kLongest));
}

// 0 unless the text begins with a Latin letter or sign: other scripts may join what follows.
std::size_t LengthOfWord(std::string_view text) {
    return std::ranges::find_if_not(text, [](char c) { return c > ' ' && c < '\x7f'; }) - text.begin();
}

// How much of a long word stands before the first place where it may be broken, if possible behind a sign.
std::size_t LengthOfPiece(std::string_view word) {
    const std::string_view piece = word.substr(0, kPieceOfWord);
    const auto sign = std::ranges::find_if_not(piece | std::views::reverse,
                                               [](unsigned char c) { return std::isalnum(c); });
    const std::size_t length = piece.rend() - sign;
    return length > 0 ? length : piece.size();
}

std::size_t CoveredBy(const Node& cell) {
    const auto read = [&](const char* name, std::size_t most) {
        return std::clamp<std::size_t>(std::strtoul(std::string(cell.Get(name)).c_str(), nullptr, 10), 1,
                                       most);
    };
    // As the engine reads them.
    return read("colspan", 1000) * read("rowspan", 65534) * read("span", 1000);
}

bool IsHeading(std::string_view tag) {
    return IsOneOf(tag, {"h1", "h2", "h3", "h4", "h5", "h6"});
}

// Its ground covers no lines beside it, and all that it holds. What is as wide as its cell stays within it.
constexpr const char* kShapeOfButton = "display:inline-block;box-sizing:border-box";

constexpr const char* kAboveQuote = "position:relative;z-index:1"; // which nothing else can have

class Cleaner {
public:
    Cleaner(const Document& source, const std::string& mailId, Addresses& addresses)
        : m_source(source)
        , m_ownClass("zorvan-mail-" + mailId)
        , m_scope{m_ownClass, {}}
        , m_addresses(addresses) {
        m_quotes.reserve(source.size());
        for (int index = 0; index < std::ssize(source); ++index)
            m_quotes.push_back(index > 0 && !HoldsOthersWords(source[index]) ? m_quotes[source[index].parent]
                                                                             : index);
        for (const Node& node : source)
            if (node.tag == "style")
                m_styledQuotes.insert(FindQuote(node.parent));
    }

    CleanDocument Run() {
        const bool hasPages = m_source.size() > 1 && m_source[1].tag == "html";
        Append(m_clean.nodes, -1, MakeRoot(0, hasPages ? 1 : m_source.size(), "zorvan-mail " + m_ownClass));
        std::vector<Place> places(m_source.size()); // where the children of each source node go
        for (int index = 1, page = 0; index < std::ssize(m_source); ++index) {
            const Node& node = m_source[index];
            if (node.tag == "html") { // its sheet speaks of it alone, or it could hide what stands beside it
                const std::string name = "zorvan-mail-page-" + std::to_string(++page);
                m_scope = {m_ownClass + " ." + name, {}};
                // Nor may its words or pictures lie over that.
                const int frame = Append(
                    m_clean.nodes, 0,
                    {"div", "", {{"class", kPageClass}, {"style", "overflow-x:auto;overflow-y:hidden"}}});
                places[index] = {Append(m_clean.nodes, frame, MakeRoot(index, node.end, name)), 2};
                continue;
            }
            if (node.tag == "style" && node.end > index + 1)
                AddSheet(index, places);
            if (HidesContent(node.tag) || (node.tag == "rp" && !HoldsBracket(index)))
                index = node.end - 1;
            else
                places[index] = Copy(index, places[node.parent]);
        }
        Finish(m_clean.nodes);
        m_clean.lines = ReadLines(m_clean.nodes);
        m_clean.earlier = FindEarlierMail(m_clean.nodes, m_clean.lines);
        const bool hasPlace = HasPlace(m_clean.earlier.bare);
        for (const Sheet& sheet : m_sheets)
            m_clean.styleSheet += RulesOf(sheet, hasPlace);
        // First, as the mail may hide it.
        if (m_hasSheet && std::ranges::count(m_source, "button", &Node::tag) > 0)
            m_clean.styleSheet.insert(0, "." + m_ownClass + " ." + kButtonClass + "{" + kShapeOfButton + "}");
        // Each selector is confined to the mail by its class.
        const std::size_t selectors = CountInSheet("." + m_ownClass);
        if (selectors > kMostSelectors || selectors * CountPlaces() > kMostComparisons ||
            CountInSheet("@media ") > kMostMediaRules)
            m_clean.styleSheet.clear();
        if (CountFloating() > kMostFloating)
            LetNothingFloat();
        return std::move(m_clean);
    }

private:
    // A node of the copy.
    struct Place {
        int index = 0;
        int depth = 0;
        bool inHeading = false;
        bool inListItem = false; // with no list or table in between
        int rubies = 0;          // that it stands in, or is
        bool inPre = false;
        SignFont font = SignFont::None;
    };

    struct Sheet {
        std::string rules;
        std::string scope;
        int quote; // around it, or 0
        int next;  // behind it
    };

    // A quote may hold its sender's sheet, which could hide what others have written around it.
    void AddSheet(int index, const std::vector<Place>& places) {
        const Node& node = m_source[index];
        const int quote = std::max(FindQuote(node.parent), 0);
        const Scope scope = quote > 0 ? Scope{m_scope.ownClass + " ." + ClassOfQuote(quote), {}} : m_scope;
        m_sheets.push_back({CleanStyleSheet(m_source[index + 1].text, node.Get("media"), scope, m_addresses),
                            scope.ownClass, places[quote].index, int(m_clean.nodes.size())});
    }

    // Below a header, it may be that of the earlier mail's sender, which could hide what stands above: who
    // has written it, and what was answered.
    std::string RulesOf(const Sheet& sheet, bool hasPlace) const {
        const QuotedNodes bare = m_clean.earlier.bare;
        const bool isBelowHeader =
            bare.begin < bare.end && sheet.next >= bare.begin && sheet.next <= bare.end;
        if (!isBelowHeader || sheet.quote >= bare.begin || !hasPlace)
            return sheet.rules;
        return boost::regex_replace(sheet.rules, boost::regex("\\." + sheet.scope + "\\b"),
                                    std::string("$& .") + kQuoteClass);
    }

    // Not where one paragraph or table holds it and the header. Its rules would find nothing there.
    bool HasPlace(QuotedNodes bare) const {
        const Document& nodes = m_clean.nodes;
        for (int index = bare.begin; index < bare.end; index = nodes[index].end) {
            const bool isBlank = nodes[index].IsText() && Trim(nodes[index].text).empty();
            if (!isBlank && !MayHoldQuote(nodes, nodes[index].parent))
                return false;
        }
        return true;
    }

    static bool HoldsOthersWords(const Node& node) {
        return node.tag == "blockquote" || HasClassOfQuote(node) || node.HasClass("moz-forward-container");
    }

    // The quote around a node, or none above 0.
    int FindQuote(int parent) const { return parent > 0 ? m_quotes[parent] : parent; }

    static std::string ClassOfQuote(int quote) { return "zorvan-mail-quote-" + std::to_string(quote); }

    // For programs that can't write small letters above a word, which alone show it. Honest mail has nothing
    // else.
    bool HoldsBracket(int index) const {
        return m_source[index].end == index + 2 &&
               IsOneOf(Trim(m_source[index + 1].text), {"(", ")", "[", "]", "\uff08", "\uff09", "\u3010",
                                                        "\u3011", "\u300a", "\u300b", "\u3014", "\u3015"});
    }

    std::size_t CountInSheet(std::string_view text) const {
        std::size_t count = 0;
        for (std::size_t at = 0; (at = m_clean.styleSheet.find(text, at)) != std::string::npos; ++at)
            ++count;
        return count;
    }

    // What one selector costs that fits every element: to look at those around it, and to apply the rule.
    std::size_t CountPlaces() const {
        constexpr std::size_t kToApply = 15;
        std::size_t count = 0;
        std::vector<std::size_t> depths;
        for (const Node& node : m_clean.nodes) {
            depths.push_back(node.parent < 0 ? 1 : depths[node.parent] + 1);
            count += node.IsText() ? 0 : depths.back() + kToApply;
        }
        return count;
    }

    static bool IsAligned(const Node& node) {
        return IsOneOf(node.tag, {"img", "table"}) &&
               IsOneOf(Varnu::AsciiText::Lower(node.Get("align")), {"left", "right"});
    }

    // Hardly more than a quarter of all is meant by an honest sheet that lets anything float.
    std::size_t CountFloating() const {
        const std::size_t bySheet =
            Varnu::AsciiText::ContainsNoCase(m_clean.styleSheet, kFloat) ? m_clean.nodes.size() / 4 : 0;
        return bySheet + std::ranges::count_if(m_clean.nodes, [](const Node& node) {
                   return IsAligned(node) || Varnu::AsciiText::ContainsNoCase(node.Get("style"), kFloat);
               });
    }

    void LetNothingFloat() {
        const auto change = [](std::string& css) {
            boost::ireplace_all(css, kFloat, "clear:", std::locale::classic());
        };
        change(m_clean.styleSheet);
        for (Node& node : m_clean.nodes) {
            if (IsAligned(node))
                std::erase_if(node.attributes, [](const Attribute& old) { return old.name == "align"; });
            for (Attribute& attribute : node.attributes)
                if (attribute.name == "style")
                    change(attribute.value);
        }
    }

    // Stands for the page between these nodes.
    Node MakeRoot(std::size_t begin, std::size_t end, const std::string& ownClasses) {
        std::string classes, style;
        Node root{"div", "", {{"class", ""}}};
        m_addresses.BeginPage();
        m_linkColor.clear();
        for (const Node& node : std::span(m_source).subspan(begin, end - begin)) {
            if (node.tag == "base" && FindQuote(node.parent) <= 0) // or a friend's links would lead elsewhere
                m_addresses.SetBase(node.Get("href"));
            if (node.tag != "html" && node.tag != "body")
                continue;
            if (!node.Get("bgcolor").empty())
                m_linkColor = Trim(ColorDeclaration("color", node.Get("link")), ";");
            style += ColorDeclaration("background-color", node.Get("bgcolor")) +
                     ColorDeclaration("color", node.Get("text"));
            if (const std::string picture = QuoteCssString(node.Get("background")); picture.size() > 2)
                style += "background-image:url(" + picture + ");";
            style += std::string(node.Get("style")) + ";";
            classes += " " + std::string(node.Get("class"));
            for (const char* name : {"dir", "id", "lang"}) {
                if (node.Get(name).empty() || IsOwnName(node.Get(name)))
                    continue;
                std::erase_if(root.attributes, [&](const Attribute& old) { return old.name == name; });
                root.attributes.push_back({name, std::string(node.Get(name))});
            }
        }
        classes = CleanClasses(classes);
        for (const std::string_view name : SplitAtBlanks(classes))
            m_scope.bodyNames.insert("." + std::string(name));
        m_scope.bodyNames.insert("#" + std::string(root.Get("id")));
        root.attributes[0].value = Trim(ownClasses + " " + classes);
        if (style = CleanDeclarations(style, m_addresses); !style.empty())
            root.attributes.push_back({"style", style});
        return root;
    }

    Place Copy(int index, const Place& parent) {
        const Node& node = m_source[index];
        if (node.IsText()) {
            if (m_source[node.parent].tag != "head")
                AppendText(node.text, parent);
            return parent;
        }
        Node copy{std::string(ChooseTag(index, parent))};
        if (copy.tag.empty()) {
            if (const std::string_view sign = SignOfTask(node); !sign.empty())
                Append(m_clean.nodes, parent.index, {"", std::string(sign)});
            if (const std::string_view words = WordsOfButton(node, m_clean.nodes[parent.index]);
                !words.empty())
                Append(m_clean.nodes, parent.index, {"", std::string(words)});
            const Element* lost = FindElement(node.tag);
            if (lost && lost->layout != Layout::Inline) // its words stay apart from those before it
                Append(m_clean.nodes, parent.index, {"", " "});
            return parent;
        }
        const std::size_t covered = CoveredBy(node);
        const bool mayCover = m_covered + covered <= kMostCovered;
        m_covered += mayCover && covered > 1 ? covered : 0;
        for (const Attribute& attribute : node.attributes) {
            if (!mayCover && IsOneOf(attribute.name, {"colspan", "rowspan", "span"}))
                continue;
            if (std::string value = CleanValue(copy.tag, attribute);
                !value.empty() || IsPlainAttribute(attribute.name))
                copy.attributes.push_back({attribute.name, std::move(value)});
        }
        const SignFont font = FindSignFont(copy, parent.font);
        if (font != SignFont::None)
            ForgetSignFont(copy);
        if (node.tag == "button" && m_hasSheet)
            AddClass(copy.attributes, kButtonClass);
        else if (node.tag == "button")
            AddStyle(copy.attributes, kShapeOfButton);
        if (!m_linkColor.empty() && !copy.Get("href").empty() && !m_hasSheet)
            AddStyle(copy.attributes, m_linkColor);
        if (HoldsOthersWords(node) && copy.tag != "span")
            AddStyle(copy.attributes, kPlaceOfQuote);
        if (node.HasClass("moz-email-headers-table") && HoldsOthersWords(m_source[node.parent]) &&
            m_headed.insert(node.parent).second) // the first one says who has written the rest
            AddStyle(copy.attributes, kAboveQuote);
        HideEverywhere(copy.attributes);
        if (!node.Get("data-cloud-files").empty() && FindQuote(node.parent) <= 0)
            copy.cloudFiles = node.Get("data-cloud-files");

        Place place{0, parent.depth + 1, parent.inHeading || IsHeading(copy.tag), parent.inListItem,
                    parent.rubies + (copy.tag == "ruby")};
        place.inPre = parent.inPre || copy.tag == "pre";
        place.font = font;
        if (IsOneOf(copy.tag, {"li", "dd", "dt", "ul", "ol", "dl", "dir", "menu", "table", "blockquote"}))
            place.inListItem = IsOneOf(copy.tag, {"li", "dd", "dt"});
        const bool isStyledQuote = m_styledQuotes.contains(index) && IsOneOf(copy.tag, {"blockquote", "div"});
        place.index = Append(m_clean.nodes, parent.index, std::move(copy));
        if (isStyledQuote) // what the sheet says of its page doesn't move the place of the quote
            place.index = Append(m_clean.nodes, place.index,
                                 {"div", "", {{"class", ClassOfQuote(index)}, {"style", kGroundOfQuote}}});
        return place;
    }

    void AppendText(std::string_view text, const Place& place) {
        const int parent = place.index;
        const std::string signs = ReadSigns(text, place.font);
        text = signs;
        // A place to break would end a line of code, too. In plain lines the reading pane looks for
        // addresses.
        const bool isWhole = place.inPre || m_clean.nodes[parent].HasClass("plain-text");
        for (std::size_t word = 0; word < text.size() && !isWhole;) {
            std::size_t length = LengthOfWord(text.substr(word));
            for (const bool isLong = length > kLongestWord; isLong && length > kPieceOfWord; word = 0) {
                const std::size_t piece = LengthOfPiece(text.substr(word, length));
                Append(m_clean.nodes, parent, {"", std::string(text.substr(0, word + piece))});
                Append(m_clean.nodes, parent, {"wbr"});
                text.remove_prefix(word + piece);
                length -= piece;
            }
            word += length + 1;
        }
        Append(m_clean.nodes, parent, {"", std::string(text)});
    }

    // Empty when the element loses its tag. With the tags between them gone, a parser would end some elements
    // at the start of another, and the end tags that are left over would then close the root.
    std::string_view ChooseTag(int index, const Place& parent) const {
        const std::string& tag = m_source[index].tag;
        const std::string& parentTag = m_clean.nodes[parent.index].tag;
        const Element* element = FindElement(tag);
        if (parent.depth >= kDeepest && !(element && element->isVoid))
            return {};
        if (parent.rubies >= kDeepestRuby && tag == "ruby")
            return {};
        if (tag == "button" &&
            (m_hasSheet || m_source[index].Get("style").find("background") != std::string_view::npos))
            return "span";
        if (!element)
            return m_source[index].end > index + 1 ? SubstituteFor(tag) : "";
        if ((parent.inHeading && IsHeading(tag)) || (parent.inListItem && IsOneOf(tag, {"li", "dd", "dt"})))
            return "div";
        return FitsInto(tag, parentTag) ? tag : std::string_view();
    }

    static bool FitsInto(std::string_view tag, std::string_view parent) {
        if (IsOneOf(tag, {"td", "th"}))
            return parent == "tr";
        if (tag == "tr")
            return IsOneOf(parent, {"tbody", "thead", "tfoot"});
        if (IsOneOf(tag, {"tbody", "thead", "tfoot", "caption", "colgroup"}))
            return parent == "table";
        if (tag == "col")
            return parent == "colgroup";
        return parent == "ruby" || !IsOneOf(tag, {"rt", "rp"});
    }

    std::string CleanValue(std::string_view tag, const Attribute& attribute) {
        const auto& [name, value] = attribute;
        if (name == "hidden") // "until-found" would put off a picture until the reader searches for a word
            return {};
        if (name == "alt")
            return ShortenReplacement(value);
        if (IsPlainAttribute(name))
            return value;
        if (name == "style")
            return CleanDeclarations(value, m_addresses);
        if (name == "class")
            return CleanClasses(value);
        if (name == "id" || (name == "name" && IsOneOf(tag, {"a", "map"})))
            return IsOwnName(value) ? "" : value;
        if (name == "href" && IsOneOf(tag, {"a", "area"}))
            return m_addresses.Link(value);
        if (name == "background" || (name == "src" && tag == "img"))
            return m_addresses.Picture(value);
        return name == "usemap" && value.starts_with('#') ? value : "";
    }

    const Document& m_source;
    const std::string m_ownClass;
    Scope m_scope; // of the page that is being copied
    Addresses& m_addresses;
    CleanDocument m_clean;
    std::vector<Sheet> m_sheets;
    std::size_t m_covered = 0;    // places in tables
    std::vector<int> m_quotes;    // by node: the quote that it is or stands in, or 0
    std::set<int> m_headed;       // quotes whose header has come
    std::set<int> m_styledQuotes; // that hold a sheet
    std::string m_linkColor;      // as a declaration, where the mail has a ground of its own
    const bool m_hasSheet =
        std::ranges::count(m_source, "style", &Node::tag) > 0; // which would tell otherwise
};

} // namespace

bool MayHoldQuote(const Document& document, int element) {
    if (IsOneOf(document[element].tag, {"table", "thead", "tbody", "tfoot", "tr", "colgroup", "ruby"}))
        return false;
    while (element > 0 && document[element].tag != "p")
        element = document[element].parent;
    return element <= 0;
}

CleanDocument Clean(const Document& source, const std::string& mailId, Addresses& addresses) {
    return Cleaner(source, mailId, addresses).Run();
}

} // namespace Quote
