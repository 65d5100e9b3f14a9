#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "platform/viewkit/Images.h"

#include <boost/function.hpp>

#include <string>
#include <vector>

namespace Varnu {

// Finds the picture that stands beside a mail address. `name` is the letter for an avatar that has to be
// drawn. An answer's code is 0; null bytes or a null image mean that nothing was found.
class IGAvatarManager : public CBaseContextObject {
public:
    using bytes_t = boost::shared_ptr<std::vector<unsigned char>>;
    using image_t = CMiniComPointerT<ZQ::Services::INativeImage>;
    using bytes_callback_t = boost::function<void(int code, bytes_t bytes)>;
    using image_callback_t = boost::function<void(int code, image_t image)>;

    static boost::shared_ptr<IGAvatarManager> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // Any thread. Images are answered on the UI thread, bytes on any.
    virtual void AsyncGetAvatarBuffer(const std::wstring& name, const std::string& address,
                                      const bytes_callback_t& callback) = 0;
    virtual void AsyncGetAvatarImage(const std::wstring& name, const std::string& address,
                                     const image_callback_t& callback) = 0;

    // UI thread.
    virtual bool Save(const std::string& address, image_t image) = 0; // false when it could not be stored
    virtual image_t GetLocalAvatarImage(const std::wstring& name, const std::string& address) = 0;
    // For a new account: gives it a default picture, if it has none here and surely none in the cloud.
    virtual void AdoptAccount() = 0;

    // The program doesn't call what follows.
    virtual void AsyncGetAvatarImageFromWebsite(const std::string& address,
                                                const bytes_callback_t& callback) = 0;
};

} // namespace Varnu
