#pragma once

#include "DllUIWrapper/wrapper/ImageProcessor.h"

#include <map>

namespace Varnu {

// The built-in pictures for accounts that have none of their own. UI thread.
class IDefaultAvatarManager {
public:
    using image_t = CImageProcessor::Image;

    explicit IDefaultAvatarManager(const std::wstring& packagePath);

    // The picture of the account's company, unless another account has it; else the next of the general ones.
    image_t GetAvatar(const std::string& address, const std::string& domainId);
    std::vector<image_t> GetAvatarList() const;

private:
    std::string __CompanyOf(const std::string& address, const std::string& domainId) const;
    bool __IsTaken(const std::string& company, const std::string& ownAddress) const;
    image_t __Next();

    std::vector<image_t> m_numbered;
    std::map<std::string, image_t> m_companyPictures;
    std::map<std::string, std::string> m_companies; // by mail domain or provider id
};

} // namespace Varnu

namespace G {
Varnu::IDefaultAvatarManager* DefaultAvatarManager();
} // namespace G
