/*
 * Keeps the list of installed themes, applies the chosen one and remembers it in
 * "theme_user.json". The list is a picture of the theme folder and is replaced as a whole by
 * __Scan, which runs after each change to the folder. ChangeTheme is the one way to a new choice
 * at run time: it sets the name, shows the look, stores the name and then notifies. Init repeats
 * the stored choice without storing or notifying. The list and the current name share one mutex,
 * held only for short copies.
 */
#include "Postwerk/theme/ThemeManager.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/PathUtils.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "Postwerk/theme/ThemePackage.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/make_shared.hpp>

#include <algorithm>
#include <filesystem>
#include <mutex>

namespace Varnu::UI {
namespace {

namespace fs = std::filesystem;

struct theme_meta_info {
    std::wstring path;
    std::string id;
};

using theme_list_t = std::vector<theme_meta_info>;

std::wstring ThemeFolder() {
    return PathUtils::Combine(CGlobalPathManager::GetAppDataFolder(), "theme");
}

// A file "dark.fs" gives the id "dark"; folders and other extensions are passed over. The error
// codes keep the file system calls from throwing, so a folder that is missing gives an empty list,
// and an error on the way ends the scan with what was found so far.
theme_list_t ScanThemeFolder(const std::wstring& folder) {
    theme_list_t themes;
    std::error_code error;
    fs::directory_iterator entry(CCodecConvertHelper::UnicodeToUtf8(folder), error);
    for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
        std::error_code unknown;
        const fs::path& path = entry->path();
        if (entry->is_regular_file(unknown) && path.extension() == ".fs")
            themes.push_back({CCodecConvertHelper::Utf8ToUnicode(path.string()), path.stem().string()});
    }
    return themes;
}

std::wstring ChoiceFile() {
    return CGlobalPathManager::GetAppFolderFile("theme_user.json");
}

class CThemeManagerImpl : public CThemeManager {
public:
    void Init() override {
        __Scan();
        const auto choice = json11::ParseOrNull(FileContentHelper::Load(ChoiceFile()));
        const std::string& id = choice["theme"].string_value();
        // A choice file that is no JSON, or has no "theme" text, reads as the empty name, and the
        // look stays as it is.
        if (id.empty())
            return;
        __SetCurrent(id);
        __Show(id);
    }

    void ChangeTheme(const std::string& id) override {
        // Choosing the current theme again neither redraws, nor writes the file, nor notifies.
        if (id == GetCurrent())
            return;
        __SetCurrent(id);
        if (id.empty())
            CThemePackage::ApplyBuiltIn();
        else
            __Show(id);
        // Stored and shown before the notification, so listeners find everything in place. The
        // mutex is free by now; it is not recursive, and a listener that calls GetCurrent would
        // otherwise block for good.
        FileContentHelper::Save(ChoiceFile(), json11::Json(json11::Json::object{{"theme", id}}).dump());
        G::GlobalNotificationManager()->onThemeChanged.Fire();
    }

    // The name is not needed, as the whole folder is read again.
    void AddTheme(const std::string&) override { __Scan(); }

    void InstallShippedThemes() override {
        CGlobalPathManager::CheckFolderExists(ThemeFolder());
        for (const auto& theme : ScanThemeFolder(CGlobalPathManager::GetResFolderFile("theme"))) {
            const std::wstring copy = PathUtils::Combine(ThemeFolder(), theme.id + ".fs");
            // The contents are compared in full, so an equal copy is not written again, while one
            // that differs or is missing is replaced.
            if (const std::string package = FileContentHelper::Load(theme.path);
                package != FileContentHelper::Load(copy))
                FileContentHelper::Save(copy, package);
        }
        __Scan();
    }

    void GetThemeList(std::vector<std::string>& ids) override {
        const std::lock_guard lock(m_mutex);
        std::ranges::transform(m_themes, std::back_inserter(ids), &theme_meta_info::id);
    }

    void DeleteTheme(const std::string& id) override {
        const std::wstring path = __Find(id);
        if (path.empty())
            return;
        FileActionUtils::DeleteFile(path);
        // A package that could not be deleted stays in the list, and stays chosen.
        __Scan();
        // The new scan tells whether the file is really gone. If it is, ResetDefault goes through
        // ChangeTheme, so the empty name is stored and listeners are told.
        if (id == GetCurrent() && __Find(id).empty())
            ResetDefault();
    }

    ZQ::Services::INativeImage* GetPreviewImg(const std::string& id) override {
        // Scans first, so that a package put into the folder since the last scan is found too.
        __Scan();
        const std::wstring path = __Find(id);
        return path.empty() ? nullptr : CThemePackage(path).GetPreview();
    }

    void ResetDefault() override { ChangeTheme(""); }

    std::string GetCurrent() override {
        const std::lock_guard lock(m_mutex);
        return m_current;
    }

private:
    void __Scan() {
        // The disk is read before the lock is taken, so threads that ask for the list wait only
        // for the move.
        auto themes = ScanThemeFolder(ThemeFolder());
        const std::lock_guard lock(m_mutex);
        m_themes = std::move(themes);
    }

    void __SetCurrent(const std::string& id) {
        const std::lock_guard lock(m_mutex);
        m_current = id;
    }

    // The path of its package; empty when it is not listed.
    std::wstring __Find(const std::string& id) {
        // The path is returned as a copy, so it stays usable after the lock is released, even when
        // a scan replaces the list.
        const std::lock_guard lock(m_mutex);
        const auto found = std::ranges::find(m_themes, id, &theme_meta_info::id);
        return found == m_themes.end() ? L"" : found->path;
    }

    // A name that is not listed leaves the look on the screen untouched.
    void __Show(const std::string& id) {
        if (const std::wstring path = __Find(id); !path.empty())
            CThemePackage(path).Apply();
    }

    std::mutex m_mutex; // the theme shop reads from other threads
    std::string m_current;
    theme_list_t m_themes;
};

} // namespace
} // namespace Varnu::UI

Varnu::UI::CThemeManager* G::ThemeManager() {
    static Varnu::UI::CThemeManagerImpl manager;
    return &manager;
}
