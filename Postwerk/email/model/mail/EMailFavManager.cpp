#include "Postwerk/email/model/mail/EMailFavManager.h"

#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

namespace {
constexpr int kPageSize = 20;
}

boost::shared_ptr<CEMailFavManager>
CEMailFavManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailFavManager>(context);
}

std::vector<int> CEMailFavManager::GetLoadedList() {
    if (!m_isLoaded)
        ResetList();
    return m_groupIds;
}

void CEMailFavManager::ResetList() {
    m_groupIds = CModelServices(*this).Database()->QueryEMailFavList(kPageSize + 1);
    m_isLoaded = true;
    m_hasMore = std::ssize(m_groupIds) > kPageSize;
    if (m_hasMore)
        m_groupIds.pop_back();
}

} // namespace Varnu::PluginNS
