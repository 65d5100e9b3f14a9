#include "DllUIWrapper/helper/ExtcoreLibHelper.h"
#include "FaceFetch/AvatarCacheManager.h"
#include "FaceFetch/AvatarGenerator.h"
#include "FaceFetch/IFaceFetch.h"
#include "kernel/Extcore.h"

#include <boost/algorithm/string/case_conv.hpp>

#include <map>
#include <mutex>

namespace Varnu {
namespace {

// Who waits for which picture, so that one lookup serves them all. Any thread.
class CAvatarRequestManager {
public:
    // True for the first, who has to start the lookup.
    bool Add(const std::string& email, IGotAvatarBufferCallback* callback) {
        const std::lock_guard lock(m_mutex);
        auto& waiting = m_waiting[email];
        waiting.emplace_back(callback);
        return waiting.size() == 1;
    }

    void Fire(const std::string& email, IDllBuffer* image) {
        std::unique_lock lock(m_mutex);
        const auto waiting = m_waiting.extract(email);
        lock.unlock();
        if (waiting)
            for (const auto& callback : waiting.mapped())
                callback->OnGotAvatarBuffer(image);
    }

private:
    std::mutex m_mutex;
    std::map<std::string, std::vector<CMiniComPointerT<IGotAvatarBufferCallback>>> m_waiting;
};

// The end of a lookup, which may come after the component has gone.
ImageCallback DeliverTo(const std::weak_ptr<CAvatarRequestManager>& requests, const std::string& email) {
    return [requests, email](int, image_bytes_t bytes) {
        const auto buffer = bytes ? ExtcoreLibHelper::CreateIDllBuffer() : nullptr;
        if (buffer && !bytes->empty())
            buffer->Set(bytes->data(), static_cast<int>(bytes->size()));
        if (const auto alive = requests.lock())
            alive->Fire(email, buffer.Get());
    };
}

// Delivers what a source has found, or else asks the next one, which hears why.
ImageCallback OrElse(const ImageCallback& deliver, const std::function<void(int code)>& askNext) {
    return [=](int code, image_bytes_t bytes) { bytes ? deliver(code, bytes) : askNext(code); };
}

class FaceFetchImpl : public CBaseMiniComImplT<FaceFetchImpl, IFaceFetch> {
public:
    ~FaceFetchImpl() override { G::AvatarCacheManager()->Stop(); }

    void SetCacheFileFullPath(const wchar_t* fullPath) override {
        G::AvatarCacheManager()->SetCacheFileFullPath(fullPath);
    }

    void GetGravatarAsync(const wchar_t* displayName, const char* address,
                          IGotAvatarBufferCallback* callback) override {
        const std::string email = boost::to_lower_copy(std::string(address));
        // Who bears two names may get two letters.
        const std::string request =
            email + '\n' + std::to_string(CAvatarGenerator::LetterOf(displayName, email));
        if (!m_profileRequests->Add(request, callback))
            return;
        auto* const cache = G::AvatarCacheManager();
        const auto deliver = DeliverTo(m_profileRequests, request);
        const auto drawLetter = [=, name = std::wstring(displayName)](int code) {
            cache->AsyncGenerateImage(name, email, code, deliver);
        };
        const auto askService = [=](int) { cache->AsyncDownloadImage(email, OrElse(deliver, drawLetter)); };
        const auto askCompany = [=](int) {
            cache->AsyncDownloadImageOfCompany(email, OrElse(deliver, askService));
        };
        cache->AsyncGetImageBuffer(email, OrElse(deliver, [=](int code) {
                                       code == IAvatarCacheManager::kNoPicture ? drawLetter(code)
                                                                               : askCompany(code);
                                   }));
    }

    void GetAvatarFromWebsite(const char* address, IGotAvatarBufferCallback* callback) override {
        const std::string email = boost::to_lower_copy(std::string(address));
        if (m_webRequests->Add(email, callback))
            G::AvatarCacheManager()->AsyncDownloadImage(email, DeliverTo(m_webRequests, email));
    }

private:
    const std::shared_ptr<CAvatarRequestManager> m_profileRequests =
        std::make_shared<CAvatarRequestManager>();
    const std::shared_ptr<CAvatarRequestManager> m_webRequests = std::make_shared<CAvatarRequestManager>();
};

EXTCORE_REGISTER(FaceFetchImpl, kFaceFetchId);

} // namespace
} // namespace Varnu
