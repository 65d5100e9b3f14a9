/*
 * Lets a benchmark open an account's files without the account's other services. InstallOnlyPaths
 * changes the shared table of factories, so it has to run before a benchmark adds services of its
 * own, or it would replace them with null ones.
 */
#pragma once

#include "Postwerk/context/AccountServices.h"
#include "Postwerk/context/PathManager.h"

#include <filesystem>
#include <unistd.h>

// An account's private folder among the temporary files, gone with this object.
class Paths : public Varnu::CPathManager {
public:
    using CPathManager::CPathManager;
    ~Paths() override { std::filesystem::remove_all(m_folder); }

    std::wstring GetFileInPrivateFolder(const std::string& name) override {
        // Made on each request, as another object of this process may have deleted the folder,
        // which is named after the process and shared by all of them.
        std::filesystem::create_directories(m_folder);
        return (m_folder / name).wstring();
    }
    std::wstring GetFileInPrivateFolder(const std::wstring&) override { return {}; }
    std::wstring GetPrivateFolder() override { return {}; }
    std::wstring GetHtmlTplFolder() override { return {}; }
    std::wstring GetPrintHtmlFile() override { return {}; }
    std::wstring GetLocalEmlHtmlFile() override { return {}; }
    std::wstring GetRenderHtmlFile() override { return {}; }
    std::wstring GetEMailAttachment(const std::string&) override { return {}; }
    std::wstring GetEditHtmlFile() override { return {}; }

private:
    const std::filesystem::path m_folder =
        std::filesystem::temp_directory_path() / ("store_bench" + std::to_string(getpid()));
};

// Accounts get that folder, and no other service until a benchmark puts it in.
inline void InstallOnlyPaths() {
    using namespace Varnu;
    for (int id = 0; id <= int(AccountService::NetworkSolution); ++id)
        CAccountServices::Table()[AccountService(id)].create = [](const auto&) { return nullptr; };
    // Set after the loop, which overwrites each entry that it passes.
    CAccountServices::Table()[AccountService::PathManager].create = CAccountServices::Construct<Paths>;
}
