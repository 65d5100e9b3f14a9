#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "ScriptAddinLoader/JSPluginImpl.h"
#include "kernel/Extcore.h"

#include <filesystem>
#include <map>
#include <ranges>
#include <system_error>

namespace {

using Varnu::CCodecConvertHelper;

class ScriptAddinLoader : public CBaseMiniComImplT<ScriptAddinLoader, IScriptAddinLoader> {
public:
    void AddRootFolder(const wchar_t* folder) override;
    bool GetList(IDllList** out) override;
    bool GetPlugin(const char* guid, IJSPlugin** out) override;
    bool RemovePlugin(const char* guid) override;

private:
    std::map<std::string, CMiniComPointerT<JSPluginImpl>> m_plugins; // by guid
};

void ScriptAddinLoader::AddRootFolder(const wchar_t* folder) {
    m_plugins.clear();
    std::error_code error;
    std::filesystem::directory_iterator entry(CCodecConvertHelper::UnicodeToUtf8(folder), error);
    for (; !error && entry != std::filesystem::directory_iterator(); entry.increment(error)) {
        const std::string path = entry->path().string();
        std::error_code unknown;
        if (!entry->is_regular_file(unknown) || Varnu::FileActionUtils::GetExt(path) != ".fs")
            continue;
        // A package whose manifest exhausts the memory must not hide the others.
        Varnu::GuardedCall([&] {
            if (const auto plugin = JSPluginImpl::Read(CCodecConvertHelper::Utf8ToUnicode(path)))
                m_plugins[plugin->GetGuid()] = plugin;
        });
    }
}

bool ScriptAddinLoader::GetList(IDllList** out) {
    const auto guids = m_plugins | std::views::keys;
    Varnu::DllUtils::StringListToDllList({guids.begin(), guids.end()}, out);
    return true;
}

bool ScriptAddinLoader::GetPlugin(const char* guid, IJSPlugin** out) {
    const auto found = m_plugins.find(guid);
    if (found == m_plugins.end())
        return false;
    *out = CMiniComPointerT<IJSPlugin>(found->second.Get()).Detach();
    return true;
}

bool ScriptAddinLoader::RemovePlugin(const char* guid) {
    const auto found = m_plugins.find(guid);
    if (found == m_plugins.end())
        return false;
    std::error_code error;
    std::filesystem::remove(CCodecConvertHelper::UnicodeToUtf8(found->second->GetPath()), error);
    m_plugins.erase(found);
    return !error;
}

EXTCORE_REGISTER(ScriptAddinLoader, "com.zorvan.jsplugin.loader");

} // namespace
