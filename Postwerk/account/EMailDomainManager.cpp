#include "Postwerk/account/EMailDomainManager.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/LazyInstance.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/account/DomainConfig.h"

#include <boost/algorithm/string.hpp>
#include <boost/make_shared.hpp>

#include <map>
#include <set>

namespace Varnu::PluginNS {
namespace {

std::wstring CustomizedFile() {
    return CGlobalPathManager::GetAppFolderFile("customized.xml");
}

class CEMailDomainManager : public IEMailDomainManager, public CLazyInstanceT<CEMailDomainManager> {
public:
    CEMailDomainManager() {
        const auto shipped = CDomainConfig::Read(CGlobalPathManager::GetResFolderFile("email.xml"));
        for (const auto& site : shipped.sites)
            __Register(*site);
        for (const auto& site : shipped.others)
            for (const std::string& domain : __DomainsOf(*site))
                m_otherPublic.insert(domain);
        for (const auto& site : CDomainConfig::Read(CustomizedFile()).sites) {
            __Register(*site);
            __KeepCustomized(site);
        }
    }

    std::string GetDomainId(const std::string& domain) override {
        const auto found = m_idByDomain.find(domain);
        return found == m_idByDomain.end() ? "" : found->second;
    }
    record_ptr GetDomainInfoByDomainId(const std::string& domainId) override {
        const auto found = m_records.find(domainId);
        return found == m_records.end() ? nullptr : boost::make_shared<EMailDomainInfo>(found->second);
    }
    record_ptr FindByImapAddress(const std::string& address) override {
        for (const auto& [id, record] : m_records)
            if (record.imapAddress == AsciiText::Lower(address))
                return boost::make_shared<EMailDomainInfo>(record);
        return nullptr;
    }
    bool IsPublic(const std::string& domain) override {
        if (m_idByDomain.contains(domain) || m_otherPublic.contains(domain))
            return true;
        const std::size_t dot = std::min(domain.find('.'), domain.size());
        std::string_view ending = std::string_view(domain).substr(dot);
        for (const std::string_view company : {".co.", ".com."}) // as in "co.uk"
            if (ending.starts_with(company))
                ending.remove_prefix(company.size() - 1);
        return ending.rfind('.') == 0 && m_otherPublic.contains(domain.substr(0, dot) + ".*");
    }
    record_ptr NewDomainInfo(const record_ptr& record) override {
        m_customized.Write(CustomizedFile());
        return boost::make_shared<EMailDomainInfo>(*record);
    }

private:
    void __Register(const CDomainSiteInfo& site) {
        m_records[site.id] = {site.id,           site.imap.address, site.smtp.address,
                              site.imap.feature, site.smtp.feature, site.help};
        for (const std::string& domain : __DomainsOf(site))
            m_idByDomain[domain] = site.id;
    }
    static std::vector<std::string> __DomainsOf(const CDomainSiteInfo& site) {
        std::vector<std::string> domains;
        return boost::split(domains, site.pattern, boost::is_any_of("|"));
    }
    void __KeepCustomized(const boost::shared_ptr<CDomainSiteInfo>& site) {
        auto& sites = m_customized.sites;
        const auto same = std::ranges::find(sites, site->id, [](const auto& kept) { return kept->id; });
        if (same == sites.end())
            sites.push_back(site);
        else
            *same = site;
    }

    std::map<std::string, EMailDomainInfo> m_records;
    std::map<std::string, std::string> m_idByDomain;
    std::set<std::string> m_otherPublic;
    CDomainConfig m_customized;
};

} // namespace

boost::shared_ptr<IEMailDomainManager> IEMailDomainManager::CreateNew() {
    return boost::make_shared<CEMailDomainManager>();
}

} // namespace Varnu::PluginNS

Varnu::PluginNS::IEMailDomainManager* G::EMailDomainManager() {
    return Varnu::PluginNS::CEMailDomainManager::GetInstancePtr();
}
