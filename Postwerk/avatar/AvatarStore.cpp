/*
 * Finds the picture for an address in a fixed order: the cloud is asked first and its answer saved
 * in the package, then the package is read, and only when it has nothing is the plug-in asked.
 * Decoded pictures are kept in two caches, one by address and one by content, which every lookup
 * of an image shares. Saving drops the cached picture of the address, stores the new one, tells
 * the listeners and then starts the upload. Answers of the plug-in are posted to the UI loop
 * before they touch the caches.
 */
#include "Postwerk/avatar/AvatarStore.h"

#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "DllUIWrapper/wrapper/ImageProcessor.h"
#include "FaceFetch/IFaceFetch.h"
#include "Postwerk/avatar/CloudAvatarManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "kernel/Extcore.h"

#include <boost/algorithm/string/case_conv.hpp>
#include <boost/make_shared.hpp>

namespace Varnu {
namespace {

using bytes_callback_t = IGAvatarManager::bytes_callback_t;

constexpr int kLargestSide = 1024; // of a picture from the web; more is no avatar

class GravatarDownloadCallbackImpl
    : public CFunctionObjectT<GravatarDownloadCallbackImpl, IGotAvatarBufferCallback, bytes_callback_t> {
public:
    using CFunctionObjectT::CFunctionObjectT;

    // The bytes are copied, because the vector lives on after this call. The code is 0 either way,
    // so that only the null pointer tells that nothing was found.
    void OnGotAvatarBuffer(IDllBuffer* image) override {
        if (!image || image->GetLength() == 0)
            return _Call(0, nullptr);
        const auto* const data = static_cast<const unsigned char*>(image->GetData());
        _Call(0, boost::make_shared<std::vector<unsigned char>>(data, data + image->GetLength()));
    }
};

// What the plug-in gives may be no more than the letter, and a person's name changes.
std::string KeyOfFound(const std::wstring& name, const std::string& address) {
    // The address keeps its capitals here, and the line break holds these keys apart from the bare
    // addresses under which stored pictures are cached.
    return address + '\n' + CCodecConvertHelper::UnicodeToUtf8(name);
}

} // namespace

GAvatarManagerImplInUI::GAvatarManagerImplInUI()
    : m_plugin(ExtcoreNS::CreateComponent<IFaceFetch>(kFaceFetchId)) {
    if (m_plugin)
        m_plugin->SetCacheFileFullPath(CGlobalPathManager::GetAppFolderFile("email_avatar.db").c_str());
}

GAvatarManagerImplInUI::~GAvatarManagerImplInUI() = default;

// A stored picture is handed over as its bytes stand in the package. One from the plug-in comes by
// a later post, and as null if it can't be decoded.
void GAvatarManagerImplInUI::AsyncGetAvatar(const std::wstring& name, const std::string& address,
                                            const bytes_callback_t& done) {
    __AskCloud(address, [=, this] {
        if (const auto bytes = __GetBuffer(address))
            done(0, bytes);
        else
            __AskPlugin(name, address, [=](int code, bytes_t bytes) {
                UILoop::Post([=] { // a page would unpack whatever the web has given, however large
                    done(code, GetInstance()->__Decode(KeyOfFound(name, address), bytes) ? bytes : nullptr);
                });
            });
    });
}

void GAvatarManagerImplInUI::AsyncGetAvatarImage(const std::wstring& name, const std::string& address,
                                                 const IGAvatarManager::image_callback_t& done) {
    __AskCloud(address, [=, this] { __FindImage(name, address, done); });
}

// What the cloud has goes into the package, where `then` finds it.
void GAvatarManagerImplInUI::__AskCloud(const std::string& address, const boost::function<void()>& then) {
    // `then` runs whatever the answer is, also when the store was not asked because today's answer
    // is known. A picture that fails to decode leaves the package as it was.
    G::CloudAvatarManager()->AsyncGetAvatar(address,
                                            m_life.Guard(bytes_callback_t([=, this](int, bytes_t bytes) {
                                                if (bytes && CImageProcessor::Decode(*bytes, kLargestSide))
                                                    __Save(address, bytes);
                                                then();
                                            })));
}

void GAvatarManagerImplInUI::__FindImage(const std::wstring& name, const std::string& address,
                                         const IGAvatarManager::image_callback_t& done) {
    if (const auto image = GetLocalAvatarImage(name, address))
        return done(0, image);
    // The callback holds no pointer to this object and fetches the instance when the answer comes.
    // The result also goes into the cache, where GetLocalAvatarImage finds it under the same name
    // and address.
    __AskPlugin(name, address, [name, address, done](int, bytes_t bytes) {
        UILoop::Post([=] {
            // The person may have saved a picture meanwhile.
            const auto known = GetInstance()->GetLocalAvatarImage(name, address);
            done(0, known ? known : GetInstance()->__Decode(KeyOfFound(name, address), bytes));
        });
    });
}

// Passes on what the site gives without decoding, caching or saving it.
void GAvatarManagerImplInUI::AsyncGetAvatarFromWeb(const std::string& address, const bytes_callback_t& done) {
    if (m_plugin)
        m_plugin->GetAvatarFromWebsite(address.c_str(), new GravatarDownloadCallbackImpl(done));
    else
        CallCopy(done, 0, nullptr);
}

// What is stored comes before what the plug-in found, so that a saved picture wins although the
// found one may still be cached. With nothing stored, the package is searched on each call.
GAvatarManagerImplInUI::image_t GAvatarManagerImplInUI::GetLocalAvatarImage(const std::wstring& name,
                                                                            const std::string& address) {
    const std::string key = boost::to_lower_copy(address);
    if (const auto image = m_images.Find(key))
        return image;
    const auto stored = __Decode(key, __GetBuffer(address));
    return stored ? stored : m_images.Find(KeyOfFound(name, address));
}

// True means that the picture is in the package; the upload ends later and has no influence on the
// result.
bool GAvatarManagerImplInUI::Save(const std::string& address, const image_t& image) {
    const auto jpeg = boost::make_shared<std::vector<unsigned char>>();
    if (!image || !CImageProcessor::ConvertToJpeg(image.Get(), *jpeg, 90) || !__Save(address, jpeg))
        return false;
    ++m_saved;
    // The old picture has left the cache by now, so that a listener who asks for the image at once
    // gets the new one.
    G::GlobalNotificationManager()->onAvatarChanged.Fire(address);
    // Without this check, the upload would fail at once where no store is set, and each saving
    // would show the message.
    if (ICloudAvatarManager::IsAvailable())
        G::CloudAvatarManager()->UploadAvatar(address, jpeg, [](bool uploaded) {
            if (!uploaded)
                UI::Dlg::CToastDialog::ShowMessage(LangUtils::GetMText("Avatar upload failed."));
        });
    return true;
}

// Opened at the first use; as long as it isn't open, each call tries again.
ThirdP::CVarnuFileSystem& GAvatarManagerImplInUI::__Package() {
    if (!m_package.IsOpen())
        m_package.OpenOrCreate(CGlobalPathManager::GetAppFolderFile("user_avatar.fs"));
    return m_package;
}

// `bytes` must not be null. The cache by content needs no erasing, as other bytes have another key
// there.
bool GAvatarManagerImplInUI::__Save(const std::string& address, const bytes_t& bytes) {
    m_images.Erase(boost::to_lower_copy(address));
    return __Package().Add(address, "", bytes->data(), static_cast<int>(bytes->size()));
}

GAvatarManagerImplInUI::bytes_t GAvatarManagerImplInUI::__GetBuffer(const std::string& address) {
    const auto bytes = boost::make_shared<std::vector<unsigned char>>();
    std::string extraText;
    // A mail may write the address with capitals.
    const bool isFound = __Package().Load(address, extraText, *bytes) ||
                         __Package().Load(boost::to_lower_copy(address), extraText, *bytes);
    return isFound ? bytes : nullptr;
}

// Records the image under `key` and under its content, so that equal bytes from a second sender
// are not decoded again but give the same image. Null or undecodable bytes give null and leave no
// entry.
GAvatarManagerImplInUI::image_t GAvatarManagerImplInUI::__Decode(const std::string& key,
                                                                 const bytes_t& bytes) {
    if (!bytes)
        return nullptr;
    const std::string content(bytes->begin(), bytes->end());
    auto image = m_decoded.Find(content);
    if (!image && !(image = CImageProcessor::Decode(*bytes, kLargestSide)))
        return nullptr;
    // Four bytes for a pixel: a picture of 100 by 100 counts 40000 among the images. If its file
    // has 5000 bytes, it counts 50000 in the cache by content, whose key is that file.
    const std::size_t size = std::size_t(4) * image->GetWidth() * image->GetHeight();
    m_decoded.Set(content, image, size + 2 * content.size());
    m_images.Set(key, image, size);
    return image;
}

// A missing plug-in answers like one that found nothing, so that callers need no case for it. That
// answer comes before this method returns.
void GAvatarManagerImplInUI::__AskPlugin(const std::wstring& name, const std::string& address,
                                         const bytes_callback_t& done) {
    if (m_plugin)
        m_plugin->GetGravatarAsync(name.c_str(), address.c_str(), new GravatarDownloadCallbackImpl(done));
    else
        done(0, nullptr);
}

} // namespace Varnu
