/*
 * Turns vCard files into persons that can be added to the book. A file's text is cut into cards,
 * and each card is measured, parsed, and asked for its addresses and then its names, which are
 * checked against those addresses. One set of addresses spans all files, so the order of paths and
 * cards decides who keeps a shared address. A card ends as a person or in one of three counts, and
 * a file that gives no card is listed as refused.
 */
#include "Postwerk/addrbook/model/VCardImport.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/helper/AddressText.h"
#include "libvcard/VCardHelper.h"
#include "libvcard/libVCard/Charset.h"
#include "platform/mailwire/record/AddressLook.h"

#include <boost/algorithm/string/predicate.hpp>
#include <boost/algorithm/string/trim.hpp>

#include <algorithm>
#include <functional>

namespace Varnu::PluginNS {
namespace {

using Property = lvc4::VCard4::PropertyType;

constexpr std::string_view kBegin = "begin:vcard", kEnd = "end:vcard", kSpace = " \t\r\n",
                           kByteOrderMark = "\xEF\xBB\xBF";

// None unless the text begins with a card. The same words within a line, a note's for example, begin none.
std::vector<std::string> CutIntoCards(std::string_view text) {
    if (text.starts_with(kByteOrderMark))
        text.remove_prefix(kByteOrderMark.size());
    // In a blank text nothing is found, and min turns that into the whole length, so that an empty
    // text is left.
    text.remove_prefix(std::min(text.find_first_not_of(kSpace), text.size()));
    // Places found in this copy are used to cut the text itself, so both must have the same
    // length.
    const std::string lower = AsciiText::Lower(text); // some programs write all names small
    std::vector<std::string> cards;
    // At the end of the text the empty rest doesn't match, which ends the loop.
    for (std::size_t begin = 0, next = 0; lower.compare(begin, kBegin.size(), kBegin) == 0; begin = next) {
        std::string_view card;
        do {
            // The search starts one past the last find, so a card never finds its own beginning.
            next = std::min(lower.find(kBegin, next + 1), lower.size());
            card = text.substr(begin, next - begin);
            if (card.ends_with(kByteOrderMark)) // of files that were put together
                card.remove_suffix(kByteOrderMark.size());
            // The next card counts only at a line's start or right after a finished card. In
            // "begin:vcard\nnote:begin:vcard" the second find, at 17, follows a colon and the card
            // so far ends in "note:", so the search goes on.
            card = card.substr(0, card.find_last_not_of(kSpace) + 1);
        } while (next < lower.size() && lower[next - 1] != '\n' &&
                 !std::string_view(lower).substr(begin, card.size()).ends_with(kEnd));
        cards.emplace_back(card);
    }
    return cards;
}

// Whether its texts or its lines are more than any window could show in time. Pictures and keys may be large.
bool IsEndless(std::string_view card) {
    constexpr std::size_t kMostText = 200'000, kMostLines = 2'000;
    std::size_t text = 0, lines = 0;
    for (bool isData = false; !card.empty();) {
        // A last line without a line break is taken whole: min gives size - 1, and the 1 is added
        // again.
        const std::string_view line = card.substr(0, std::min(card.find('\n'), card.size() - 1) + 1);
        card.remove_prefix(line.size());
        if (kSpace.find(line.front()) == kSpace.npos && line.find(':') != line.npos) { // none that goes on
            // "item1.PHOTO;TYPE=x:" gives the head "item1.photo" and the name "photo". Without a
            // dot, npos + 1 is 0 and the whole head is the name. Lines that go on keep isData from
            // the line that began them.
            const std::string head = AsciiText::Lower(line.substr(0, line.find_first_of(":;")));
            const std::string name = head.substr(head.find('.') + 1);
            isData = name == "photo" || name == "logo" || name == "sound" || name == "key";
            ++lines;
        }
        text += isData ? 0 : line.size();
    }
    return text > kMostText || lines > kMostLines;
}

// In "To" a name stands alone, so none may pass for the address of somebody else.
std::string HonestName(const std::string& name, const std::vector<std::string>& addresses) {
    // The addresses must not be empty, as the first is read below. A name that equals one of the
    // card's own addresses, in whatever case, may stay.
    const std::string plain = Mailwire::WithPlainSigns(PlainName(name));
    const bool isOwn = std::ranges::any_of(
        addresses, [&](const auto& own) { return boost::iequals(own, plain, std::locale::classic()); });
    return isOwn ? plain : Mailwire::WithoutOtherAddresses(plain, addresses.front());
}

// Tries the full name, then the first two fields of N, and takes the first that isn't empty once
// checked. If neither is left, the part of the first address before the "@" serves.
std::string NameOf(const lvc4::VCard4& card, const std::vector<std::string>& addresses) {
    const auto parts = CVCardHelper::GetPropertyFields(card, Property::N);
    for (const std::string& name : {CVCardHelper::GetPropertyValue(card, Property::FN),
                                    parts.size() < 2 ? "" : parts[0] + " " + parts[1]})
        if (std::string honest = HonestName(name, addresses); !honest.empty())
            return honest;
    return addresses.front().substr(0, addresses.front().find('@'));
}

} // namespace

vcard_import_t ReadVCardFiles(const std::vector<std::wstring>& paths) {
    vcard_import_t found;
    std::unordered_set<std::string> taken;
    for (const std::wstring& path : paths) {
        auto texts = CutIntoCards(lvc4::FileToUtf8(FileContentHelper::Load(path)));
        if (texts.empty())
            found.refusedFiles.push_back(path);
        for (std::string& text : texts) {
            // Measured before it is parsed, so an endless card costs no parsing.
            if (IsEndless(text)) {
                ++found.endlessCards;
                continue;
            }
            lvc4::VCard4 card;
            card.loadFromString(text);
            auto addresses = CVCardHelper::GetPropertyValues(card, Property::EMAIL);
            for (std::string& address : addresses)
                address = Mailwire::WithoutDisguise(boost::trim_copy(address, std::locale::classic()));
            // Sorted out after the trimming above, so spaces around an address don't cost it its
            // place.
            std::erase_if(addresses, std::not_fn(IsOneAddress));
            if (addresses.empty()) {
                ++found.cardsWithoutAddress;
                continue;
            }
            // Both names are checked against all addresses of the card, also those that an earlier
            // card keeps.
            new_person_t person{
                NameOf(card, addresses),
                HonestName(CVCardHelper::GetPropertyValue(card, Property::NICKNAME), addresses),
                std::move(text),
                0,
                {}};
            // Addresses are compared and kept in small letters. If one card has A@x and a later
            // one a@x and b@x, the later person gets only b@x; with a@x alone it would be counted
            // as known.
            for (const std::string& address : addresses)
                if (const auto [key, isNew] = taken.insert(AsciiText::Lower(address)); isNew)
                    person.addresses.insert(*key);
            if (person.addresses.empty())
                ++found.cardsOfKnownAddresses;
            else
                found.persons.push_back(std::move(person));
        }
    }
    return found;
}

} // namespace Varnu::PluginNS
