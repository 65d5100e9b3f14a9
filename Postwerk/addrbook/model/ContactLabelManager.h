#pragma once

#include "Postwerk/addrbook/model/ContactLabel.h"

#include <functional>
#include <map>
#include <set>

namespace Varnu::PluginNS {

// The labels of an address book, in memory. A change shows at once and is written behind; one of an unknown
// label does nothing. It notifies nobody. UI thread.
class IContactLabelManager : public CAddrBookContextObject,
                             public boost::enable_shared_from_this<IContactLabelManager> {
public:
    static boost::shared_ptr<IContactLabelManager> CreateOne(const ab_context_ptr& context);
    using CAddrBookContextObject::CAddrBookContextObject;

    label_ptr GetContactLabelById(int id) const;
    std::vector<label_ptr> GetContactLabelList() const; // the oldest first
    // Whether the name would be taken for a label's title.
    bool IsTitle(const std::string& name) const;

    // `done` is not called when nothing was stored.
    void AsyncCreateContactLabel(const std::string& title, const std::set<std::string>& addresses,
                                 const std::function<void(int labelId)>& done);
    void DeleteContactLabel(int id);
    void UpdateLabelName(int id, const std::string& title);
    void AddAddressListToLabel(int id, const std::vector<std::string>& addresses);
    void RemoveAddressFromLabel(int id, const std::string& address) {
        RemoveAddressListFromLabel(id, {address});
    }
    void RemoveAddressListFromLabel(int id, const std::vector<std::string>& addresses);
    // Adds and removes what it takes. False when the label held exactly these already.
    bool SetAddressesOfLabel(int id, const std::set<std::string>& addresses);

    // These touch the memory only.
    void ReloadContactLabel(); // adds those that are missing
    void ReloadContactLabelByIdList(const std::unordered_set<int>& ids);
    void RestLabelLinkCache(const std::unordered_set<int>& ids);
    void RemoveFromCache(const std::unordered_set<int>& ids);

    // The program doesn't call what follows.
    void AddAddressToLabel(int id, const std::string& address) { AddAddressListToLabel(id, {address}); }

private:
    std::map<int, label_ptr> m_labels;
};

} // namespace Varnu::PluginNS
