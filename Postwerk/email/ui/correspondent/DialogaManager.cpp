#include "Postwerk/email/ui/correspondent/DialogaManager.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/ui/correspondent/DialogaDisplayForm.h"
#include "Postwerk/main/EMailPlugin.h"

#include <boost/make_shared.hpp>

#include <map>

namespace Varnu::PluginNS {
namespace {

// An address's record id, or a category's below zero.
int KeyOf(const CContactBaseRenderItem& item) {
    if (const auto* const group = dynamic_cast<const CContactGroupRenderItem*>(&item))
        return -group->category->GetRecordId();
    return static_cast<const CContactAddressRenderItem&>(item).address->GetRecordId();
}

class CDialogaManager : public IDialogaManager {
public:
    using IDialogaManager::IDialogaManager;

    void StartChat(const std::string& address, bool popup) override {
        if (const auto item = __ItemOf(address)) {
            CEMailPlugin::GetInstance()->UIPart()->ShowDefaultContactView(GetContext());
            StartChat(item, popup);
        }
    }

    void StartChat(const contact_item_ptr& item, bool popup) override {
        if (popup)
            __Popup(KeyOf(*item), item->GetAddressIds());
        else
            CEMailPlugin::GetInstance()->UIPart()->ShowAddrList(GetContext(), item->GetAddressIds());
    }

    void popupSingleChat(int addressId) override {
        if (addressId > 0)
            __Popup(addressId, {addressId});
    }

    void popupOneChat(const std::string& address) override {
        if (const auto item = __ItemOf(address))
            StartChat(item, true);
    }

    void OnChatDestroy(int key) override { m_forms.erase(key); }

private:
    contact_item_ptr __ItemOf(const std::string& text) const {
        const auto address = GetContext()->AppRes()->EMailAddressManager()->GetEMailAddress(text);
        return address ? boost::make_shared<CContactAddressRenderItem>(address) : nullptr;
    }

    void __Popup(int key, const id_set_t& addressIds) {
        if (const auto open = m_forms[key].lock()) {
            open->ShowAddrList(addressIds); // a category may have other members by now
            return open->ShowFront();
        }
        const auto form = IDialogaDisplayFormAction::CreateDialogaDisplayForm(GetContext(), addressIds, key);
        m_forms[key] = form;
        form->ShowFirst();
    }

    std::map<int, boost::weak_ptr<IDialogaDisplayFormAction>> m_forms;
};

} // namespace

boost::shared_ptr<IDialogaManager>
IDialogaManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CDialogaManager>(context);
}

} // namespace Varnu::PluginNS
