/*
 * Turns addresses, subjects, summaries and times into short texts for the rows of a list. Text
 * from mails passes through OneLine, which bounds its length and takes out line breaks. Names
 * builds the list of people in up to two passes: it first lists them in the given order and, if
 * they are too many or too wide, again with the known ones moved forward and long names cut.
 * FirstOnes, Name and CutTo do the parts, and Listed joins them.
 */
#include "Postwerk/email/ui/list/RowText.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "Postwerk/helper/AddressText.h"
#include "Postwerk/helper/ReaderName.h"
#include "Postwerk/helper/ShortName.h"

#include <boost/algorithm/string/trim.hpp>
#include <unicode/uchar.h>

#include <algorithm>

namespace Varnu::PluginNS::RowText {
namespace {

constexpr std::size_t kLongestLine = 250;
constexpr std::size_t kMostNames = 3;
constexpr std::size_t kRoom = 25; // letters that the narrowest row has for names
constexpr int kWideRow = 401;

bool BreaksLine(wchar_t c) {
    return c < L' ' || c == 0x85 || c == 0x2028 || c == 0x2029;
}

std::wstring Name(const EMailAddressMetaInfo& person, const std::string& ownAddress, bool whole,
                  const short_name_t& shortName) {
    // Compared by address, so the name that a mail gives to the reader doesn't matter.
    if (person.GetEMail() == ownAddress)
        return LangUtils::GetMText("me");
    // A name that is itself an address is cut at its last @ sign before it is shortened.
    std::wstring name = OneLine(person.GetDisplayName());
    if (IsAddress(name) && IsOneAddress(Utf8(name)))
        name.erase(name.rfind(L'@'));
    if (!whole)
        name = shortName ? Wide(shortName(Utf8(name), person.GetEMail())) : ShortName(name);
    // Tests the shortened name, since that is what the row would show. On a match the address
    // stands there instead.
    return NamesReader(Utf8(name)) ? OneLine(person.GetEMail()) : name;
}

// One more than are named, when there are more.
std::vector<EMailAddressMetaInfo> FirstOnes(const std::vector<EMailAddressMetaInfo>& people) {
    std::vector<EMailAddressMetaInfo> distinct;
    // The first entry of an address wins. Six different people give four entries, and the fourth
    // only makes Listed add the dots.
    for (const EMailAddressMetaInfo& person : people)
        if (distinct.size() <= kMostNames &&
            !std::ranges::count(distinct, person.GetEMail(), &EMailAddressMetaInfo::GetEMail))
            distinct.push_back(person);
    return distinct;
}

// In narrow letters; East Asian ones are twice as wide.
std::size_t WidthOf(const std::wstring& text) {
    return text.size() + std::ranges::count_if(text, [](wchar_t c) {
               const int width = u_getIntPropertyValue(c, UCHAR_EAST_ASIAN_WIDTH);
               return width == U_EA_WIDE || width == U_EA_FULLWIDTH;
           });
}

std::wstring CutTo(std::size_t room, std::wstring name) {
    if (WidthOf(name) <= room)
        return name;
    // Goes one below the room to leave a place for the ellipsis: with room 5, "Alexander" becomes
    // "Alex" and the ellipsis.
    while (WidthOf(name) >= room)
        name.pop_back();
    return name + L'\u2026';
}

std::wstring Listed(const std::vector<EMailAddressMetaInfo>& people, const std::string& ownAddress,
                    const short_name_t& shortName, std::size_t roomOfOne = std::wstring::npos) {
    std::wstring names;
    for (std::size_t i = 0; i < people.size(); ++i) {
        const std::wstring name =
            i < kMostNames ? Name(people[i], ownAddress, people.size() == 1, shortName) : L"...";
        // The last name that is written out is never cut here, nor are the dots. With the default
        // room, none is.
        const bool isLast = i + 1 >= std::min(people.size(), kMostNames);
        names += (i ? L", " : L"") + (isLast ? name : CutTo(roomOfOne, name));
    }
    return names;
}

} // namespace

std::wstring OneLine(const std::wstring& text) {
    std::wstring line = text.substr(0, kLongestLine);
    std::ranges::replace_if(line, BreaksLine, L' ');
    // Runs after the breaks have become blanks, so that two empty lines between words shrink to
    // one blank.
    line.erase(
        std::unique(line.begin(), line.end(), [](wchar_t a, wchar_t b) { return a == b && b == L' '; }),
        line.end());
    return boost::trim_copy(line);
}

std::wstring OneLine(const std::string& utf8) {
    // A UTF-8 letter has at most 4 bytes, so 1000 bytes hold at least 250 whole ones. A letter
    // split by the cut lies behind those that the other overload keeps.
    return OneLine(CCodecConvertHelper::Utf8ToUnicode(utf8.substr(0, 4 * kLongestLine)));
}

std::wstring Subject(const std::string& topic) {
    if (topic.empty())
        return LangUtils::GetMText("No Subject");
    return OneLine(boost::trim_copy_if(topic, [](char c) { return c == '"' || c == '\''; }));
}

std::wstring Summary(const std::string& summary) {
    if (summary.empty())
        return LangUtils::GetMText("loading...");
    return summary == " " ? LangUtils::GetMText("No content") : OneLine(summary);
}

std::wstring Time(int time, int rowWidth) {
    return TimeHelper::GetTimeReadableString(time, rowWidth >= kWideRow);
}

std::wstring Names(std::vector<EMailAddressMetaInfo> people, const std::string& ownAddress,
                   const std::function<bool(const std::string& address)>& isKnown,
                   const short_name_t& shortName, std::size_t taken) {
    const auto first = FirstOnes(people);
    const std::wstring names = Listed(first, ownAddress, shortName);
    const bool fits = WidthOf(names) + taken <= kRoom;
    // Past this point there are at least two people, so the first can stay in place while the rest
    // are reordered.
    if (!isKnown || first.size() < 2 || (first.size() <= kMostNames && fits))
        return names;
    // The first one wrote the words that the row shows.
    std::stable_partition(people.begin() + 1, people.end(),
                          [&](const auto& person) { return isKnown(person.GetEMail()); });
    constexpr std::size_t kLeast = 5, kComma = 2;
    // With nothing taken, (25 - 2) / 2 gives 11 letters. With 20 taken it would be 1, and kLeast
    // raises it to 5.
    const std::size_t half = (kRoom - std::min(taken + kComma, kRoom)) / 2; // the next one is in sight, too
    // More than three people whose names fit are only reordered, not cut.
    return Listed(FirstOnes(people), ownAddress, shortName,
                  fits ? std::wstring::npos : std::max(half, kLeast));
}

} // namespace Varnu::PluginNS::RowText
