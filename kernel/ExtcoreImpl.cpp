#include "kernel/ExtcoreImpl.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/RawLogger.h"
#include "kernel/DllLoader.h"
#include "kernel/SystemLog.h"

#include <cstdlib>

namespace fs = std::filesystem;
using Varnu::CCodecConvertHelper;

namespace {

// A folder that begins with "." lies relative to the bundle's resource folder.
fs::path FindInBundle(const std::string& folder) {
    const std::string resources = ExtcoreNS::BundleResourceFolder();
    WriteSystemLog("EXE Path::" + resources + "/");
    WriteSystemLog("parent Path::" + resources);
    log_ns::raw_logger(__FILE__, "LoadPluginInFolder", __LINE__, log_ns::debug)
        << "EXE Path:" << resources << "/\n parent:" << resources;
    return (fs::path(resources) / folder).lexically_normal();
}

} // namespace

IExtcore* GetExtcore() {
    // Only the host's callback is let go at exit. Threads of plug-ins may still ask for components then, so
    // the kernel itself stays.
    static CExtcoreImpl* const kernel = [] {
        std::atexit([] { GetExtcore()->SetPluginLoadCallback(nullptr); });
        return new CExtcoreImpl;
    }();
    return kernel;
}

bool CExtcoreImpl::Register(const char* id, void* (*creator)()) {
    if (!m_creators.try_emplace(id, creator).second) {
        LOG_LINE(debug) << "already has the  plugin named:" << id;
        return false;
    }
    LOG_LINE(debug) << "Register plugin named:" << id;
    return true;
}

bool CExtcoreImpl::Unregister(const char* id) {
    m_creators.erase(id);
    return true;
}

bool CExtcoreImpl::IsExists(const char* id) {
    return m_creators.contains(id);
}

void CExtcoreImpl::SetPluginLoadCallback(IExtcoreCallback* callback) {
    m_callback = callback;
}

void* CExtcoreImpl::CreatePlugin(const char* id) {
    const auto found = m_creators.find(id);
    if (found == m_creators.end()) {
        LOG_LINE(debug) << "No such plugin creator:" << id;
        return nullptr;
    }
    const auto creator = found->second;
    return creator ? creator() : nullptr;
}

bool CExtcoreImpl::LoadPlugin(const wchar_t* path) {
    return __InnerLoadPlugin(CCodecConvertHelper::UnicodeToUtf8(path));
}

void CExtcoreImpl::LoadPluginInFolder(const wchar_t* folder, bool recursive) {
    fs::path path = CCodecConvertHelper::UnicodeToUtf8(folder);
    if (folder[0] == L'.')
        path = FindInBundle(path);
    LOG_LINE(debug) << "handle the folder:" << path.native();
    WriteSystemLog("handle the folder:" + path.native());

    std::error_code ignored;
    const fs::file_status status = fs::status(path, ignored);
    if (!fs::exists(status))
        LOG_LINE(debug) << "Folder not exists:" << path.native();
    else if (!fs::is_directory(status))
        LOG_LINE(debug) << "Not folder:" << path.native();
    else
        __HandleFolder(path, recursive);
}

void CExtcoreImpl::__HandleFolder(const fs::path& folder, bool recursive) {
    std::error_code error;
    fs::directory_iterator entry(folder, error);
    if (error) {
        LOG_LINE(debug) << "Cannot read the folder:" << folder.native() << ": " << error.message();
        return;
    }
    if (entry == fs::directory_iterator())
        LOG_LINE(debug) << "Empty Folder:" << folder.native();
    for (; entry != fs::directory_iterator(); entry.increment(error)) {
        std::error_code ignored;
        if (!entry->is_directory(ignored))
            __InnerLoadPlugin(entry->path());
        else if (recursive)
            __HandleFolder(entry->path(), recursive);
    }
}

bool CExtcoreImpl::__InnerLoadPlugin(const fs::path& path) {
    WriteSystemLog("Start load:" + path.native());
    LOG_LINE(debug) << "Start load:" << path.native();
    const std::string extension = path.extension();
    if (extension.empty())
        return false;
    if (extension != ".dylib") {
        WriteSystemLog("ext not .dylib:" + extension);
        return false;
    }

    const std::wstring widePath = CCodecConvertHelper::Utf8ToUnicode(path);
    const auto tell = [&](auto operation, auto... details) {
        if (const auto callback = m_callback)
            (callback.Get()->*operation)(widePath.c_str(), details...);
    };
    const auto fail = [&](int code) {
        tell(&IExtcoreCallback::OnLoadFailed, code);
        tell(&IExtcoreCallback::OnAfterLoad, false);
        return false;
    };

    tell(&IExtcoreCallback::OnBeforeLoad);
    std::error_code ignored;
    if (!fs::exists(path, ignored)) {
        LOG_LINE(debug) << "Item not exists:" << path.native();
        return fail(1);
    }
    if (m_loadedPaths.contains(path)) {
        LOG_LINE(debug) << "Dll already loaded:" << path.native();
        return true;
    }
    if (!CDllLoader(path).IsLoaded())
        return fail(2);
    m_loadedPaths.insert(path);
    tell(&IExtcoreCallback::OnAfterLoad, true);
    return true;
}
