/*
 * Holds, under one mutex, mail text that was fetched before anyone asked for it. Expect notes for
 * each mail which part is its text and how long it is; Choose takes such notes out, as the list of
 * parts to fetch in one go; Put stores what came, and Take hands a text over and drops it.
 * PutExpected goes straight from a note to a stored text when the parts are here already. Beside
 * this there are two single slots, one for the parts of a whole mail and one for a structure, each
 * valid for one shelf and UID.
 */
#include "platform/mailwire/account/TextStock.h"

#include <algorithm>

namespace Mailwire {

namespace {

using json11::Json;

constexpr std::size_t kMostExpected = 50000;
constexpr std::size_t kLargestText = 256 << 10;
constexpr std::size_t kMostAtOnce = 100;
constexpr std::size_t kMostBytesAtOnce = 2 << 20;
constexpr std::size_t kMostKept = 400;
constexpr std::size_t kMostBytesKept = 4 << 20;

// The header of the first part of this type that is no file.
const Json* FindText(const Json& part, const char* type) {
    // A missing key yields a null Json, so these lookups need no checks. The pointer returned
    // points into the mail's own Json and lives no longer than that.
    const Json& header = part["header"];
    const Json& contentType = header["content-type"];
    if (contentType["mime"].string_value() == type && contentType["name"].is_null() &&
        header["content-disposition"]["filename"].is_null())
        return &header;
    for (const Json& child : part["children"].array_items()) {
        if (const Json* found = FindText(child, type))
            return found;
    }
    return nullptr;
}

} // namespace

void TextStock::Expect(const Shelf& shelf, const Json::array& mails) {
    const std::lock_guard lock(m_mutex);
    auto& expected = m_expected[shelf];
    for (const Json& mail : mails) {
        // Plain text counts only when there is no HTML part. If the HTML is too long, the mail is
        // left out altogether.
        const Json* text = FindText(mail["body"], "text/html");
        if (!text && !(text = FindText(mail["body"], "text/plain")))
            continue;
        // A negative length turns into a huge size_t and fails this test; a missing one reads as 0
        // and passes.
        if (const auto size = static_cast<std::size_t>((*text)["length"].int_value()); size <= kLargestText)
            expected[static_cast<uint32_t>(mail["uid"].int_value())] = {(*text)["partid"].string_value(),
                                                                        size};
    }
    // The limit holds for all shelves together. With 30000 noted elsewhere and 25000 here, the sum
    // is 55000, so the other shelves go and these 25000 stay. Only if this shelf alone is too long
    // does it lose its lowest UIDs. Erasing other map entries leaves the reference `expected`
    // valid.
    std::size_t count = 0;
    for (const auto& [any, some] : m_expected)
        count += some.size();
    if (count > kMostExpected)
        std::erase_if(m_expected, [&](const auto& other) { return other.first != shelf; });
    while (expected.size() > kMostExpected)
        expected.erase(expected.begin());
}

void TextStock::PutExpected(const Shelf& shelf, uint32_t uid, std::vector<RawPart> parts) {
    std::string partId;
    {
        const std::lock_guard lock(m_mutex);
        // Extracting the note makes a second call for the same mail do nothing. The lock ends with
        // this block because Put locks the same mutex, which is not recursive.
        const auto expected = m_expected[shelf].extract(uid);
        if (!expected)
            return;
        partId = expected.mapped().partId;
    }
    const auto text = std::ranges::find_if(
        parts, [&](const RawPart& part) { return part.header["partid"].string_value() == partId; });
    if (text != parts.end())
        Put(shelf, uid, std::move(*text));
}

std::map<uint32_t, std::string> TextStock::Choose(const Shelf& shelf, uint32_t uid, std::size_t bytes) {
    const std::lock_guard lock(m_mutex);
    std::map<uint32_t, std::string> chosen;
    auto& expected = m_expected[shelf];
    // This mail's own text is being fetched by the caller, so it must not be chosen as well.
    expected.erase(uid);
    bytes = std::min(bytes, kMostBytesAtOnce);
    // The size is tested before a text is added, so the last one may exceed the limit by up to
    // kLargestText. The count limit also bounds texts noted with size 0.
    for (std::size_t size = 0; size < bytes && chosen.size() < kMostAtOnce && !expected.empty();) {
        // Takes the nearest UID below, and the nearest above only when none is left below. With 5,
        // 8 and 12 noted and uid 10, the order is 8, 5, 12.
        const auto newer = expected.lower_bound(uid);
        const auto next = newer == expected.begin() ? newer : std::prev(newer);
        size += next->second.size;
        chosen.emplace(next->first, next->second.partId);
        expected.erase(next);
    }
    return chosen;
}

void TextStock::Put(const Shelf& shelf, uint32_t uid, RawPart part) {
    const std::lock_guard lock(m_mutex);
    m_texts.push_back({shelf, uid, std::move(part)});
    std::size_t bytes = 0;
    for (const Text& text : m_texts)
        bytes += text.part.bytes.size();
    // The body subtracts the front's size before the loop's last clause pops it. A single part
    // above kMostBytesKept pushes out everything, itself included.
    for (; bytes > kMostBytesKept || m_texts.size() > kMostKept; m_texts.pop_front())
        bytes -= m_texts.front().part.bytes.size();
}

std::optional<RawPart> TextStock::Take(const Shelf& shelf, uint32_t uid, const std::string& partId) {
    const std::lock_guard lock(m_mutex);
    const auto text = std::ranges::find_if(m_texts, [&](const Text& text) {
        return text.uid == uid && text.shelf == shelf && text.part.header["partid"].string_value() == partId;
    });
    if (text == m_texts.end())
        return std::nullopt;
    RawPart part = std::move(text->part);
    m_texts.erase(text);
    return part;
}

TextStock::parts_t TextStock::PutWhole(const Shelf& shelf, uint32_t uid, std::vector<RawPart> parts) {
    const std::lock_guard lock(m_mutex);
    m_wholeShelf = shelf;
    m_wholeUid = uid;
    return m_whole = std::make_shared<const std::vector<RawPart>>(std::move(parts));
}

TextStock::parts_t TextStock::GetWhole(const Shelf& shelf, uint32_t uid) {
    const std::lock_guard lock(m_mutex);
    // Asking for another mail frees the slot; whoever still holds the pointer keeps the parts
    // alive.
    if (m_wholeShelf != shelf || m_wholeUid != uid)
        m_whole.reset();
    return m_whole;
}

void TextStock::PutStructure(const Shelf& shelf, uint32_t uid, const Json& structure) {
    const std::lock_guard lock(m_mutex);
    m_structureShelf = shelf;
    m_structureUid = uid;
    m_structure = structure;
}

Json TextStock::GetStructure(const Shelf& shelf, uint32_t uid) {
    const std::lock_guard lock(m_mutex);
    // With a uidValidity of 0 nothing tells whether the UID still means the same mail, so that
    // never matches.
    const bool isSame = shelf.uidValidity != 0 && m_structureShelf == shelf && m_structureUid == uid;
    return isSame ? m_structure : Json();
}

// Goes by the folder's name alone, whatever the uidValidity.
void TextStock::Forget(const std::string& folder) {
    const std::lock_guard lock(m_mutex);
    if (m_wholeShelf.folder == folder)
        m_whole.reset();
    if (m_structureShelf.folder == folder)
        m_structure = nullptr;
    std::erase_if(m_expected, [&](const auto& expected) { return expected.first.folder == folder; });
    m_texts.remove_if([&](const Text& text) { return text.shelf.folder == folder; });
}

} // namespace Mailwire
