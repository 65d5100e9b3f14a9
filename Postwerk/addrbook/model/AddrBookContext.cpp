/*
 * Opens address books on demand and keeps one for each account id. Of looks a book up or creates
 * it, DoInit then builds its services, and Stop takes them away. The deletion of an account stops
 * its book and leaves a null entry behind. The last part gives the objects of a book access to its
 * managers.
 */
#include "Postwerk/addrbook/model/AddrBookContext.h"

#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <map>
#include <utility>

namespace Varnu {
namespace {

class COpenAddrBooks : public CLazyInstanceT<COpenAddrBooks> {
public:
    ~COpenAddrBooks() override {
        for (const auto& [id, book] : m_books)
            if (book)
                book->Stop();
    }

    ab_context_ptr GetOrCreate(const boost::shared_ptr<CEMailContext>& context) {
        // A null entry counts as existing: once account 7 is deleted, try_emplace finds its entry,
        // isNew is false, and the caller gets null rather than a new book.
        const auto [entry, isNew] = m_books.try_emplace(context->GetContextId());
        if (isNew) {
            entry->second = boost::make_shared<CAddrBookContext>(context);
            entry->second->DoInit();
        }
        return entry->second;
    }

private:
    std::map<int, ab_context_ptr> m_books; // null for a deleted account, whose file must not be made again
    // The index operator makes the entry even if the book was never opened, so that a later
    // request is refused too. Declared after m_books, the subscription is destroyed before the map
    // that its handler uses.
    UI::CTypedNotifyWrapper m_contextDeleted =
        G::GlobalNotificationManager()->onContextDeleted.Add([this](int id) {
            if (const auto book = std::exchange(m_books[id], nullptr))
                book->Stop();
        });
};

} // namespace

ab_context_ptr CAddrBookContext::Of(const boost::shared_ptr<CEMailContext>& context) {
    const bool isRunning = context && context->GetContextId() > 0 && context->AppRes();
    return isRunning ? COpenAddrBooks::GetInstance()->GetOrCreate(context) : nullptr;
}

void CAddrBookContext::DoInit() {
    // Not possible in the constructor, since shared_from_this needs a shared_ptr that already owns
    // the book.
    m_appRes = boost::make_shared<CAddrBookAppResource>(shared_from_this());
    m_appRes->DoInit();
}

void CAddrBookContext::UpdateContext(const std::string& folder) {
    m_context->UpdateContext(folder);
    // The exchange stores the new folder and compares the old one, so the databases are opened
    // again only after a real change. m_folder starts empty, so a first call with a folder counts
    // as one.
    if (std::exchange(m_folder, folder) != folder && m_appRes)
        m_appRes->DoInit();
}

void CAddrBookContext::Stop() {
    // The flag is set and m_appRes emptied before the services stop, so nobody who asks meanwhile
    // gets the closing ones. Dropping them also breaks the cycle in which book and services hold
    // each other.
    m_stopped = true;
    if (const auto services = std::exchange(m_appRes, nullptr))
        services->Stop();
}

int CAddrBookContext::GetContextId() const {
    return m_context->GetContextId();
}

void CAddrBookContext::SetContextId(int id) {
    m_context->SetContextId(id);
}

boost::shared_ptr<CAddrBookAppResource> CAddrBookContext::ABAppRes() {
    // After Stop each call makes new services without DoInit, so managers from two calls are
    // different objects and share nothing.
    return m_stopped ? boost::make_shared<CAddrBookAppResource>(shared_from_this()) : m_appRes;
}

boost::shared_ptr<CApplicationResource> CAddrBookContext::AppRes() const {
    return m_context->AppRes();
}

void CAddrBookContextObject::SetABContext(const ab_context_ptr& context) {
    if (context == m_abContext)
        return;
    // Both contexts are in place before the hook runs, so an override can already use the new
    // ones.
    m_abContext = context;
    SetContext(context ? context->BaseContext() : nullptr);
    _OnContextChanged();
}

boost::shared_ptr<PluginNS::IContactPersonManager> CAddrBookContextObject::_Persons() const {
    return m_abContext->ABAppRes()->ContactPersonManager();
}

boost::shared_ptr<PluginNS::IContactGroupManager> CAddrBookContextObject::_Groups() const {
    return m_abContext->ABAppRes()->ContactGroupManager();
}

boost::shared_ptr<PluginNS::IContactLabelManager> CAddrBookContextObject::_Labels() const {
    return m_abContext->ABAppRes()->ContactLabelManager();
}

} // namespace Varnu
