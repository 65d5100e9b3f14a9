/*
 * Holds an address book's two database connections and its managers. Reading goes through
 * m_reader; changes go through Write, which queues them for the database loop, where m_writer runs
 * them. One queue serves all address books, and each result travels back to the UI loop.
 */
#include "Postwerk/addrbook/model/AddrBookAppResource.h"

#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/loop/OrderedPoster.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/addrbook/model/ContactGroupManager.h"
#include "Postwerk/addrbook/model/ContactLabelManager.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"
#include "Postwerk/addrbook/store/ContactDBManager.h"

namespace Varnu {

using namespace PluginNS;

namespace {

// Static, so that the books share one order of writes and FinishWrites can wait for them all
// without having a book.
COrderedPoster& Writes() {
    static COrderedPoster poster(LoopNS::CDbLoop::GetInstance()->GetLoop());
    return poster;
}

template <class Manager>
boost::shared_ptr<Manager> GetOrCreate(boost::shared_ptr<Manager>& manager, const ab_context_ptr& context) {
    // Later callers get the same manager, and so share what it has loaded.
    if (!manager)
        manager = Manager::CreateOne(context);
    return manager;
}

} // namespace

CAddrBookAppResource::CAddrBookAppResource(const ab_context_ptr& context)
    : CAddrBookContextObject(context)
    , m_reader(boost::make_shared<ContactDBManager>(GetContext()))
    , m_writer(boost::make_shared<ContactDBManager>(GetContext())) {}

boost::shared_ptr<IContactGroupManager> CAddrBookAppResource::ContactGroupManager() {
    return GetOrCreate(m_groups, GetABContext());
}

boost::shared_ptr<IContactLabelManager> CAddrBookAppResource::ContactLabelManager() {
    return GetOrCreate(m_labels, GetABContext());
}

boost::shared_ptr<IContactPersonManager> CAddrBookAppResource::ContactPersonManager() {
    return GetOrCreate(m_persons, GetABContext());
}

void CAddrBookAppResource::DoInit() {
    // The writer is set up first, so the reader opens after whatever that does to the database.
    m_writer->Init();
    m_reader->InitForRead();
}

void CAddrBookAppResource::Stop() {
    m_reader->Close();
    // The writer is used on the database loop, so it is closed there too.
    LoopNS::CDbLoop::GetInstance()->Run([this] { m_writer->Close(); });
}

void CAddrBookAppResource::Write(std::function<void(ContactDBManager&)> work,
                                 std::function<void(bool stored)> done) const {
    LoopNS::CDbLoop::GetInstance()->Check();
    // The task shares ownership of the writer, so it can outlive this object. `stored` is the
    // transaction's result, and `done` also runs after a failure, with false. The lambda is
    // mutable because `done` is moved out of it.
    Writes().Post([writer = m_writer, work = std::move(work), done = std::move(done)]() mutable {
        const bool stored = writer->InTransaction([&] { work(*writer); });
        if (done)
            UILoop::Post([done = std::move(done), stored] { done(stored); });
    });
}

bool CAddrBookAppResource::FinishWrites(std::chrono::milliseconds limit) {
    return Writes().RunOut(limit);
}

} // namespace Varnu
