#pragma once

#include "DllUIWrapper/helper/LazyInstance.h"
#include "Postwerk/email/page/data/RenderPage.h"

#include <unordered_map>

namespace Varnu::UI {

// The sessions of all pages, by their ids. One whose view has gone ends, so that it doesn't keep its account
// alive. UI thread.
class CEMailJSPageManger : public CLazyInstanceT<CEMailJSPageManger> {
public:
    void Insert(const std::string& sessionId, const boost::shared_ptr<CBaseRenderPage>& page) {
        __DropOrphans();
        m_pages[sessionId] = page;
    }
    void Earse(const std::string& sessionId) { m_pages.erase(sessionId); }
    boost::shared_ptr<CBaseRenderPage> Find(const std::string& sessionId) {
        __DropOrphans();
        const auto found = m_pages.find(sessionId);
        return found == m_pages.end() ? nullptr : found->second;
    }
    // Tells the account's other pages, where the same mail may be open.
    void TellOfReply(const boost::shared_ptr<CEMailContext>& context, const std::string& sessionId,
                     const std::string& function, const json11::Json& reply) {
        __DropOrphans();
        for (const auto& [id, page] : m_pages)
            if (id != sessionId && page->GetContext() == context)
                page->TellOfReply(function, reply);
    }

private:
    void __DropOrphans() {
        std::erase_if(m_pages, [](const auto& entry) { return !entry.second->HasView(); });
    }

    std::unordered_map<std::string, boost::shared_ptr<CBaseRenderPage>> m_pages;
};

} // namespace Varnu::UI
