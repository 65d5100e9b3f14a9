#include "platform/quote/Parser.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "platform/quote/EMailHtmlLib.h"

#include <chrono>
#include <csetjmp>
#include <ctime>
#include <gumbo.h>
#include <memory>
#include <optional>

namespace Quote {

// The only file that knows gumbo, which is old: it must be kept from what makes it crash, and stopped when it
// takes too long.
namespace {

using Varnu::AsciiText::Lower;
using Seconds = std::chrono::duration<double>;

// Elements whose special rules gumbo gets wrong, or that invent text. Under another name it takes them for
// unknown ones.
constexpr std::string_view kRenamed[] = {"svg", "math", "frameset", "isindex"};
constexpr char kRenameMark = '9'; // takes the place of the last letter

// Browsers read the control characters from U+0080 on as Windows-1252.
constexpr std::string_view kWindows1252[] = {"€", "",  "‚", "ƒ", "„", "…", "†", "‡", "ˆ", "‰", "Š",
                                             "‹", "Œ", "",  "Ž", "",  "",  "‘", "’", "“", "”", "•",
                                             "–", "—", "˜", "™", "š", "›", "œ", "",  "ž", "Ÿ"};

// Gumbo would show each as U+FFFD.
std::string WithoutControls(std::string_view html) {
    std::string text;
    text.reserve(html.size());
    for (const char c : html) {
        const auto byte = static_cast<unsigned char>(c);
        if (byte >= 0x80 && byte <= 0x9F && text.ends_with('\xC2'))
            text.replace(text.size() - 1, 1, kWindows1252[byte - 0x80]);
        else if ((byte >= ' ' && byte != 0x7F) || kBlanks.find(c) != kBlanks.npos)
            text += c;
    }
    return text.erase(0, text.starts_with("\xEF\xBB\xBF") ? 3 : 0);
}

// Of the start or end tag at the front of the text, in lower case. Long names are cut.
std::string TagNameAt(std::string_view text) {
    text = text.substr(text.starts_with("</") ? 2 : 1, 12);
    return Lower(text.substr(0, text.find_first_of(" \t\n\f\r/>")));
}

// As XML writes an element that holds nothing, such as "<title/>". HTML would take all that follows for its
// words, which nobody sees. Where its end follows, as in "<style media=all/>p{}</style>", they are its words.
bool HoldsNothing(std::string_view name, std::string_view html) {
    constexpr std::size_t kLongest = 1000;
    if (!IsOneOf(name, {"title", "style", "script", "iframe", "textarea"}) ||
        !html.substr(0, html.substr(0, kLongest).find('>')).ends_with('/'))
        return false;
    std::size_t next = html.find('<', 1);
    while (next != html.npos && TagNameAt(html.substr(next)) != name)
        next = html.find('<', next + 1);
    return next == html.npos || html[next + 1] != '/';
}

// The look of a quoted page's body would be that of the whole mail, and could hide what was answered.
void RenameRiskyTags(std::string& html) {
    int quotes = 0; // around the place
    for (std::size_t at = 0; (at = html.find('<', at)) != html.npos; ++at) {
        const std::string_view rest = std::string_view(html).substr(at);
        const std::string name = TagNameAt(rest);
        const bool isEnd = html[at + 1] == '/';
        if (name == "blockquote")
            quotes = std::max(quotes + (isEnd ? -1 : 1), 0);
        if (std::ranges::count(kRenamed, name) > 0 || (name == "body" && quotes > 0) ||
            HoldsNothing(name, rest))
            html[at + name.size() + isEnd] = kRenameMark;
    }
}

std::string WithoutTags(const std::string& html) {
    const std::string lower = Lower(html);
    std::string text;
    for (std::size_t at = 0; at < html.size();) {
        const std::size_t open = std::min(html.find('<', at), html.size());
        text.append(html, at, open - at).append(" ");
        if (open == html.size())
            break;
        const std::string name = TagNameAt(std::string_view(html).substr(open));
        const bool hides = html[open + 1] != '/' && IsOneOf(name, {"script", "style", "title"});
        const std::size_t close = html.find('>', hides ? lower.find("</" + name, open) : open);
        at = close == html.npos ? html.size() : close + 1;
    }
    return text;
}

// All memory of one parse, freed at once: gumbo's own freeing recurses. It is also the only place from which
// a parse can be ended.
class Arena {
public:
    Arena(std::size_t inputSize, std::size_t pageCount)
        : m_bytesLeft((8 << 20) + 40 * std::min(inputSize, kMostInput))
        , m_patience(0.4 / pageCount + 0.5 * std::min(inputSize, kMostInput) / 1e6) {}

    // Null when it needs too much.
    const GumboOutput* Parse(std::string_view html) {
        GumboOptions options = kGumboDefaultOptions;
        options.allocator = [](void* arena, std::size_t size) {
            return static_cast<Arena*>(arena)->Allocate(size);
        };
        options.deallocator = [](void*, void*) {};
        options.userdata = this;
        options.max_errors = 0;
        if (setjmp(m_exit) != 0)
            return nullptr;
        return gumbo_parse_with_options(&options, html.data(), html.size());
    }

private:
    static constexpr std::size_t kBlockSize = 256 << 10;
    static constexpr std::size_t kMostInput = 25'000'000; // more would fill the computer's memory

    static Seconds ThreadTime() {
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return Seconds(time.tv_sec + time.tv_nsec / 1e9);
    }

    // A busy machine must not cost a mail its layout, so the thread's own time counts. The clock is cheaper
    // to ask.
    bool IsOverdue() const {
        return std::chrono::steady_clock::now() - m_start > m_patience &&
               ThreadTime() - m_threadStart > m_patience;
    }

    void* Allocate(std::size_t size) {
        size = (size + 7) & ~std::size_t{7};
        if (size > m_bytesLeft || (++m_calls % 64 == 0 && IsOverdue()))
            std::longjmp(m_exit, 1);
        m_bytesLeft -= size;
        if (size > m_free) {
            m_free = std::max(size, kBlockSize);
            m_blocks.push_back(std::make_unique_for_overwrite<char[]>(m_free));
        }
        m_free -= size;
        return m_blocks.back().get() + m_free;
    }

    std::size_t m_bytesLeft;
    const Seconds m_patience;
    const std::chrono::steady_clock::time_point m_start = std::chrono::steady_clock::now();
    const Seconds m_threadStart = ThreadTime();
    std::vector<std::unique_ptr<char[]>> m_blocks;
    std::size_t m_free = 0; // at the front of the last block
    unsigned m_calls = 0;
    std::jmp_buf m_exit;
};

std::string TagOf(const GumboElement& element) {
    if (element.tag != GUMBO_TAG_UNKNOWN)
        return gumbo_normalized_tagname(element.tag);
    if (element.original_tag.length == 0 || element.original_end_tag.length == 0)
        return "unknown";
    const std::string name = TagNameAt({element.original_tag.data, element.original_tag.length});
    // A drawing that doesn't end with its own tag would take what follows it along. Gumbo ends any unknown
    // element by that tag, such as a "<path/>" within.
    if (name != TagNameAt({element.original_end_tag.data, element.original_end_tag.length}))
        return "unknown";
    return name == "sv9" ? "svg" : name == "mat9" ? "math" : name == "bod9" ? "div" : "unknown";
}

Node ToNode(const GumboElement& element) {
    Node node{TagOf(element)};
    for (unsigned i = 0; i < element.attributes.length; ++i) {
        const auto* attribute = static_cast<const GumboAttribute*>(element.attributes.data[i]);
        node.attributes.push_back({attribute->name, attribute->value});
    }
    return node;
}

std::optional<Document> TryParse(std::string_view html, std::size_t pageCount) {
    Arena arena(html.size(), pageCount);
    const GumboOutput* const output = arena.Parse(html);
    if (!output)
        return {};
    Document document;
    std::vector<std::pair<const GumboNode*, int>> waiting{{output->root, -1}}; // with their parents
    while (!waiting.empty()) {
        const auto [node, parent] = waiting.back();
        waiting.pop_back();
        if (node->type == GUMBO_NODE_ELEMENT) {
            const int index = Append(document, parent, ToNode(node->v.element));
            const GumboVector& children = node->v.element.children;
            for (unsigned i = children.length; i-- > 0;)
                waiting.emplace_back(static_cast<const GumboNode*>(children.data[i]), index);
        } else if (node->type == GUMBO_NODE_TEXT || node->type == GUMBO_NODE_WHITESPACE) {
            Append(document, parent, {"", node->v.text.text});
        }
    }
    Finish(document);
    return document;
}

Document ParsePage(std::string_view html, std::size_t pageCount) {
    std::string source = WithoutControls(html);
    RenameRiskyTags(source);
    if (auto document = TryParse(source, pageCount))
        return std::move(*document);
    // Parsed for its character references and its broken UTF-8.
    source = WithoutTags(source);
    if (auto document = TryParse(source, pageCount))
        return std::move(*document);
    return {{.tag = "html", .end = 2}, {.tag = "", .text = std::move(source), .parent = 0, .end = 2}};
}

} // namespace

Document ParseHtml(std::string_view html) {
    constexpr std::size_t kMostPages = 200;
    std::vector<std::string_view> pages;
    for (std::size_t end; (end = html.find(kNextPage)) != html.npos;) {
        pages.push_back(html.substr(0, end));
        html.remove_prefix(end + std::string_view(kNextPage).size());
    }
    pages.push_back(html);
    if (pages.size() > kMostPages) { // of one sender, whose text may hold the mark: others write around it
        const auto first = pages.begin() + kMostPages / 2, end = pages.end() - kMostPages / 2;
        *first = std::string_view(first->begin(), std::prev(end)->end());
        pages.erase(first + 1, end);
    }
    if (pages.size() == 1)
        return ParsePage(html, 1);
    Document all{{.tag = "html"}};
    for (const std::string_view page : pages) {
        const int offset = int(all.size());
        for (Node& node : ParsePage(page, pages.size())) {
            node.parent = node.parent < 0 ? 0 : node.parent + offset;
            node.end += offset;
            all.push_back(std::move(node));
        }
    }
    all.front().end = int(all.size());
    return all;
}

} // namespace Quote
