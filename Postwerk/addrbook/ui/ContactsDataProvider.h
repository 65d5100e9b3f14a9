#pragma once

#include "Postwerk/addrbook/model/AddrBookContext.h"
#include "Postwerk/addrbook/ui/ABModuleMain.h"

namespace Varnu::PluginNS {

// Answers questions about one address book with copies; what is unknown is null. Made where it is needed. UI
// thread.
class IEmailContactsDataProvider : public CAddrBookContextObject {
public:
    using CAddrBookContextObject::CAddrBookContextObject;

    // The matching addresses by group, then the matching labels. It answers before it returns.
    void AsyncLoad(const IABModuleDataProvider::query_t& query,
                   const IABModuleDataProvider::found_t& done) const;

    boost::shared_ptr<CAddressExtInfo> GetContactPersonInfo(const std::string& address) const;
    boost::shared_ptr<CLabelExtInfo> GetContactLabelInfo(int labelId) const;
    boost::shared_ptr<contactsSection_t> GetContactSectionInfo(int groupId) const;
    boost::shared_ptr<contactsSection_t> GetContactVipSectionInfo() const;
    std::unordered_set<std::string> GetContactPersonInfoSet() const;
    bool IsVip(const std::string& address) const;
    bool HasNamesake(const std::string& name, const std::string& address) const;
};

} // namespace Varnu::PluginNS
