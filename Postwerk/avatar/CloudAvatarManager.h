#pragma once

#include <boost/function.hpp>
#include <boost/shared_ptr.hpp>

#include <string>
#include <vector>

namespace Varnu {

// The avatars that people keep in the cloud store, one for each address. UI thread, answers too; those that
// need no transfer come at once.
class ICloudAvatarManager {
public:
    using bytes_t = boost::shared_ptr<std::vector<unsigned char>>;

    // Whether the settings name a store. Without one, every operation fails at once.
    static bool IsAvailable();

    virtual ~ICloudAvatarManager() = default;

    // Fails while another upload for the address runs. Until one succeeds, the store isn't asked about it.
    virtual void UploadAvatar(const std::string& address, const bytes_t& bytes,
                              const boost::function<void(bool)>& done) = 0;
    // 0 and the bytes, or 1. The store is asked about an address once a day.
    virtual void AsyncGetAvatar(const std::string& address,
                                const boost::function<void(int, bytes_t)>& done) = 0;
    // Neither is true when the store couldn't tell.
    virtual void AsyncCheckAvatar(const std::string& address,
                                  const boost::function<void(bool exists, bool isMissing)>& done) = 0;
};

} // namespace Varnu

namespace G {
Varnu::ICloudAvatarManager* CloudAvatarManager();
} // namespace G
