#include "Postwerk/email/ui/editor/address/RecipientText.h"

#include "DllUIWrapper/helper/format/NameText.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "Postwerk/helper/AddressText.h"
#include "platform/mailwire/record/AddressLook.h"

#include <boost/algorithm/string.hpp>
#include <boost/lexical_cast/try_lexical_convert.hpp>
#include <boost/make_shared.hpp>

namespace Varnu::PluginNS::RecipientText {
namespace {

constexpr char kQuotedSemicolon = '\x1f'; // stands for one while the list is split
constexpr std::string_view kLabelPrefix = "label:";
constexpr std::string_view kCommas[] = {",", "，", "、"};

// The beginning of an address that follows a comma, as in "ben, cleo@example.org"; who stands before it is
// another recipient. Nothing where a name comes between, as in "Lee, Ben ben@example.org".
std::string TakeAfterComma(std::string& beforeAtSign, std::size_t groupName) {
    std::size_t end = 0, start = 0;
    for (const std::string_view comma : kCommas)
        if (const auto at = beforeAtSign.rfind(comma); at != beforeAtSign.npos && at >= start) {
            end = at;
            start = at + comma.size();
        }
    std::string address = boost::trim_left_copy(beforeAtSign.substr(start));
    if (start <= groupName || address.empty() || address.find_first_of(" \t\r\n<\"") != address.npos)
        return {};
    beforeAtSign.resize(end);
    return address;
}

// Whether a comma ends the text, which goes then. In front of a quoted name or a bracket it ends a recipient.
bool TakeCommaOff(std::string& text) {
    const std::string_view trimmed(text.data(), text.find_last_not_of(" \t\r\n") + 1);
    const auto comma = std::ranges::find_if(kCommas, [&](auto sign) { return trimmed.ends_with(sign); });
    if (comma == std::end(kCommas))
        return false;
    text.resize(trimmed.size() - comma->size());
    return true;
}

// Whether a line ends with an address like "ann.x.test", as in a column of them. It's not the name of whoever
// stands in the next line.
bool LacksAtSign(const std::string& text) {
    const std::string line = boost::trim_right_copy(text);
    const std::string word = line.substr(line.find_last_of(" \t\r\n\"<") + 1);
    const auto point = word.rfind('.');
    return point != word.npos && point > 0 && word.size() > point + 2 &&
           boost::all(word.substr(point + 1), boost::is_lower(std::locale::classic()));
}

// Where the name of the address in the brackets stands, which may be "ann.lee".
bool IsBeforeBracket(const std::string& text, std::size_t at) {
    const auto next = text.find_first_not_of(" \t\r\n", at);
    return next != text.npos && text[next] == '<';
}

// Whether the line has named somebody before, and the next begins with an address, as in a table of
// "ann@x.test,Ann Lee". What stands at its end is not the name of whoever comes next.
bool EndsTableRow(const std::string& text, std::size_t lineEnd, const std::string& part) {
    const std::string_view before = std::string_view(text).substr(0, lineEnd);
    const std::string_view line = before.substr(before.find_last_of("\r\n") + 1);
    const auto next = std::min(text.find_first_not_of(" \t\r\n", lineEnd), text.size());
    const std::string word = text.substr(next, text.find_first_of(" \t\r\n,;", next) - next);
    return line.find('@') != line.npos && part.find('@') == part.npos && word.find('@') != word.npos &&
           !word.starts_with('<');
}

// One text for each recipient of the list, without the names of its groups.
std::vector<std::string> Split(const std::string& text) {
    std::vector<std::string> parts;
    std::string part;
    std::size_t groupName = 0;                                 // its length at the start of the part
    bool quoted = false, hasAddress = false, isClosed = false; // by a ">" behind its address
    bool isBlank = true;
    const auto finish = [&](bool bySeparator) {
        if (hasAddress || (bySeparator && boost::all(part.substr(groupName), boost::is_space())))
            part.erase(0, groupName);
        if (!boost::all(part, boost::is_space()))
            parts.push_back(part);
        part.clear();
        groupName = 0;
        hasAddress = isClosed = false;
        isBlank = true;
    };
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char character = text[i];
        // A comma may also belong to a name.
        const bool endsAtComma = hasAddress || isBlank;
        if (!quoted && (character == '\r' || character == '\n') &&
            ((LacksAtSign(part) && !IsBeforeBracket(text, i)) || EndsTableRow(text, i, part))) {
            finish(true);
            continue;
        }
        if (const auto comma = std::string_view(text).substr(i, 3);
            !quoted && endsAtComma && (comma == "，" || comma == "、")) {
            finish(true);
            i += comma.size() - 1;
            continue;
        }
        if (!quoted &&
            (character == ';' || (endsAtComma && std::string_view(",\r\n").find(character) != text.npos))) {
            finish(true);
            continue;
        }
        if (isClosed && character != '>' && !std::isspace(static_cast<unsigned char>(character)))
            finish(true);
        if (!quoted && (character == '"' || character == '<') && TakeCommaOff(part))
            finish(true);
        if (!quoted && character == '@' && !hasAddress)
            if (std::string address = TakeAfterComma(part, groupName); !address.empty()) {
                finish(true);
                part = std::move(address);
            }
        part += character == ';' ? kQuotedSemicolon : character;
        isBlank = isBlank && std::string_view(" \t\r\n").find(character) != std::string_view::npos;
        if (character == '"')
            quoted = !quoted;
        else if (quoted && character == '\\' && i + 1 < text.size() && text[i + 1] != ';')
            part += text[++i];
        else if (!quoted && character == '@')
            hasAddress = true;
        else if (!quoted && character == ':' && !groupName && part.find('@') == part.npos)
            groupName = part.size();
        else if (!quoted && character == '>')
            isClosed = hasAddress;
    }
    finish(false);
    return parts;
}

std::string Unquote(std::string name) {
    boost::trim(name);
    std::ranges::replace(name, kQuotedSemicolon, ';');
    if (name.size() < 2 || !name.starts_with('"') || !name.ends_with('"'))
        return name;
    std::string plain;
    for (std::size_t i = 1; i + 1 < name.size(); ++i)
        plain += name[name[i] == '\\' ? ++i : i];
    return plain;
}

// Those of a sentence from which an address was copied, as in "Ann (ann@example.org).", or in which some
// programs show an address that has no name.
std::string WithoutMarks(std::string address) {
    using namespace std::string_view_literals;
    for (const auto mark : {"("sv, "["sv, "（"sv, "'"sv})
        if (address.starts_with(mark))
            address.erase(0, mark.size());
    for (const auto mark :
         {"."sv, "!"sv, "?"sv, "。"sv, ")"sv, "]"sv, "）"sv, "."sv, "'"sv}) // in this order, from the end
        if (address.ends_with(mark))
            address.resize(address.size() - mark.size());
    return address;
}

// Of any alphabet. The number of a pasted item names nobody.
bool HasLetter(const std::string& name) {
    return std::ranges::any_of(name, [](unsigned char sign) { return std::isalpha(sign) || sign >= 0x80; });
}

// As in "ann@x.test and bob@x.test". Who sees "and" among the recipients takes it out, and Bob with it.
bool IsJoiningWord(const std::string& name) {
    const bool isSmall = !name.empty() && std::islower(static_cast<unsigned char>(name.front()));
    return name.find(' ') == name.npos && (isSmall || Wide(name).size() == 1);
}

// As in "ann@x.test (Ann Lee)". Nobody where it isn't one address.
smtpAddress_t ReadNameBehind(const std::string& text) {
    const auto bracket = std::min(text.find('('), text.size());
    const std::string address = boost::trim_copy(text.substr(0, bracket));
    if (!IsAddress(address) || !text.ends_with(')') || text.find('@', bracket) != text.npos)
        return {};
    const std::string name = boost::trim_copy(text.substr(bracket + 1, text.size() - bracket - 2));
    return {HasLetter(name) ? name : address, address};
}

// Names and addresses with only blanks between them, as a table gives them. None when one can't be read.
std::vector<smtpAddress_t> ReadWords(const std::string& text) {
    if (const smtpAddress_t named = ReadNameBehind(text); !named.address.empty())
        return {named};
    std::vector<std::string> words;
    boost::split(words, boost::replace_all_copy(text, "(", " ("), boost::is_space(),
                 boost::token_compress_on);
    for (std::string& word : words)
        if (word.find('@') != word.npos)
            word = WithoutMarks(std::move(word));
    if (!IsAddress(words.back()))
        return {};
    std::vector<smtpAddress_t> recipients;
    std::string name;
    for (const std::string& word : words) {
        if (IsAddress(word)) {
            const std::string before = std::exchange(name, "");
            const bool isNamed = HasLetter(before) && !IsJoiningWord(before);
            recipients.push_back({isNamed ? Unquote(before) : word, word});
        } else if (word.find('@') != word.npos) {
            return {};
        } else {
            name += (name.empty() ? "" : " ") + word;
        }
    }
    return recipients;
}

// Whether somebody would get no mail, whose address has become a part of this recipient's.
bool HidesAnother(const smtpAddress_t& recipient) {
    const auto& [name, address] = recipient;
    return !IsOneMailbox(address) || (name != address && name.find('@', name.find('<')) != name.npos);
}

bool IsQuoted(const std::string& name) {
    std::size_t end = 1;
    while (end < name.size() && name[end] != '"')
        end += name[end] == '\\' ? 2 : 1;
    return name.starts_with('"') && end + 1 == name.size();
}

// As in "ann@example.org Bob <bob@example.org>" or "Ann (ann@example.org) and Bob <bob@example.org>". A name
// that holds another address for good is quoted.
bool NamesAnother(const smtpAddress_t& recipient) {
    static const std::wstring signs =
        L" \t\r\n<>()[]{}\"',;:/|=&·•（）【】「」《》„“”‚‘’«»" + std::wstring(1, kQuotedSemicolon);
    const std::string name = boost::trim_copy(recipient.name);
    std::vector<std::wstring> words;
    boost::split(words, Wide(name), boost::is_any_of(signs));
    return !IsQuoted(name) && std::ranges::any_of(words, [&](const std::wstring& word) {
        const std::string address =
            Mailwire::WithPlainHost(Utf8(boost::trim_copy_if(word, boost::is_any_of(L".!?。-*"))));
        return IsAddress(address) && !boost::iequals(address, recipient.address);
    });
}

// Nobody when a part of the text can't be read.
std::vector<smtpAddress_t> ReadPart(const std::string& text) {
    CEMailAddressListCheck check;
    check.SetAddressListString(text);
    std::vector<boost::shared_ptr<smtpAddress_t>> read;
    check.GetResult(read);
    // A name before the address may begin with any letter, or with a quotation mark.
    const smtpAddress_t whole = read.empty() ? smtpAddress_t{text, text} : *read.front();
    if (whole.name != whole.address && NamesAnother(whole))
        return {};
    const auto recipients = whole.name == whole.address
                                ? ReadWords(boost::trim_copy(whole.address))
                                : std::vector{smtpAddress_t{Unquote(whole.name), whole.address}};
    return std::ranges::any_of(recipients, HidesAnother) ? std::vector<smtpAddress_t>() : recipients;
}

// The host may be written in the letters of its language. Mail bears the form that computers have for it. An
// address without a name stays in sight then, as such a letter can pass for another.
std::vector<smtpAddress_t> ReadPartWithAnyHost(const std::string& text) {
    auto recipients = ReadPart(text);
    if (!recipients.empty())
        return recipients;
    const std::string trimmed = boost::trim_copy(text);
    recipients = ReadPart(Mailwire::WithPlainHost(trimmed));
    if (recipients.size() == 1 && recipients.front().name == recipients.front().address)
        recipients.front().name = trimmed;
    return recipients;
}

// Other programs put some around an address that is copied there.
std::string WithoutUnseenSigns(const std::string& text) {
    std::string plain = WithoutTurns(text);
    for (const char* blank : {"\u00a0", "\u2002", "\u2003", "\u3000"}) // the last by East Asian keyboards
        boost::replace_all(plain, blank, " ");
    for (const char* sign : {"\u200b", "\u2060", "\ufeff"})
        boost::erase_all(plain, sign);
    return plain;
}

recipient_ptr ReadLabel(const std::string& text) {
    const auto colon = text.find(':', kLabelPrefix.size());
    int id = 0;
    if (!boost::istarts_with(text, kLabelPrefix) || colon == text.npos ||
        !boost::conversion::try_lexical_convert(text.substr(kLabelPrefix.size(), colon - kLabelPrefix.size()),
                                                id))
        return nullptr;
    const auto label = boost::make_shared<CDraftAddressMetaInfo>();
    label->SetLabelInfo(id, text.substr(colon + 1), {});
    return label;
}

smtpAddress_t ReadLoosely(const std::string& text) {
    std::vector<std::string> pieces;
    boost::split(pieces, text, boost::is_any_of("<>"));
    const auto address = std::ranges::find_if(pieces.rbegin(), pieces.rend(), [](const std::string& piece) {
        return piece.find('@') != piece.npos;
    });
    return {&*address == &pieces.front() ? "" : Unquote(pieces.front()), boost::trim_copy(*address)};
}

} // namespace

typed_t ReadTyped(const std::string& text) {
    using namespace std::string_view_literals;
    std::string plain = boost::ierase_all_copy(WithoutUnseenSigns(text), "mailto:"); // of a copied link
    // As Chinese keyboards write them. A name with such an at sign would pass for the address.
    for (const auto& [wide, sign] : {std::pair{"；"sv, ";"sv}, {"＠"sv, "@"sv}, {"﹫"sv, "@"sv}})
        boost::replace_all(plain, wide, sign);
    const auto parts = Split(plain);
    typed_t typed;
    for (auto part = parts.begin(); part != parts.end(); ++part) {
        const auto recipients = ReadPartWithAnyHost(*part);
        if (recipients.empty()) {
            typed.rest = boost::join(boost::make_iterator_range(part, parts.end()), ";");
            break;
        }
        typed.recipients.insert(typed.recipients.end(), recipients.begin(), recipients.end());
    }
    std::ranges::replace(typed.rest, kQuotedSemicolon, ';');
    return typed;
}

std::string ForDrag(const CDraftAddressMetaInfo& recipient) {
    if (recipient.GetType() == CDraftAddressMetaInfo::type_label)
        return std::string(kLabelPrefix) + std::to_string(recipient.GetLabelId()) + ":" +
               recipient.GetTitle();
    return recipient.GetTitle() + " <" + recipient.GetEMail() + ">";
}

std::vector<recipient_ptr> ReadDropped(const std::string& text) {
    if (const auto label = ReadLabel(text))
        return {label};
    if (text.find('@') == text.npos)
        return {};
    auto list = ReadTyped(text);
    if (!list.rest.empty() && std::ranges::count(text, '@') > 1)
        return {}; // of several, none may be lost unseen
    if (list.recipients.empty())
        list.recipients = {ReadLoosely(text)};
    std::vector<recipient_ptr> recipients;
    for (const auto& [name, address] : list.recipients)
        recipients.push_back(MakeAddress(address, BeforeAtSign(name.empty() ? address : name)));
    return recipients;
}

recipient_ptr MakeAddress(const std::string& address, const std::string& name) {
    const auto recipient = boost::make_shared<CDraftAddressMetaInfo>();
    recipient->SetAddrInfo(address, name);
    return recipient;
}

} // namespace Varnu::PluginNS::RecipientText
