/*
 * Keeps the built-in pictures of one package and picks one for an account. The constructor fills a
 * table of company pictures, a table that leads mail domains and provider ids to a company, and a
 * list of numbered pictures. GetAvatar goes from the address to the company to its picture; when
 * the company has no picture, or another account belongs to it, the next numbered picture is
 * handed out instead. The turn among the numbered ones is kept in a file, so that it goes on after
 * a restart.
 */
#include "Postwerk/avatar/DefaultAvatarManager.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/FileSystemWrapper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/algorithm/string.hpp>

namespace Varnu {
namespace {

CImageProcessor::Image ReadPicture(CFileSystemWrapper& package, const std::string& name) {
    std::vector<unsigned char> bytes;
    package.Read(name, bytes);
    return CImageProcessor::Decode(bytes);
}

} // namespace

IDefaultAvatarManager::IDefaultAvatarManager(const std::wstring& packagePath) {
    CFileSystemWrapper package;
    std::string text;
    // A package or config that can't be read leaves the tables empty: GetAvatar then returns null
    // and GetAvatarList an empty list.
    if (!package.Open(packagePath, true) || !package.Read("config.json", text))
        return;
    const auto config = json11::ParseOrNull(text);
    for (const auto& company : config["avatar_map"].array_items()) {
        const std::string& domain = company["domain"].string_value();
        if (domain.empty())
            continue;
        if (const auto picture = ReadPicture(package, company["img"].string_value()))
            m_companyPictures[domain] = picture;
        std::vector<std::string> keys;
        // With the pattern "a.com|b.com" both keys lead to the one domain, even when its picture
        // could not be read; GetAvatar then takes a numbered one.
        for (const auto& key : boost::split(keys, company["pattern"].string_value(), boost::is_any_of("|")))
            m_companies[key] = domain;
    }
    // Number 7 is read from default_avatar_007.png. A picture that can't be decoded is left out,
    // so the list may be shorter than avatar_count.
    for (int number = 1; number <= config["avatar_count"].int_value(); ++number)
        if (const auto picture = ReadPicture(package, AnyFormatString("default_avatar_%03d.png", number)))
            m_numbered.push_back(picture);
}

IDefaultAvatarManager::image_t IDefaultAvatarManager::GetAvatar(const std::string& address,
                                                                const std::string& domainId) {
    const auto picture = m_companyPictures.find(__CompanyOf(address, domainId));
    return picture == m_companyPictures.end() || __IsTaken(picture->first, address) ? __Next()
                                                                                    : picture->second;
}

std::vector<IDefaultAvatarManager::image_t> IDefaultAvatarManager::GetAvatarList() const {
    std::vector<image_t> pictures;
    for (const auto& [company, picture] : m_companyPictures)
        pictures.push_back(picture);
    pictures.insert(pictures.end(), m_numbered.begin(), m_numbered.end());
    return pictures;
}

std::string IDefaultAvatarManager::__CompanyOf(const std::string& address,
                                               const std::string& domainId) const {
    const auto at = address.rfind('@');
    const std::string key = !domainId.empty() ? domainId : at == address.npos ? "" : address.substr(at + 1);
    const auto company = m_companies.find(key);
    // A key that is in no pattern stands for itself, so a company's own domain is found without
    // being listed.
    return company == m_companies.end() ? key : company->second;
}

// Compares companies and not addresses: accounts at two domains of one pattern count as the same
// company. The account itself is passed over, as it may be in the list already.
bool IDefaultAvatarManager::__IsTaken(const std::string& company, const std::string& ownAddress) const {
    return std::ranges::any_of(G::ContextManager()->GetList(), [&](const auto& context) {
        const auto other = context->EMailAccountManager();
        return other && other->GetAccount() != ownAddress &&
               __CompanyOf(other->GetAccount(), other->GetDomainId()) == company;
    });
}

IDefaultAvatarManager::image_t IDefaultAvatarManager::__Next() {
    if (m_numbered.empty())
        return nullptr;
    const std::wstring file = CGlobalPathManager::GetAppFolderFile("default_record.json");
    const int count = static_cast<int>(m_numbered.size());
    // The stored number may come from a longer list: 7 with 5 pictures gives position 2, and 3 is
    // saved for the next call. A negative one counts as 0.
    const int position =
        std::max(json11::ParseOrNull(FileContentHelper::Load(file))["record"].int_value(), 0) % count;
    FileContentHelper::Save(file,
                            json11::Json(json11::Json::object{{"record", (position + 1) % count}}).dump());
    return m_numbered[position];
}

} // namespace Varnu

Varnu::IDefaultAvatarManager* G::DefaultAvatarManager() {
    static Varnu::IDefaultAvatarManager manager(
        Varnu::CGlobalPathManager::GetResFolderFile("default_avatar.fs"));
    return &manager;
}
