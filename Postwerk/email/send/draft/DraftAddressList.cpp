/*
 * Holds the recipients of a draft and converts them to and from JSON text. An entry's type decides
 * which of its fields count: the setters choose it, WriteEntry saves it as a number, and ReadEntry
 * uses that number to call the matching setter again. Add drops entries without a type, so a
 * stored entry of an unknown type disappears on loading.
 */
#include "Postwerk/email/send/draft/DraftAddressList.h"

#include "DllUIWrapper/helper/format/WideText.h"
#include "platform/json11/Json.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {
namespace {

using Entry = CDraftAddressMetaInfo;

Entry ReadEntry(const json11::Json& stored) {
    Entry entry;
    // The enum's numbers stand in stored drafts, so their values must not change. A missing type
    // reads as 0, which is type_none and matches no case; the entry stays unfilled.
    switch (stored["type"].int_value()) {
    case Entry::type_address:
        entry.SetAddrInfo(stored["address"].string_value(), stored["title"].string_value());
        if (stored["showsAddress"].bool_value())
            entry.ShowAddress();
        break;
    case Entry::type_label: {
        std::vector<std::string> members;
        for (const auto& member : stored["labelAddrList"].array_items())
            members.push_back(member.string_value());
        entry.SetLabelInfo(stored["labelId"].int_value(), stored["title"].string_value(), members);
        break;
    }
    case Entry::type_text:
        entry.SetTextInfo(stored["text"].string_value());
    }
    return entry;
}

// Writes the fields of all types, empty ones included, while ReadEntry takes only those of the
// stored type.
json11::Json WriteEntry(const Entry& entry) {
    const auto& members = entry.GetLabelAddrList();
    json11::Json::object json{{"type", entry.GetType()},
                              {"title", entry.GetTitle()},
                              {"address", entry.GetEMail()},
                              {"labelId", entry.GetLabelId()},
                              {"labelAddrList", json11::Json::array(members.begin(), members.end())},
                              {"text", entry.GetText()}};
    // Left out when false, because a missing key reads back as false.
    if (entry.ShowsAddress())
        json["showsAddress"] = true;
    return json;
}

} // namespace

// Sets only the fields of its own kind; what another setter filled in before stays.
void CDraftAddressMetaInfo::SetAddrInfo(const std::string& address, const std::string& title) {
    m_type = type_address;
    m_email = address;
    m_title = title;
}

void CDraftAddressMetaInfo::SetLabelInfo(int labelId, const std::string& title,
                                         const std::vector<std::string>& addresses) {
    m_type = type_label;
    m_labelId = labelId;
    m_title = title;
    m_labelAddrList = addresses;
}

void CDraftAddressMetaInfo::SetTextInfo(const std::string& text) {
    if (text.empty())
        return;
    m_type = type_text;
    m_text = text;
}

// Somebody else may have given the name, with words that no window shows.
std::string CDraftAddressMetaInfo::GetDisplayName() const {
    constexpr std::size_t kLongest = 60;
    if (m_title.empty() || m_showsAddress)
        return m_email.substr(0, m_email.rfind('@'));
    const std::wstring name = Wide(m_title);
    // A title of 61 wide characters is cut to 60 and gets an ellipsis. A title equal to the
    // address is left whole, so its domain stays visible.
    return name.size() > kLongest && m_title != m_email ? Utf8(name.substr(0, kLongest)) + "\u2026" : m_title;
}

std::string CDraftAddressMetaInfo::GetInputFormat() const {
    if (m_title.empty())
        return m_email;
    if (m_email.empty())
        return m_title + "[" + std::to_string(m_labelAddrList.size()) + "]";
    return m_title + "<" + m_email + ">";
}

boost::shared_ptr<CDraftAddressMetaInfoList>
CDraftAddressMetaInfoList::CreateByAddress(const std::string& address) {
    return CreateByAddrList({address});
}

boost::shared_ptr<CDraftAddressMetaInfoList>
CDraftAddressMetaInfoList::CreateByAddrList(const std::vector<std::string>& addresses) {
    const auto list = boost::make_shared<CDraftAddressMetaInfoList>();
    for (const auto& address : addresses)
        list->AddAddress(address, "");
    return list;
}

CDraftAddressMetaInfoList::CDraftAddressMetaInfoList(const std::string& stored) {
    std::string error;
    const auto json = json11::Json::parse(stored, error);
    // The whole text is kept as one entry. A failed parse leaves json null, so the loop below adds
    // nothing.
    if (!error.empty())
        AddText(stored);
    for (const auto& entry : json.array_items())
        Add(boost::make_shared<Entry>(ReadEntry(entry)));
}

void CDraftAddressMetaInfoList::Add(const entry_ptr& entry) {
    if (entry && entry->IsInited())
        m_entries.push_back(entry);
}

void CDraftAddressMetaInfoList::AddAddress(const std::string& address, const std::string& title) {
    if (!address.empty())
        m_entries.emplace_back(boost::make_shared<Entry>())->SetAddrInfo(address, title);
}

void CDraftAddressMetaInfoList::AddLabel(int labelId, const std::string& title,
                                         const std::vector<std::string>& addresses) {
    m_entries.emplace_back(boost::make_shared<Entry>())->SetLabelInfo(labelId, title, addresses);
}

void CDraftAddressMetaInfoList::AddText(const std::string& text) {
    // SetTextInfo ignores an empty text, so without this test the list would hold an entry without
    // a type.
    if (!text.empty())
        m_entries.emplace_back(boost::make_shared<Entry>())->SetTextInfo(text);
}

std::string CDraftAddressMetaInfoList::ToJson() const {
    json11::Json::array entries;
    // The pointers are not checked, so code that fills GetList directly must not put a null in it.
    for (const auto& entry : m_entries)
        entries.push_back(WriteEntry(*entry));
    return json11::Json(entries).dump();
}

void CDraftAddressMetaInfoList::GetBuffer(std::vector<unsigned char>& bytes) const {
    const auto text = ToJson();
    // Replaces what the vector held, and no null character ends the bytes.
    bytes.assign(text.begin(), text.end());
}

} // namespace Varnu::PluginNS
