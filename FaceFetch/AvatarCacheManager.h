#pragma once

#include "DllUIWrapper/helper/RecentCache.h"
#include "DllUIWrapper/helper/file/FileSystemWrapper.h"
#include "DllUIWrapper/loop/CommonLoop.h"
#include "FaceFetch/AvatarDownloadClient.h"

#include <memory>

namespace Varnu {

class CBrandTable;

// The sources of pictures, and what is kept of them, for addresses in lower case. Any thread: the work is
// done on "loop.avatar.cache". Each `done` comes once, but not after Stop.
class IAvatarCacheManager {
public:
    static constexpr int kNoPicture = 404;

    IAvatarCacheManager();
    ~IAvatarCacheManager();

    void SetCacheFileFullPath(const std::wstring& path) { m_cacheFilePath = path; }
    // From memory, the company logos or the package. The code is kNoPicture when the address is known to have
    // none.
    void AsyncGetImageBuffer(const std::string& email, const ImageCallback& done);
    // These three keep what they find. `reason` is the code with which the last source has found nothing; the
    // letter is kept only when that means that there is no picture.
    void AsyncDownloadImageOfCompany(const std::string& email, const ImageCallback& done);
    void AsyncDownloadImage(const std::string& email, const ImageCallback& done);
    void AsyncGenerateImage(const std::wstring& displayName, const std::string& email, int reason,
                            const ImageCallback& done);
    void Stop();

private:
    image_bytes_t __GetImageBuffer(const std::string& email);
    std::string __GetImageName(const std::string& email);
    ImageCallback __StoreThen(const std::string& email, const ImageCallback& done);
    void __Push(const std::string& email, const image_bytes_t& bytes);
    void __PushLetter(const std::string& email, const image_bytes_t& letter);
    void __Remember(const std::string& email, const image_bytes_t& bytes);
    bool __OpenPackage();

    const boost::shared_ptr<ICommonLoopAction> m_loop = CreateNamedLoop("loop.avatar.cache");
    const image_bytes_t m_noPicture = ToImageBytes(""); // stands for that in the memory cache
    std::wstring m_cacheFilePath;
    std::unique_ptr<const CBrandTable> m_brandTable;
    CRecentCacheT<image_bytes_t> m_memoryCache{4 << 20};
    CFileSystemWrapper m_package;
    CAvatarDownloadClient m_client;
};

} // namespace Varnu

namespace G {
Varnu::IAvatarCacheManager* AvatarCacheManager();
} // namespace G
