/*
 * Answers the browser's requests for the module's own URL schemes. RegisterChromeProtocol obtains
 * the application's browser feature and has a callback register one factory for each scheme
 * struct. On a request the factory checks the prefix and passes what follows it to the scheme's
 * CreateHandler, which returns null or a CContentHandler. Packaged files and pictures of mails are
 * served from streams at hand; avatars, shell icons and plugin files are fetched as bytes in a
 * later task of the UI loop. A fetch without bytes cancels the request, so some unknown names are
 * only turned down at that point.
 */
#include "Postwerk/email/page/scheme/ChromeProtocols.h"

#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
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

// The stream is there from the start, so the browser is told at once that it can read, and no task
// is posted.
struct CFileSystemContentHandler : CContentHandler {
    explicit CFileSystemContentHandler(const FileMetaInfo_t& file)
        : CContentHandler(file.mimeType, "", file.stream) {}
};
using CSitePageProtocalHandler = CFileSystemContentHandler; // a page is one more file of the package

// A picture without bytes is being downloaded now, and the page will be told to ask again.
struct CCIDImageHandler : CContentHandler {
    // The part may be null. There is a handler even then, with "img" as type and name and without
    // a stream, so GetStream answers false instead of the address being refused.
    explicit CCIDImageHandler(const boost::shared_ptr<CIDInfo_t>& part)
        : CContentHandler(part ? part->mime : "img", part ? part->fileName : "img",
                          part ? part->content : CMiniComPointerT<IMiniStream>()) {}
};

struct CUserAvatarProtocalHandler : CContentHandler {
    // The lambda holds a copy of the services pointer, which keeps them alive until the fetch has
    // run.
    CUserAvatarProtocalHandler(const boost::shared_ptr<CApplicationResource>& services,
                               const std::string& address, const std::string& letter)
        : CContentHandler("image/jpeg", "avatar.jpg",
                          [=](const done_t& done) { Fetch(*services, address, letter, done); }) {}

    static void Fetch(CApplicationResource& services, const std::string& address, const std::string& letter,
                      const done_t& done) {
        const auto known = services.EMailAddressManager()->GetEMailAddress(address);
        // An address that the manager doesn't know yields no bytes, which cancels the request.
        if (!known)
            return done({});
        // The letter from the URL has precedence; without one the display name is used. The
        // callback keeps its own copy of done, as it may run after Fetch has returned.
        services.GAvatarManager()->AsyncGetAvatarBuffer(
            LetterAvatar::LetterOf(letter.empty() ? known->GetDisplayName() : letter, address), address,
            [done](int code, const IGAvatarManager::bytes_t& bytes) {
                // An error code and a null buffer both become an empty string, so either one
                // cancels the request.
                done(code == 0 && bytes ? std::string(bytes->begin(), bytes->end()) : "");
            });
    }
};

struct CShellIconProtocalHandler : CContentHandler {
    explicit CShellIconProtocalHandler(const std::string& name)
        : CContentHandler("image/png", name, [name](const done_t& done) { done(Read(name)); }) {}

    // Only the extension goes to the icon manager; the name itself is not opened here. If the
    // buffer stays empty, the request is cancelled.
    static std::string Read(const std::string& name) {
        std::string png;
        G::EMailShellIconManager()->GetIconBufferByExt(FileActionUtils::GetExt(name), png);
        return png;
    }
};

struct CPluginProtocalHandler : CContentHandler {
    // The type follows from the extension alone, so it is known before the content has been read.
    CPluginProtocalHandler(const std::string& guid, const std::string& path)
        : CContentHandler(TypeOf(path), path, [=](const done_t& done) { done(Read(guid, path)); }) {}

    static std::string TypeOf(const std::string& path) {
        return MimeUtils::GetMimeType(FileActionUtils::GetExt(path));
    }

    static std::string Read(const std::string& guid, const std::string& path) {
        std::string content;
        G::JSPluginManager()->GetPluginFileContent(guid, path, content);
        if (TypeOf(path) == "text/css")
            boost::replace_all(content, "__extension_id__", guid);
        return content;
    }
};

// Null when the browser has no context; callers must check.
boost::shared_ptr<CApplicationResource> ServicesOf(int browserId) {
    const auto context = G::BrowseIdToCtxIdManager()->GetContext(browserId);
    return context ? context->AppRes() : nullptr;
}

// Each scheme serves what follows its prefix; null refuses the address.

struct CChromeFileSystemProtocol {
    static constexpr std::string_view kPrefix = "fs://", kResFolderUrl = "res/", kPluginFolderUrl = "plugin/";

    static handler_t CreateHandler(int, const std::string& rest) {
        const auto file = rest.starts_with(kResFolderUrl)
                              ? G::ResourceFileSystem()->GetFile(rest.substr(kResFolderUrl.size()))
                          : rest.starts_with(kPluginFolderUrl) ? G::PluginFileSystem()->GetFiles()
                                                               : nullptr;
        return file ? new CFileSystemContentHandler(*file) : nullptr;
    }
};

struct CChromeCIDProtocol {
    static constexpr std::string_view kPrefix = "cid:";

    static handler_t CreateHandler(int browserId, const std::string& rest) {
        const auto services = ServicesOf(browserId);
        const auto parts = services ? services->EMailAttachmentManager() : nullptr;
        // Decoded once, and the same text serves both the check and the lookup, so the two speak
        // of the same mail.
        const std::string key = CWebURLEncoder::Decode(rest); // begins with its mail's id
        // strtol reads the leading digits: "42/logo" belongs to mail 42, and a key without digits
        // counts as mail 0. The check comes before the lookup, so a page gets no parts of mails
        // that it may not show.
        if (!parts || !G::BrowseIdToCtxIdManager()->MayShowPartsOf(
                          browserId, int(std::strtol(key.c_str(), nullptr, 10))))
            return nullptr;
        return new CCIDImageHandler(
            parts->GetItem(G::BrowseIdToCtxIdManager()->GetPartPrefix(browserId) + key));
    }
};

struct CUserAvatarProtocol {
    static constexpr std::string_view kPrefix = "avatar://";

    // Pages write a third slash before the address, which keeps the browser from reading it as a host. Behind
    // a question mark may stand the letter that the page shows until it has the picture; what follows it only
    // has the browser ask anew.
    static handler_t CreateHandler(int browserId, const std::string& rest) {
        const auto services = ServicesOf(browserId);
        const std::size_t mark = rest.find('?');
        const std::string address =
            boost::trim_copy_if(CWebURLEncoder::Decode(rest.substr(0, mark)), boost::is_any_of("/\\"));
        const std::string letter = mark == rest.npos ? "" : CWebURLEncoder::Decode(rest.substr(mark + 1));
        return services ? new CUserAvatarProtocalHandler(services, address, letter) : nullptr;
    }
};

struct CZorvanProtocol {
    static constexpr std::string_view kPrefix = "zorvan://", kPages = "render/";

    static handler_t CreateHandler(int, const std::string& rest) {
        // Names must match one of these exactly, including case; no other name reaches the file
        // system. A new page has to be entered here.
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
        // "render/robot/loading?x=1" gives "robot/loading", and so the file "robot/loading.html".
        // The prefix has no question mark, so after the cut there is still enough text for the
        // second substr.
        const std::string page = path.substr(0, path.find('?')).substr(kPages.size());
        const auto file = pages.contains(page) ? G::ResourceFileSystem()->GetFile(page + ".html") : nullptr;
        return file ? new CSitePageProtocalHandler(*file) : nullptr;
    }
};

// Icons for types of files, and no file itself: a mail may hold such an address.
struct CLocalFileProtocol {
    static constexpr std::string_view kPrefix = "localfile://", kIcons = "icon/";

    static handler_t CreateHandler(int, const std::string& rest) {
        return rest.starts_with(kIcons) ? new CShellIconProtocalHandler(rest.substr(kIcons.size())) : nullptr;
    }
};

struct CPluginProtocol {
    static constexpr std::string_view kPrefix = "zorvanplugin://";

    // The first slash ends the plugin's id: "abc/css/main.css" is "css/main.css" of plugin "abc".
    // Nothing is looked up yet; a missing file shows when the fetch finds no content.
    static handler_t CreateHandler(int, const std::string& rest) {
        return new CPluginProtocalHandler(rest.substr(0, rest.find('/')), rest.substr(rest.find('/') + 1));
    }
};

// Joins the browser's factory interface to a scheme struct, which needs only a kPrefix and a
// static CreateHandler.
template <class Scheme>
class CSchemeFactoryT : public CBaseMiniComImplT<CSchemeFactoryT<Scheme>, IUrlSchemeAsyncHandlerFactory> {
public:
    bool CreateContentAsyncHandler(IBrowserInfo* browser, const char* url,
                                   IUrlAsyncSchemeHandler** out) override {
        // The prefix must match in full before the pointer is moved past it. On this early exit
        // `out` is left untouched.
        if (!url || !std::string_view(url).starts_with(Scheme::kPrefix))
            return false;
        *out = Scheme::CreateHandler(browser ? browser->GetBrowserId() : -1, url + Scheme::kPrefix.size())
                   .Detach();
        // Detach has passed the handler's reference to the caller. A refusal leaves null there and
        // returns false.
        return *out != nullptr;
    }
};

// Each prefix views a whole literal, so its data ends in a null character and can be passed as a C
// string. A prefix cut out of a longer text could not.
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
    // A plain reference, because a counted one would make the two keep each other alive.
    IChromeAppFeature& m_feature; // which holds this callback
};

} // namespace

void RegisterChromeProtocol() {
    CMiniComPointerT<IChromeAppFeature> feature;
    CDllApplication::GetApplication()->QueryInterface("IChromeAppFeature", feature.ReceiveVoid());
    // Without the browser feature no scheme is registered, and the caller isn't told.
    if (!feature)
        return;
    // This pointer keeps the callback alive for the direct call below, whatever the feature does
    // with it.
    const CMiniComPointerT<IChromeAppCallback> callback = new AppChromeCallbackImpl(*feature);
    feature->SetAppCallback(callback.Get());
    // Called directly, so that the factories are registered by the time this function returns.
    callback->OnBeforeAppStart();
}

} // namespace Varnu
