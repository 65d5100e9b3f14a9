#include "ScriptAddinLoader/JSPluginImpl.h"

#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/file/FileSystemWrapper.h"
#include "platform/json11/ParseOrNull.h"

#include <string_view>

namespace {
constexpr const char* kManifest = "manifest.json";
}

JSPluginImpl::JSPluginImpl(std::wstring path, std::string guid, std::string manifest)
    : m_path(std::move(path))
    , m_guid(std::move(guid))
    , m_manifest(std::move(manifest)) {}

CMiniComPointerT<JSPluginImpl> JSPluginImpl::Read(const std::wstring& path) {
    CFileSystemWrapper package;
    std::string manifest;
    if (!package.Open(path, true) || !package.Read(kManifest, manifest))
        return {};
    const json11::Json guid = json11::ParseOrNull(manifest)["guid"];
    if (guid.is_null())
        return {};
    return new JSPluginImpl(path, guid.string_value(), std::move(manifest));
}

bool JSPluginImpl::GetFile(const char* name, IDllBuffer** out) {
    std::string content;
    if (std::string_view(name) == kManifest) {
        content = m_manifest;
    } else {
        CFileSystemWrapper package;
        if (!package.Open(m_path, true))
            return false;
        package.Read(name, content);
    }
    Varnu::DllUtils::StringToDllBuffer(content, out);
    return true;
}

const char* JSPluginImpl::GetPluginVersion() {
    m_version = json11::ParseOrNull(m_manifest)["version"].string_value();
    return m_version.c_str();
}
