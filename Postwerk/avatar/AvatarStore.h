#pragma once

#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/LazyInstance.h"
#include "DllUIWrapper/helper/RecentCache.h"
#include "DllUIWrapper/helper/file/VarnuFileSystem.h"
#include "Postwerk/avatar/GAvatarManager.h"

struct IFaceFetch;

namespace Varnu {

// The avatars of all accounts: those in "user_avatar.fs", where the cloud's go too, else what the avatar
// plug-in finds. UI thread.
class GAvatarManagerImplInUI : public CLazyInstanceT<GAvatarManagerImplInUI> {
public:
    using bytes_t = IGAvatarManager::bytes_t;
    using image_t = IGAvatarManager::image_t;

    GAvatarManagerImplInUI();
    ~GAvatarManagerImplInUI();

    void AsyncGetAvatar(const std::wstring& name, const std::string& address,
                        const IGAvatarManager::bytes_callback_t& done);
    void AsyncGetAvatarImage(const std::wstring& name, const std::string& address,
                             const IGAvatarManager::image_callback_t& done);
    void AsyncGetAvatarFromWeb(const std::string& address, const IGAvatarManager::bytes_callback_t& done);
    image_t GetLocalAvatarImage(const std::wstring& name, const std::string& address);
    // Whether the package holds a picture for it, as it does for the person's own.
    bool HasStoredAvatar(const std::string& address) { return __Package().IsExists(address); }
    bool Save(const std::string& address, const image_t& image);
    int CountSaved() const { return m_saved; } // since the program began

private:
    void __AskCloud(const std::string& address, const boost::function<void()>& then);
    void __FindImage(const std::wstring& name, const std::string& address,
                     const IGAvatarManager::image_callback_t& done);
    ThirdP::CVarnuFileSystem& __Package();
    bool __Save(const std::string& address, const bytes_t& bytes);
    bytes_t __GetBuffer(const std::string& address);
    image_t __Decode(const std::string& key, const bytes_t& bytes);
    void __AskPlugin(const std::wstring& name, const std::string& address,
                     const IGAvatarManager::bytes_callback_t& done);

    const CMiniComPointerT<IFaceFetch> m_plugin; // null when it is missing
    CRecentCacheT<image_t> m_images{16 << 20};
    CRecentCacheT<image_t> m_decoded{2 << 20}; // by their bytes: many senders have the same letter or logo
    ThirdP::CVarnuFileSystem m_package;
    int m_saved = 0;
    CLifeToken m_life;
};

} // namespace Varnu
