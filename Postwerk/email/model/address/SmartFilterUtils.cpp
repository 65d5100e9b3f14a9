/*
 * Finds categories for senders by running their addresses through a shared rule component.
 * DoFilter collects the addresses without a category on the UI thread, and DoFilterFor posts the
 * matching to a loop in the background. What was found travels back to the account, where Store
 * drops senders that got a category meanwhile and passes the rest to the category manager.
 */
#include "Postwerk/email/model/address/SmartFilterUtils.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PostToAccount.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"
#include "kernel/Extcore.h"
#include "platform/categories/IEMailCategoryLib.h"

namespace Varnu {
namespace {

using categories_t = std::map<std::string, std::string>; // by address

// One for all accounts. After this it is used on the application loop only.
CMiniComPointerT<IEMailCategoryLib> Classifier() {
    // A static local is initialised once even when several threads come first together, and the
    // rules are loaded before anyone gets the pointer. If the component can't be made, the null is
    // kept too and not tried again.
    static const auto classifier = [] {
        const auto made = ExtcoreNS::CreateComponent<IEMailCategoryLib>(kEMailCategoryComponentId);
        if (made)
            made->LoadRules(CGlobalPathManager::GetResFolderFile("config.fs@email_regex.json").c_str());
        return made;
    }();
    return classifier;
}

void Store(CApplicationResource& services, categories_t found) {
    // A new contact can be made a VIP in the moment in which the store learns of the address.
    std::erase_if(found, [addresses = services.EMailAddressManager()](const auto& entry) {
        // An address that isn't known yet stays in the map here; the category manager looks it up
        // again and skips it if it is still unknown.
        const auto address = addresses->GetEMailAddress(entry.first);
        return address && address->GetGroupId() != 0;
    });
    services.EmailContactGroupManager()->ChangeAddressInGroupByType(found);
}

} // namespace

void CSmartFilterUtils::DoFilter(const boost::shared_ptr<CEMailContext>& context) {
    std::set<std::string> emails;
    // Lower case and a set make one entry of addresses that differ in case alone.
    for (const auto& address : context->AppRes()->EMailAddressManager()->GetFromEMailListByGtoupId(0))
        emails.insert(AsciiText::Lower(address->GetEMail()));
    if (!emails.empty())
        DoFilterFor(context, emails);
}

bool CSmartFilterUtils::DoFilterFor(const boost::shared_ptr<CEMailContext>& context,
                                    const std::set<std::string>& emails) {
    const auto classifier = Classifier();
    if (!classifier)
        return false;
    // Captures by value, since the caller's set may be gone when the task runs.
    LoopNS::CDbLoop::GetInstance()->Check().Post([context, classifier, emails] {
        categories_t found;
        for (const std::string& email : emails) {
            // FetchCategory takes no address and answers for the one just classified, so the two
            // calls must stay paired. Null leaves the sender out.
            classifier->Classify(email.c_str());
            if (const char* const category = classifier->FetchCategory())
                found[email] = category;
        }
        if (!found.empty())
            PostToAccount(context, [found](CApplicationResource& services) { Store(services, found); });
    });
    // Says that the work was queued, not that any category was found.
    return true;
}

} // namespace Varnu
