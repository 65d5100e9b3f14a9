#pragma once

#include "Postwerk/addrbook/model/ContactLabel.h"
#include "Postwerk/addrbook/ui/list/AddrBookListSectionData.h"

namespace Varnu::UI {

// The menus of the address book's list, and their commands. It is copied into each menu, so that a command
// needs nothing of the list. UI thread.
class CBuddyMenus : public CAddrBookContextObject {
public:
    using addresses_t = IAddrBookListDataAction::addresses_t;
    using ids_t = IAddrBookListDataAction::ids_t;

    using CAddrBookContextObject::CAddrBookContextObject;

    void PopupAddrMenu(const std::vector<buddy_item_ptr>& persons) const;
    void PopupLabelMenu(const std::vector<buddy_item_ptr>& labels) const;
    void PopupSectionMenu(const groupItemSection_t& section) const;

    // Asks for the title and the members, beginning with these.
    void NewLabel(const addresses_t& addresses) const { __EditLabel(nullptr, addresses); }

private:
    boost::shared_ptr<IAddrBookListDataAction> __Data() const;
    void __OnAddrCommand(int id, const addresses_t& addresses) const;
    void __DeleteContacts(const ids_t& personIds) const;
    void __DeleteLabels(const std::set<int>& labelIds) const;
    void __EditLabel(const PluginNS::label_ptr& label, const addresses_t& added) const;
    addresses_t __WrittenTo(const addresses_t& addresses) const;
    void __OnSectionCommand(int id, int sectionId, const std::wstring& title) const;
};

} // namespace Varnu::UI
