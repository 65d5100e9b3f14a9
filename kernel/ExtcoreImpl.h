#pragma once

#include "kernel/Extcore.h"

#include <filesystem>
#include <string>
#include <unordered_map>
#include <unordered_set>

// The one kernel of the process. It has no lock: libraries are loaded, and so register, before other threads
// ask it for components.
class CExtcoreImpl : public IExtcore {
public:
    bool Register(const char* id, void* (*creator)()) override;
    bool Unregister(const char* id) override;
    bool IsExists(const char* id) override;
    void SetPluginLoadCallback(IExtcoreCallback* callback) override;
    bool LoadPlugin(const wchar_t* path) override;
    void LoadPluginInFolder(const wchar_t* folder, bool recursive) override;
    void* CreatePlugin(const char* id) override;
    void DumpPlugins() override {}

private:
    void __HandleFolder(const std::filesystem::path& folder, bool recursive);
    bool __InnerLoadPlugin(const std::filesystem::path& path);

    std::unordered_map<std::string, void* (*)()> m_creators;
    CMiniComPointerT<IExtcoreCallback> m_callback;
    std::unordered_set<std::string> m_loadedPaths;
};
