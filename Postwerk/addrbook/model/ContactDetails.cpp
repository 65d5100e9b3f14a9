/*
 * Translates between a person's vCard and the details that the windows show. The constructor of
 * CContactCardText reads the card and fills gaps from the person; Write compares edited details
 * with those it read and lets CCardWriter change a copy of the card. The card and details that
 * were read stay as they are, so each Write starts from the same state. DefaultAddress uses the
 * same reading to choose an address.
 */
#include "Postwerk/addrbook/model/ContactDetails.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "Postwerk/addrbook/model/ContactPerson.h"
#include "libvcard/VCardHelper.h"

#include <boost/algorithm/string.hpp>

#include <regex>
#include <span>

namespace Varnu::PluginNS {
namespace {

using lvc4::VCard4;
using Property = VCard4::PropertyType;
using Parameter = VCard4::ParameterType;
using Details = contact_details_t;
using field_t = std::string Details::*;
using type_names_t = std::span<const char* const>;

// By the rows' types.
constexpr const char* kEmailTypes[] = {"", "home", "work"};
// A row stores its type as the index here, so "fax" is 3 and the order must stay as it is. Index 0
// also stands for a type that isn't listed.
constexpr const char* kPhoneTypes[] = {"", "cell", "work", "fax", "home"};

// The fields of the properties that have several; null for one that no window shows.
const std::vector<field_t> kName = {&Details::familyName, &Details::firstName, nullptr, nullptr, nullptr};
const std::vector<field_t> kOrganisation = {&Details::company, &Details::department};
// By position in the property: the null entries keep the later fields in place, so street is the
// third.
const std::vector<field_t> kPostal = {
    nullptr,          nullptr, &Details::street, &Details::city, &Details::province, &Details::postcode,
    &Details::country};

// A card may hold fewer fields than the list or more; the missing ones leave their details empty
// and the surplus is ignored.
void ReadFields(const VCard4& card, Property property, const std::vector<field_t>& fields, Details& details) {
    const auto values = CVCardHelper::GetPropertyFields(card, property);
    for (std::size_t i = 0; i < std::min(fields.size(), values.size()); ++i)
        if (fields[i])
            details.*fields[i] = values[i];
}

// Stricter than GetRank: only a PREF of exactly 1 counts, as this is the mark that the writer sets
// and removes.
bool HasDefaultMark(const VCard4::ContentLine& line) {
    return line.valueForParameter(Parameter::PREF) == "1";
}

// The lowest is the default. Version 4.0 numbers them from 1 to 100; telephones write "HOME;PREF",
// "TYPE=pref" or "TYPE=home,pref".
constexpr int kOldMark = 101, kNoMark = 102;

int GetRank(const VCard4::ContentLine& line) {
    if (const int rank = std::atoi(line.valueForParameter(Parameter::PREF).c_str()); rank > 0)
        return rank;
    // Only the part before the colon is searched, so a value can't pass for a mark.
    // "TEL;TYPE=home,pref:123" splits into tel, type, home and pref, and gives 101.
    const std::string text = AsciiText::Lower(line.toString());
    std::vector<std::string> words;
    boost::split(words, text.substr(0, text.find(':')), boost::is_any_of(";=,\""));
    return std::ranges::count(words, "pref") > 0 ? kOldMark : kNoMark;
}

// Cards write a day with or without dashes, its year and a time. What isn't a day stays as it is.
std::string ReadDay(const std::string& written) {
    static const std::regex form("(\\d{4}|--)-?(\\d\\d)-?(\\d\\d)(?:T|$)");
    std::smatch parts;
    // The match must begin at the first character. "19850412" becomes "1985-04-12", and both
    // "--0412" and "1604-04-12" become "04-12"; "1985-04" has no day and is returned as written.
    if (!std::regex_search(written, parts, form, std::regex_constants::match_continuous))
        return written;
    const std::string year = parts[1], day = parts.str(2) + "-" + parts.str(3);
    return year == "--" || year == "1604" ? day : year + "-" + day; // telephones write 1604 for no year
}

// Newer cards write a number as a link.
std::string ReadValue(const std::string& written) {
    return written.substr(boost::istarts_with(written, "tel:", std::locale::classic()) ? 4 : 0);
}

Details::rows_t ReadRows(const VCard4& card, Property property, type_names_t types) {
    Details::rows_t rows;
    const auto lines = card.contentLinesForProperty(property);
    // Starting at kOldMark keeps unmarked lines, at 102, from ever being the default. With ranks
    // 2, 1 and 102 only the second line is; two lines with the old mark both are. Lines beyond the
    // rows count as well, so the default may be one that isn't shown.
    int best = kOldMark;
    for (const auto& line : lines)
        best = std::min(best, GetRank(line));
    for (std::size_t i = 0; i < std::min(rows.size(), lines.size()); ++i) {
        const auto type =
            std::ranges::find(types, AsciiText::Lower(lines[i].valueForParameter(Parameter::TYPE)));
        // An unlisted type reads as 0. The writer sets TYPE only when this number changes, so the
        // card keeps its own word until the person picks another.
        rows[i] = {ReadValue(lines[i].propertyValue()), type == types.end() ? 0 : int(type - types.begin()),
                   GetRank(lines[i]) == best};
    }
    return rows;
}

// The card doesn't keep the order in which the first address was the one to write to.
void MarkFirstWithoutDefault(Details::rows_t& rows) {
    const auto isFilled = [](const Details::row_t& row) { return !row.value.empty(); };
    const auto isDefault = [&](const Details::row_t& row) { return isFilled(row) && row.isDefault; };
    // One address alone needs no mark, and a mark on an empty row doesn't count. With more than
    // one filled row the search below always finds its target.
    if (std::ranges::count_if(rows, isFilled) > 1 && std::ranges::none_of(rows, isDefault))
        std::ranges::find_if(rows, isFilled)->isDefault = true;
}

// Each step leaves a property alone that the card has and the person did not change.
class CCardWriter {
public:
    // The card is copied, but both sets of details are held by reference and must outlive the
    // writer.
    CCardWriter(const VCard4& card, const Details& before, const Details& now)
        : m_card(card)
        , m_before(before)
        , m_now(now) {}

    void Value(Property property, field_t field, const char* valueType = "") {
        // The second condition also stores an unchanged value that came from the person because
        // the card had none, such as a nickname.
        if (m_now.*field != m_before.*field || !m_card.hasContentLine(property))
            CVCardHelper::SetPropertyValue(m_card, property, m_now.*field, valueType);
    }

    void Fields(Property property, const std::vector<field_t>& fields) {
        // Starts from the card's own fields, so those with a null entry or beyond the list
        // survive. A name with two fields grows to five before the loop writes by index.
        auto values = CVCardHelper::GetPropertyFields(m_card, property);
        values.resize(std::max(values.size(), fields.size()));
        bool changed = !m_card.hasContentLine(property);
        for (std::size_t i = 0; i < fields.size(); ++i) {
            if (!fields[i])
                continue;
            changed |= m_now.*fields[i] != m_before.*fields[i];
            values[i] = m_now.*fields[i];
        }
        if (changed)
            CVCardHelper::SetPropertyFields(m_card, property, values);
    }

    // In the order of their values, and behind them the lines that had no row.
    void Rows(Property property, Details::rows_t Details::*rows, type_names_t types) {
        const auto old = m_card.contentLinesForProperty(property);
        // Equal rows are still written if the card has no such line, since they may have been
        // filled from the person's addresses.
        if (m_now.*rows == m_before.*rows && !old.empty())
            return;
        std::map<std::string, VCard4::ContentLine> byValue;
        for (std::size_t i = 0; i < Details::kRows; ++i) {
            const auto& row = (m_now.*rows)[i];
            if (row.value.empty())
                continue;
            // A row without a line of its own is compared with an empty one, so its value and type
            // are written even if the person changed nothing.
            const auto before = i < old.size() ? (m_before.*rows)[i] : Details::row_t();
            auto line = i < old.size() ? old[i] : VCard4::ContentLine(property, "", "", false);
            if (row.value != before.value) {
                line.setPropertyValue(AsciiText::Lower(row.value));
                line.addParameter(Parameter::VALUE, ""); // it is no link any more
            }
            if (row.type != before.type)
                line.addParameter(Parameter::TYPE, types[row.type]);
            // Compared with the line rather than the earlier row: a default known only by the old
            // "pref" gets a PREF of 1 when the rows are rewritten, while a lesser rank such as 5
            // stays on a row that isn't the default.
            if (row.isDefault != HasDefaultMark(line))
                line.addParameter(Parameter::PREF, row.isDefault ? "1" : "");
            // The map sorts the lines and merges rows whose values differ only in case; the later
            // row wins.
            byValue.insert_or_assign(AsciiText::Lower(row.value), line);
        }
        std::vector<VCard4::ContentLine> lines;
        for (const auto& [value, line] : byValue)
            lines.push_back(line);
        // With six old lines, the four rows replace the first four and the last two are added
        // unchanged.
        if (old.size() > Details::kRows)
            lines.insert(lines.end(), old.begin() + Details::kRows, old.end());
        m_card.replaceContentLines(property, lines);
    }

    std::string ToText() const { return m_card.toString(); }

private:
    VCard4 m_card;
    const Details &m_before, &m_now;
};

} // namespace

CContactCardText::CContactCardText(const CContactPerson& person) {
    m_card.loadFromString(person.GetExtInfo());
    const auto value = [this](Property property) { return CVCardHelper::GetPropertyValue(m_card, property); };
    Details& details = m_details;
    ReadFields(m_card, Property::N, kName, details);
    ReadFields(m_card, Property::ORG, kOrganisation, details);
    ReadFields(m_card, Property::ADR, kPostal, details);
    details.nickName = value(Property::NICKNAME);
    // Only the first letter is looked at, so text behind it doesn't matter. Any other letter shows
    // as empty, and the card keeps it as long as the person doesn't choose one.
    if (const std::string gender = value(Property::GENDER).substr(0, 1); gender == "M" || gender == "F")
        details.gender = gender;
    details.birthday = ReadDay(value(Property::BDAY));
    details.title = value(Property::TITLE);
    details.note = value(Property::NOTE);
    details.emails = ReadRows(m_card, Property::EMAIL, kEmailTypes);
    details.phones = ReadRows(m_card, Property::TEL, kPhoneTypes);

    // The person's name steps in only if both parts are missing; a card with just a family name
    // stays that way.
    if (details.familyName.empty() && details.firstName.empty())
        details.firstName = person.GetName();
    if (details.nickName.empty())
        details.nickName = person.GetNickName();
    // These rows have no lines in the card yet, so the next Write adds them. The first address
    // becomes the default.
    if (details.emails[0].value.empty())
        for (std::size_t i = 0; i < std::min(details.emails.size(), person.GetAddressList().size()); ++i)
            details.emails[i] = {person.GetAddressList()[i], 0, i == 0};
}

std::string CContactCardText::Write(const contact_details_t& details) const {
    Details now = details;
    // Compared before marking, so saving without a change to the addresses doesn't add a default
    // to the card.
    if (now.emails != m_details.emails)
        MarkFirstWithoutDefault(now.emails);
    CCardWriter writer(m_card, m_details, now);
    writer.Rows(Property::EMAIL, &Details::emails, kEmailTypes);
    // The day may be "04-12" or any wording that ReadDay left alone, so it is declared as text.
    writer.Value(Property::BDAY, &Details::birthday, "text");
    writer.Rows(Property::TEL, &Details::phones, kPhoneTypes);
    writer.Fields(Property::N, kName);
    writer.Value(Property::NICKNAME, &Details::nickName);
    writer.Value(Property::GENDER, &Details::gender);
    writer.Fields(Property::ORG, kOrganisation);
    writer.Value(Property::TITLE, &Details::title);
    writer.Fields(Property::ADR, kPostal);
    writer.Value(Property::NOTE, &Details::note);
    return writer.ToText();
}

std::string DefaultAddress(const CContactPerson& person) {
    const auto& addresses = person.GetAddressList();
    // The list must not be empty, because front() is called on it below.
    if (addresses.size() > 1) { // else its vCard, which may hold a photo, needn't be read
        auto rows = CContactCardText(person).GetDetails().emails;
        // Stable, so rows without the mark keep the card's order behind the marked ones. An
        // address that the person doesn't have is passed over, and if none fits, the person's
        // first address is returned.
        std::ranges::stable_partition(rows, &Details::row_t::isDefault);
        for (const auto& row : rows)
            if (const std::string address = AsciiText::Lower(row.value); person.IsContains(address))
                return address;
    }
    return addresses.front();
}

} // namespace Varnu::PluginNS
