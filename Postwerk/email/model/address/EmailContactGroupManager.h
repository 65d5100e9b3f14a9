#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/Forward.h"
#include "Postwerk/email/store/StoreClients.h"

#include <boost/enable_shared_from_this.hpp>

#include <map>
#include <string>

namespace Varnu::PluginNS {

// The account's sender categories. A new account gets the program's six shortly after this is made. Changes
// go to the writer and come back through the store's listeners. UI thread.
class IEmailContactGroupManager : public CBaseContextObject,
                                  public IEMailContactGroupCache,
                                  public boost::enable_shared_from_this<IEmailContactGroupManager> {
public:
    using group_t = boost::shared_ptr<CEMailContactGroup>;

    static boost::shared_ptr<IEmailContactGroupManager>
    CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    group_t GetVip() const { return m_vip; }
    group_t GetNoNameGroup() const { return m_noName; } // stands for the senders without a category
    group_t GetContactGroupById(int recordId) const;
    group_t GetContactGroupByType(int type) const;    // null for VIP
    contact_group_list_t GetSystemGroupList() const;  // without VIP
    contact_group_list_t GetContactGroupList() const; // all, the nameless one too

    void CreateAddressGroup(const std::string& title, const std::vector<int>& addressIds);
    void UpdateContactGroupTitle(const std::string& title, int recordId);
    void DeleteContactGroup(int recordId);
    // Afterwards the category holds exactly these addresses.
    void ChangeAddressInGroup(int recordId, const std::vector<int>& addressIds);
    // From addresses to the text ids of categories, such as "Category Social".
    void ChangeAddressInGroupByType(const std::map<std::string, std::string>& categories);

    // For the store's listeners.
    void DoGroupChanged(const id_set_t& recordIds) override; // their members changed
    void ReloadContactGroup() override;                      // adds the categories that are missing
    void ReloadContactGroupsByIdList(const id_set_t& recordIds) override;
    void RemoveFromCache(const id_set_t& recordIds) override;

    // The program doesn't call what follows.

    // Membership is a column of the address, so there are no links to drop.
    void DeleteLink(int, int) {}
    void RemoveFromLinkCache(const id_set_t&) {}

private:
    void __CheckInit();

    std::map<int, group_t> m_byId;
    std::map<int, group_t> m_byType;
    group_t m_vip;
    group_t m_noName;
};

} // namespace Varnu::PluginNS
