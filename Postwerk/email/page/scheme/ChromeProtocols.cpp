#include "Postwerk/email/page/scheme/ChromeProtocols.h"

#include "DllUIWrapper/helper/FileActionUtils.h"
#include "DllUIWrapper/helper/WebURLEncoder.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/wrapper/EMailShellIconManager.h"
#include "Postwerk/avatar/GAvatarManager.h"
#include "Postwerk/avatar/LetterAvatar.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/part/EMailAttachmentManager.h"
#include "Postwerk/email/page/BrowseIdToCtxIdManager.h"
#include "Postwerk/email/page/scheme/ContentHandler.h"
#include "Postwerk/helper/MimeUtils.h"
#include "Postwerk/helper/ResourceFileSystem.h"
#include "Postwerk/jsplugin/JSPluginManager.h"

#include <boost/algorithm/string.hpp>

#include <set>

namespace Varnu {
namespace {

using handler_t = CMiniComPointerT<IUrlAsyncSchemeHandler>;
using done_t = CContentHandler::done_t;

handler_t Serve(const boost::shared_ptr<FileMetaInfo_t>& file) {
    return file ? new CContentHandler(file->mimeType, "", file->stream) : nullptr;
}

boost::shared_ptr<CApplicationResource> ServicesOf(int browserId) {
    const auto context = G::BrowseIdToCtxIdManager()->GetContext(browserId);
    return context ? context->AppRes() : nullptr;
}

// Each scheme serves what follows its prefix; null refuses the address.

struct CChromeFileSystemProtocol {
    static constexpr std::string_view kPrefix = "fs://", kResFolderUrl = "res/", kPluginFolderUrl = "plugin/";

    static handler_t CreateHandler(int, const std::string& rest) {
        if (rest.starts_with(kResFolderUrl))
            return Serve(G::ResourceFileSystem()->GetFile(rest.substr(kResFolderUrl.size())));
        return rest.starts_with(kPluginFolderUrl) ? Serve(G::PluginFileSystem()->GetFiles()) : nullptr;
    }
};

struct CChromeCIDProtocol {
    static constexpr std::string_view kPrefix = "cid:";

    static handler_t CreateHandler(int browserId, const std::string& rest) {
        const auto services = ServicesOf(browserId);
        const auto parts = services ? services->EMailAttachmentManager() : nullptr;
        if (!parts)
            return nullptr;
        if (const auto part = parts->GetItem(CWebURLEncoder::Decode(rest)))
            return new CContentHandler(part->mime, part->fileName, part->content);
        // It is being downloaded now, and the page will be told to ask again.
        return new CContentHandler("img", "img", CMiniComPointerT<IMiniStream>());
    }
};

struct CUserAvatarProtocol {
    static constexpr std::string_view kPrefix = "avatar://";

    // Pages write a third slash before the address, which keeps the browser from reading it as a host.
    static handler_t CreateHandler(int browserId, const std::string& rest) {
        const auto services = ServicesOf(browserId);
        if (!services)
            return nullptr;
        const std::string address =
            boost::trim_copy_if(CWebURLEncoder::Decode(rest), boost::is_any_of("/\\"));
        return new CContentHandler("image/jpeg", "avatar.jpg", [services, address](const done_t& done) {
            Fetch(*services, address, done);
        });
    }

    static void Fetch(CApplicationResource& services, const std::string& address, const done_t& done) {
        const auto avatars = services.GAvatarManager();
        const auto known = avatars ? services.EMailAddressManager()->GetEMailAddress(address) : nullptr;
        if (!known)
            return done({});
        avatars->AsyncGetAvatarBuffer(LetterAvatar::LetterOf(known->GetDisplayName(), address), address,
                                      [done](int code, const IGAvatarManager::bytes_t& bytes) {
                                          done(code == 0 && bytes ? std::string(bytes->begin(), bytes->end())
                                                                  : "");
                                      });
    }
};

struct CZorvanProtocol {
    static constexpr std::string_view kPrefix = "zorvan://", kPages = "render/";

    static handler_t CreateHandler(int, const std::string& rest) {
        static const std::set<std::string> pages{"useremail",
                                                 "emailgroup",
                                                 "pluginshop/shop404page",
                                                 "pluginshop/shopblank",
                                                 "report/emailreport",
                                                 "event",
                                                 "robotchat",
                                                 "robot/providerinfo",
                                                 "robot/loading",
                                                 "robot/robotlist",
                                                 "robot/providerlist",
                                                 "robot/redirect",
                                                 "robot/binding",
                                                 "3PPlugin/taskboardCreateTask"};
        const std::string path = CWebURLEncoder::Decode(rest);
        if (!path.starts_with(kPages))
            return nullptr;
        const std::string page = path.substr(0, path.find('?')).substr(kPages.size());
        return pages.contains(page) ? Serve(G::ResourceFileSystem()->GetFile(page + ".html")) : nullptr;
    }
};

// Icons for types of files, and no file itself: a mail may hold such an address.
struct CLocalFileProtocol {
    static constexpr std::string_view kPrefix = "localfile://", kIcons = "icon/";

    static handler_t CreateHandler(int, const std::string& rest) {
        if (!rest.starts_with(kIcons))
            return nullptr;
        const std::string name = rest.substr(kIcons.size());
        return new CContentHandler("image/png", name, [name](const done_t& done) {
            std::string png;
            G::EMailShellIconManager()->GetIconBufferByExt(FileActionUtils::GetExt(name), png);
            done(png);
        });
    }
};

struct CPluginProtocol {
    static constexpr std::string_view kPrefix = "zorvanplugin://";

    static handler_t CreateHandler(int, const std::string& rest) {
        const std::string guid = rest.substr(0, rest.find('/')), path = rest.substr(rest.find('/') + 1);
        const std::string mimeType = MimeUtils::GetMimeType(FileActionUtils::GetExt(path));
        return new CContentHandler(mimeType, path, [=](const done_t& done) {
            std::string content;
            G::JSPluginManager()->GetPluginFileContent(guid, path, content);
            if (mimeType == "text/css")
                boost::replace_all(content, "__extension_id__", guid);
            done(content);
        });
    }
};

template <class Scheme>
class CSchemeFactoryT : public CBaseMiniComImplT<CSchemeFactoryT<Scheme>, IUrlSchemeAsyncHandlerFactory> {
public:
    bool CreateContentAsyncHandler(IBrowserInfo* browser, const char* url,
                                   IUrlAsyncSchemeHandler** out) override {
        if (!url || !std::string_view(url).starts_with(Scheme::kPrefix))
            return false;
        *out = Scheme::CreateHandler(browser ? browser->GetBrowserId() : -1, url + Scheme::kPrefix.size())
                   .Detach();
        return *out != nullptr;
    }
};

template <class... Schemes>
void Register(IChromeAppFeature& feature) {
    (feature.RegisterSchemeHandlerFactory(Schemes::kPrefix.data(), new CSchemeFactoryT<Schemes>), ...);
}

class AppChromeCallbackImpl : public CBaseMiniComImplT<AppChromeCallbackImpl, IChromeAppCallback> {
public:
    explicit AppChromeCallbackImpl(IChromeAppFeature& feature) : m_feature(feature) {}

    void OnBeforeAppStart() override {
        Register<CChromeFileSystemProtocol, CChromeCIDProtocol, CUserAvatarProtocol, CZorvanProtocol,
                 CLocalFileProtocol, CPluginProtocol>(m_feature);
    }
    void OnBeforeAppShutdown() override {}

private:
    IChromeAppFeature& m_feature; // which holds this callback
};

} // namespace

void RegisterChromeProtocol() {
    CMiniComPointerT<IChromeAppFeature> feature;
    CDllApplication::GetApplication()->QueryInterface("IChromeAppFeature", feature.ReceiveVoid());
    if (!feature)
        return;
    const CMiniComPointerT<IChromeAppCallback> callback = new AppChromeCallbackImpl(*feature);
    feature->SetAppCallback(callback.Get());
    callback->OnBeforeAppStart();
}

} // namespace Varnu
