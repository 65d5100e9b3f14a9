#include "Postwerk/email/sync/intake/EMailBodyParser.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "Postwerk/email/protocol/EMailRecords.h"
#include "Postwerk/email/sync/intake/ReadingOrder.h"
#include "Postwerk/helper/MimeUtils.h"

#include <algorithm>
#include <functional>
#include <ranges>

namespace Varnu::PluginNS {

namespace {

using part_ptr_t = boost::shared_ptr<IEMailContentPart>;
using part_list_t = std::vector<emailContentPartInfo_t>;

constexpr std::string_view kNoContentMimeHeaderPrefix = "multipart/";
constexpr std::string_view kAlternativeStr = "multipart/alternative";
constexpr std::string_view kRelatedStr = "multipart/related";
// One mail could fill the calendar, which nobody empties again. What are more stay files.
constexpr int kMostInvitations = 10;

// The other forms of a newsletter or of a thumbs-up, which only some programs and watches show. They are no
// files.
bool IsSpecialForm(const part_ptr_t& part) {
    const std::string type = AsciiText::Lower(part->GetMIMEType());
    return type == "text/x-amp-html" || type == "text/watch-html" ||
           type == "text/vnd.google.email-reaction+json";
}

// Markdown and the like can be read as it stands. Whoever sends a file names it.
bool IsRareText(const emailContentPartInfo_t& entry) {
    return entry.type.starts_with("text/") && entry.type != kMimeCalendarString &&
           entry.part->GetFileName().empty() && !entry.part->IsAttachment();
}

void __HandleChildPart(const part_ptr_t& part, part_list_t& list, bool isRelated) {
    const std::string type = AsciiText::Lower(part->GetMIMEType());
    const bool isInvitation =
        type == kMimeCalendarString &&
        std::ranges::count(list, true, &emailContentPartInfo_t::isInvitation) < kMostInvitations;
    if (!type.starts_with(kNoContentMimeHeaderPrefix) || part->GetLength() > 0)
        list.push_back({part, type, isRelated, isInvitation});
    if (isInvitation && (part->IsAttachment() || !part->GetFileName().empty()))
        list.push_back({part, type});
    for (const part_ptr_t& child : part->GetChildren()) {
        if (type != kAlternativeStr || !IsSpecialForm(child))
            __HandleChildPart(child, list, isRelated || type == kRelatedStr);
    }
}

bool IsAlternative(const part_ptr_t& part) {
    return AsciiText::Lower(part->GetMIMEType()) == kAlternativeStr;
}

part_ptr_t ___FindAlertInChild(const part_ptr_t& part) {
    const auto children = part->GetChildren();
    if (const auto child = std::ranges::find_if(children, IsAlternative); child != children.end())
        return *child;
    for (const part_ptr_t& child : children) {
        if (const part_ptr_t found = ___FindAlertInChild(child))
            return found;
    }
    return nullptr;
}

part_ptr_t FindAlternative(const part_ptr_t& root) {
    return IsAlternative(root) ? root : ___FindAlertInChild(root);
}

struct texts_t {
    emailContentPartInfo_t html, plain;
    bool areAll = true;
    const emailContentPartInfo_t& Best() const { return html.part ? html : plain; }
};

using filter_t = std::function<bool(const part_ptr_t&)>;

texts_t __FindTextAndHtmlInList(const part_list_t& list, const filter_t& isText) {
    texts_t texts;
    for (const emailContentPartInfo_t& entry : list) {
        auto* const text = entry.type == kMimeHtmlString   ? &texts.html
                           : entry.type == kMimeTextString ? &texts.plain
                                                           : nullptr;
        if (!text || !isText(entry.part))
            continue;
        if (text->part)
            texts.areAll = false;
        else
            *text = entry;
    }
    return texts;
}

texts_t __FindTextAndHtml(const part_ptr_t& alternative) {
    part_list_t list;
    __HandleChildPart(alternative, list, false);
    texts_t texts = __FindTextAndHtmlInList(list, [](const auto&) { return true; });
    // Of several, the one that is to be read.
    emailContentPartInfo_t& best = texts.html.part ? texts.html : texts.plain;
    for (const part_ptr_t& shown : FindReadingOrder(alternative).shown) {
        if (AsciiText::Lower(shown->GetMIMEType()) != best.type)
            continue;
        best.part = shown;
        break;
    }
    return texts;
}

} // namespace

void CEMailBodyParser::Process() {
    if (!m_root)
        return;
    __HandleChildPart(m_root, m_parts, false);
    if (const part_ptr_t alternative = FindAlternative(m_root)) {
        const texts_t texts = __FindTextAndHtml(alternative);
        m_body = texts.Best();
        constexpr int kLongestWithoutWords = 4000;
        if (texts.areAll && texts.html.part && texts.html.part->GetLength() <= kLongestWithoutWords)
            m_otherForm = texts.plain;
        __Remove(texts.html.part);
        __Remove(texts.plain.part);
    }
    if (!m_body.part) {
        const auto hasNoName = [](const part_ptr_t& part) {
            return part->GetFileName().empty() || part->IsInline();
        };
        m_body = __FindTextAndHtmlInList(m_parts, hasNoName).Best();
        __Remove(m_body.part);
    }
    if (!m_body.part) { // better than none, but it stays a file
        const auto isPerhapsText = [this](const part_ptr_t& part) {
            return part == m_root || !part->IsAttachment();
        };
        m_body = __FindTextAndHtmlInList(m_parts, isPerhapsText).Best();
        if (const auto rare = std::ranges::find_if(m_parts, IsRareText);
            !m_body.part && rare != m_parts.end())
            m_body = *rare;
    } else if (!m_body.part->GetData()) { // what comes with its contents is the program's own mail
        __FindFurtherTexts();
    }
}

// Some programs write a text of its own behind each picture, and mailing lists and virus scanners write
// theirs below the mail.
void CEMailBodyParser::__FindFurtherTexts() {
    if (m_parts.empty())
        return;
    // What nobody reads through stays a file, as do parts without end.
    constexpr int kLongest = 1'000'000;
    constexpr std::size_t kMost = 200;
    const std::string bodyId = m_body.part->GetPartId();
    readingOrder_t order = FindReadingOrder(m_root);
    std::erase_if(order.shown, [&](const part_ptr_t& part) {
        return part->GetLength() > kLongest && !MimeUtils::IsImage(part->GetMIMEType()) &&
               part->GetPartId() != bodyId;
    });
    if (order.shown.size() > kMost) // of one sender: others write around him
        order.shown.erase(order.shown.begin() + kMost / 2, order.shown.end() - kMost / 2);
    part_list_t all;
    __HandleChildPart(m_root, all, false);
    const auto find = [&](const part_ptr_t& part) {
        return std::ranges::find(all, part->GetPartId(),
                                 [](const auto& entry) { return entry.part->GetPartId(); });
    };
    std::vector<part_list_t::iterator> shown; // from the first text to the last
    std::ranges::transform(order.shown, std::back_inserter(shown), find);
    const auto isText = [](const auto& entry) { return !MimeUtils::IsImage(entry->type); };
    // By those rules the body may be no text, as one with a file's name. Others may have written beside it
    // all the same, such as a company its warning.
    if (const auto body = find(m_body.part); std::ranges::find(shown, body) == shown.end()) {
        part_list_t forms;
        if (const part_ptr_t alternative = FindAlternative(m_root))
            __HandleChildPart(alternative, forms, false);
        std::erase_if(shown, [&](const auto& entry) {
            const bool isForm = std::ranges::any_of(forms, [&](const emailContentPartInfo_t& form) {
                return form.part->GetPartId() == entry->part->GetPartId();
            });
            if (isForm && isText(entry))
                order.otherForms.push_back(entry->part);
            return isForm;
        });
        shown.insert(std::ranges::lower_bound(shown, body), body);
    }
    shown.erase(shown.begin(), std::ranges::find_if(shown, isText));
    while (!shown.empty() && !isText(shown.back()))
        shown.pop_back();
    if (shown.size() < 2)
        return;

    m_body = *shown.front();
    if (m_body.part->GetPartId() != bodyId)
        m_otherForm = {};
    for (const auto& entry : shown | std::views::drop(1)) {
        entry->isRelated = true;
        entry->isFurtherText = isText(entry);
    }
    m_parts = std::move(all);
    __Remove(m_body.part);
    for (const part_ptr_t& part : order.otherForms)
        __Remove(part);
}

void CEMailBodyParser::__Remove(const part_ptr_t& chosen) {
    if (!chosen)
        return;
    const std::string id = chosen->GetPartId();
    const auto entry =
        std::ranges::find(m_parts, id, [](const auto& other) { return other.part->GetPartId(); });
    if (entry != m_parts.end())
        m_parts.erase(entry);
}

} // namespace Varnu::PluginNS
