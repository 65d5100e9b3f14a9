#pragma once

#include <boost/shared_ptr.hpp>

#include <string>
#include <tuple>
#include <vector>

// What the address book hands to those who offer its entries for choosing. Copies, in UTF-8.
namespace Varnu::PluginNS {

class CContactLabel;
class CContactPerson;
class CDraftAddressMetaInfo;

// One address. The ids are 0 for one that is no contact's.
struct CAddressExtInfo {
    std::string address;
    std::string name;
    std::string nickName;
    int personId = 0;
    int groupId = 0;
};

struct CLabelExtInfo {
    std::string title;
    int labelId = 0;
    std::vector<std::string> addresses;
};

// An address or a label.
class CContactsItem {
public:
    using ptr = boost::shared_ptr<CContactsItem>;

    explicit CContactsItem(const boost::shared_ptr<CAddressExtInfo>& info) : addressInfo(info) {}
    explicit CContactsItem(const boost::shared_ptr<CLabelExtInfo>& info) : labelInfo(info) {}
    static ptr CreateNew(CAddressExtInfo info);
    static ptr CreateNew(const std::string& address, const CContactPerson& owner);
    static ptr CreateNew(const CContactLabel& label);

    boost::shared_ptr<CDraftAddressMetaInfo> GetMetaInfo() const; // as a recipient
    // Both ignore the case of letters.
    bool IsEquals(const ptr& other) const;
    bool IsContain(const std::string& text) const;

    const boost::shared_ptr<CLabelExtInfo> labelInfo;
    const boost::shared_ptr<CAddressExtInfo> addressInfo;
};

struct contactsSection_t {
    int id = 0; // a group's; 0 for the labels
    std::wstring title;
    int type = 0; // a ContactType
    std::vector<CContactsItem::ptr> items;
};

using contacts_sections_t = std::vector<boost::shared_ptr<contactsSection_t>>;

} // namespace Varnu::PluginNS
