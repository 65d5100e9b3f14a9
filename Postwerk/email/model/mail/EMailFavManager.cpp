/*
 * Pages through the starred conversations by reading the list again from its start up to the
 * wanted page.
 */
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
    if (m_pages == 0)
        ResetList();
    return m_groupIds;
}

// Always from the top, since stars come and go between two pages.
void CEMailFavManager::__LoadPages(int pages) {
    const int wanted = pages * kPageSize;
    // One id more than fits shows whether another page follows. For two pages 41 are asked for: if
    // all 41 come, the last is dropped and HasMore holds.
    m_groupIds = CModelServices(*this).Database()->QueryEMailFavList(wanted + 1);
    m_pages = pages;
    m_hasMore = std::ssize(m_groupIds) > wanted;
    if (m_hasMore)
        m_groupIds.pop_back();
}

} // namespace Varnu::PluginNS
