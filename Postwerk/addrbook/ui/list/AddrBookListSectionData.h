#pragma once

#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/addrbook/model/ContactGroup.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"
#include "Postwerk/addrbook/ui/list/BuddyInfoItem.h"

namespace Varnu::UI {

struct groupItemSection_t {
    int sectionId = 0; // the group's id; that of the labels' section may equal a group's
    std::wstring title;
    std::vector<buddy_item_ptr> itemList;
    int sectionType = PluginNS::contact_buddies;
};

// The sections that the list of one address book shows, and the way by which windows change that book: each
// edit goes to the managers and into the sections, and is announced. UI thread.
class CAddrBookListSectionData : public CAddrBookContextObject,
                                 public boost::enable_shared_from_this<CAddrBookListSectionData> {
public:
    using section_ptr = boost::shared_ptr<groupItemSection_t>;
    using sections_t = std::vector<section_ptr>;
    using addresses_t = std::set<std::string>;
    using ids_t = std::unordered_set<int>;
    using created_t = std::function<void(PluginNS::person_ptr)>; // null: nobody was created

    // Each account has its own. Null without a context, and for a deleted account.
    static boost::shared_ptr<CAddrBookListSectionData> GetAddrBookDataAction(const ab_context_ptr& context);
    explicit CAddrBookListSectionData(const ab_context_ptr& context);

    // VIP, the labels, the person's own sections, My Buddies. There are none before the first call.
    void PrepareSectionData();
    section_ptr GetRawLabelSection() const { return __FindByType(PluginNS::contact_labels); }
    const sections_t& GetFilterSectionList() const { return m_filtered; }
    // A text of words that all must occur; with only one text the other kind of item is not shown.
    const sections_t& FilterSectionList(const std::string& personText, const std::string& labelText);
    bool IsFiltered() const { return m_filtered != m_raw; }

    void CreateSection(const std::wstring& name);
    void ChangeSectionName(int sectionId, const std::wstring& name);
    void DeleteSection(int sectionId); // its persons go to My Buddies

    // These take an address for the whole person who has it.
    void MoveAddress(const std::string& address, int sectionId) { MoveAddressList({address}, sectionId); }
    void MoveAddressList(const addresses_t& addresses, int sectionId);
    void DeleteAddress(const std::string& address) { DeleteAddressList({address}); }
    void DeleteAddressList(const addresses_t& addresses);

    // With those of their addresses in the labels that nobody has who stays.
    void DeletePersonList(const ids_t& personIds);
    // In lower case. Somebody who stays may have one only on the card, as each address finds one person.
    addresses_t GetAddressesOnlyOf(const ids_t& personIds) const;

    void CreateLabel(const std::string& title, const std::vector<std::string>& addresses);
    void UpdateLabel(int labelId, const std::string& title, const addresses_t& addresses);
    // In every label; an empty `by` only takes it out.
    void ReplaceInLabels(const std::string& address, const std::string& by);
    void RemoveLabel(int labelId) { RemoveLabelList({labelId}); }
    void RemoveLabelList(const ids_t& labelIds);

    // New persons go into My Buddies, with those of the addresses that nobody has yet; without any there is
    // no new person.
    void CreateNewPerson(const std::string& name, const std::string& nickName, const std::string& address,
                         const std::string& extInfo, const created_t& done);
    void CreateNewPerson(const std::string& name, const std::string& nickName,
                         const std::vector<std::string>& addresses, const std::string& extInfo,
                         const created_t& done);
    void CreateNewPersonList(std::vector<PluginNS::new_person_t> persons,
                             const std::function<void(ids_t)>& done);
    void AsyncMigrateContacts(const std::function<void(bool)>& done, bool again = false);
    // Once, when the Sent folder is as on the server: it tells with whom mail went both ways.
    void MigrateAgainWhenSentMailHasCome();
    void ChangePersonNameInfo(int personId, const std::string& name, const std::string& nickName);

    // The program doesn't call what follows.
    const sections_t& GetRawSectionList() const { return m_raw; }

private:
    section_ptr __FindByType(int type) const;
    section_ptr __FindByGroup(int groupId) const;
    section_ptr __AddSection(int type, const PluginNS::contact_group_ptr& group);
    void __FillInSections(const std::vector<PluginNS::person_ptr>& persons);
    void __RemovePersonFromCache(const ids_t& personIds);
    std::vector<PluginNS::person_ptr> __OwnersOf(const addresses_t& addresses) const;
    bool __HasVip(const std::vector<PluginNS::person_ptr>& persons) const;
    void __UpdateItems(int personId, int labelId);
    void __Filter();
    section_ptr __GetFilterSection(const groupItemSection_t& section, const std::string& text) const;
    void __Changed();

    std::string m_personText, m_labelText;
    sections_t m_filtered, m_raw;
    CTypedNotifyWrapper m_infoUpdated, m_sentSynced;
};

using IAddrBookListDataAction = CAddrBookListSectionData;

} // namespace Varnu::UI
