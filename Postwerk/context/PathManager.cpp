#include "Postwerk/context/PathManager.h"

#include "DllUIWrapper/helper/file/PathUtils.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/OwnAddress.h"

#include <mutex>

namespace Varnu {
namespace {

class CPathManagerImpl : public CPathManager {
public:
    using CPathManager::CPathManager;

    std::wstring GetPrivateFolder() override {
        const std::lock_guard lock(m_mutex);
        if (!m_privateFolder.empty())
            return m_privateFolder;
        const std::string address = GetOwnAddress(*GetContext());
        const std::wstring folder = PathUtils::Combine(CGlobalPathManager::GetAppDataFolder(), address);
        // A login that has no address yet must not tie the account to the data folder itself.
        if (address.empty())
            return folder;
        // Whoever uses it finds out when that failed. The next one may find room on the disk.
        return CGlobalPathManager::CheckFolderExists(folder) ? m_privateFolder = folder : folder;
    }

    std::wstring GetHtmlTplFolder() override { return CGlobalPathManager::GetResourceFolder(); }
    std::wstring GetPrintHtmlFile() override { return GetFileInPrivateFolder(L"print.html"); }
    std::wstring GetLocalEmlHtmlFile() override { return GetFileInPrivateFolder(L"eml.html"); }
    std::wstring GetRenderHtmlFile() override { return GetFileInPrivateFolder(L"email.html"); }
    std::wstring GetEditHtmlFile() override { return GetFileInPrivateFolder(L"editor.html"); }
    std::wstring GetEMailAttachment(const std::string& name) override { return GetFileInPrivateFolder(name); }

    std::wstring GetFileInPrivateFolder(const std::string& name) override {
        return PathUtils::Combine(GetPrivateFolder(), name);
    }
    std::wstring GetFileInPrivateFolder(const std::wstring& name) override {
        return PathUtils::Combine(GetPrivateFolder(), name);
    }

private:
    std::mutex m_mutex;
    std::wstring m_privateFolder;
};

} // namespace

boost::shared_ptr<CPathManager> CPathManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CPathManagerImpl>(context);
}

} // namespace Varnu
