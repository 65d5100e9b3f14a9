#pragma once

#include "Postwerk/addrbook/model/AddrBookContext.h"
#include "Postwerk/addrbook/ui/ABModuleMain.h"

namespace Varnu::PluginNS {

// The dialogs for choosing among the contacts and the addresses that the mail has seen. Each is a window of
// its own, whatever the parent, and returns at once. UI thread.
class IEMailSelectAddressFormAction {
public:
    using list_ptr = IABModuleUIProvider::list_ptr;
    using done_t = IABModuleUIProvider::selected_t;
    using group_done_t =
        std::function<void(bool confirmed, const list_ptr& members, const std::wstring& name)>;

    // Recipients.
    static void Popup(const ab_context_ptr& context, UI::CXmlForm* parent, const list_ptr& chosen,
                      const done_t& done, bool hideLabels);
    // The members of a group. It offers no labels, and VIPs only where the mail knows them.
    static void PopupForContactGroup(const ab_context_ptr& context, UI::CXmlForm* parent,
                                     const std::vector<std::string>& chosen, const done_t& done,
                                     bool hideLabels);
    // Name and members. `done` is called only when they are confirmed.
    static void PopupCreateContactGroup(const ab_context_ptr& context, UI::CXmlForm* parent,
                                        const std::string& name, const list_ptr& chosen,
                                        const group_done_t& done);

    static std::vector<std::string> AddressesOf(const CDraftAddressMetaInfoList& answer);
};

} // namespace Varnu::PluginNS
