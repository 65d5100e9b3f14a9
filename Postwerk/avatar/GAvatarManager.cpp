/*
 * Puts an object for each context in front of the one avatar store that they share. Lookups that
 * answer through a callback are posted to the UI loop, which lets other threads ask; Save and
 * GetLocalAvatarImage reach into the store at once and so have to be called on the UI thread.
 * AdoptAccount joins the store with the cloud and the built-in pictures.
 */
#include "Postwerk/avatar/GAvatarManager.h"

#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/avatar/AvatarStore.h"
#include "Postwerk/avatar/CloudAvatarManager.h"
#include "Postwerk/avatar/DefaultAvatarManager.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"

#include <boost/make_shared.hpp>

namespace Varnu {
namespace {

using Store = GAvatarManagerImplInUI;

class GAvatarManagerImpl : public IGAvatarManager {
public:
    using IGAvatarManager::IGAvatarManager;

    void AsyncGetAvatarBuffer(const std::wstring& name, const std::string& address,
                              const bytes_callback_t& callback) override {
        // The posted function holds copies of the arguments, since the caller's may be gone when
        // it runs. The store is fetched inside it, and thus on the UI thread.
        if (callback)
            UILoop::Post([=] { Store::GetInstance()->AsyncGetAvatar(name, address, callback); });
    }
    void AsyncGetAvatarImage(const std::wstring& name, const std::string& address,
                             const image_callback_t& callback) override {
        if (callback)
            UILoop::Post([=] { Store::GetInstance()->AsyncGetAvatarImage(name, address, callback); });
    }
    void AsyncGetAvatarImageFromWebsite(const std::string& address,
                                        const bytes_callback_t& callback) override {
        UILoop::Post([=] { Store::GetInstance()->AsyncGetAvatarFromWeb(address, callback); });
    }
    bool Save(const std::string& address, image_t image) override {
        return Store::GetInstance()->Save(address, image);
    }
    image_t GetLocalAvatarImage(const std::wstring& name, const std::string& address) override {
        return Store::GetInstance()->GetLocalAvatarImage(name, address);
    }

    void AdoptAccount() override {
        const auto account = GetContext()->EMailAccountManager();
        if (!account)
            return;
        G::CloudAvatarManager()->AsyncCheckAvatar(
            account->GetAccount(), [address = account->GetAccount(), domainId = account->GetDomainId(),
                                    contextId = GetContext()->GetContextId()](bool, bool isMissing) {
                // The answer comes later: the account may have been removed by then, or have got a
                // picture, so both are looked up again. GetAvatar comes last because it can use up
                // a turn among the numbered pictures.
                if (isMissing && G::ContextManager()->GetContext(contextId) &&
                    !Store::GetInstance()->HasStoredAvatar(address))
                    Store::GetInstance()->Save(address,
                                               G::DefaultAvatarManager()->GetAvatar(address, domainId));
            });
    }
};

} // namespace

boost::shared_ptr<IGAvatarManager>
IGAvatarManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<GAvatarManagerImpl>(context);
}

} // namespace Varnu
