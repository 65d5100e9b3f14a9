#include "Postwerk/jsplugin/JSPluginManager.h"

#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/helper/MimeUtils.h"
#include "kernel/Extcore.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/algorithm/string.hpp>

#include <algorithm>

namespace Varnu {
namespace {

using json11::Json;

constexpr char kManifest[] = "manifest.json";

bool IsListed(const Json& list, const std::string& text) {
    return std::ranges::count(list.array_items(), Json(text)) > 0;
}

Json ReadDisabledList() {
    return json11::ParseOrNull(
        FileContentHelper::Load(CGlobalPathManager::GetAppFolderFile("disablePlugins")));
}

} // namespace

CJSPluginManager::CJSPluginManager()
    : m_loader(ExtcoreNS::CreateComponent<IScriptAddinLoader>("com.zorvan.jsplugin.loader")) {}

bool CJSPluginManager::__ReadFile(const std::string& guid, const std::string& path, std::string& out) {
    CMiniComPointerT<IJSPlugin> plugin;
    CMiniComPointerT<IDllBuffer> buffer;
    if (!m_loader || !m_loader->GetPlugin(guid.c_str(), plugin.Receive()) ||
        !plugin->GetFile(path.c_str(), buffer.Receive()))
        return false;
    out.assign(static_cast<const char*>(buffer->GetData()), buffer->GetLength());
    return true;
}

bool CJSPluginManager::GetPluginInfoFor(const std::string& page, Json& out) {
    const std::lock_guard lock(m_mutex);
    if (!m_loader)
        return false;
    m_loader->AddRootFolder(CGlobalPathManager::GetJSPlugInFolder().c_str());
    CMiniComPointerT<IDllList> list;
    if (!m_loader->GetList(list.Receive()))
        return false;
    std::vector<std::string> guids;
    DllUtils::DllListToStringList(list.Get(), guids);

    const Json disabled = ReadDisabledList();
    Json::array manifests;
    for (const std::string& guid : guids) {
        std::string text;
        if (IsListed(disabled, guid) || !__ReadFile(guid, kManifest, text))
            continue;
        const Json manifest = json11::ParseOrNull(text);
        for (const Json& entry : manifest["pageScripts"].array_items())
            if (IsListed(entry["pages"], page))
                manifests.push_back(manifest);
    }
    out = manifests;
    return true;
}

bool CJSPluginManager::GetPluginInfoByGUID(const std::string& guid, Json& out) {
    std::string text, error;
    if (!GetPluginFileContent(guid, kManifest, text))
        return false;
    out = Json::parse(text, error);
    return error.empty();
}

bool CJSPluginManager::GetPluginFileContent(const std::string& guid, const std::string& path,
                                            std::string& out) {
    const std::lock_guard lock(m_mutex);
    return __ReadFile(guid, path, out);
}

bool CJSPluginManager::GetPluginFileContentByURL(const std::string& url, std::string& out) {
    constexpr std::string_view prefix = "zorvanplugin://";
    if (!url.starts_with(prefix))
        return false;
    const std::string rest = url.substr(prefix.size());
    const std::size_t slash = rest.find('/');
    const std::string guid = rest.substr(0, slash);
    const std::string path = rest.substr(slash + 1); // without a slash all of it names both
    const bool found = GetPluginFileContent(guid, path, out);
    if (found && MimeUtils::GetMimeType(FileActionUtils::GetExt(path)) == "text/css")
        boost::replace_all(out, "__extension_id__", guid);
    return found;
}

} // namespace Varnu

Varnu::CJSPluginManager* G::JSPluginManager() {
    return Varnu::CJSPluginManager::GetInstancePtr();
}
