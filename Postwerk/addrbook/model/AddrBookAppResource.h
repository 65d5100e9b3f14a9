#pragma once

#include "Postwerk/addrbook/model/AddrBookContext.h"

#include <chrono>
#include <functional>

namespace Varnu {

namespace PluginNS {
class ContactDBManager;
}

// The services of one address book; the managers are made by the first who asks. UI thread.
class CAddrBookAppResource : public CAddrBookContextObject {
public:
    using database_ptr = boost::shared_ptr<PluginNS::ContactDBManager>;

    explicit CAddrBookAppResource(const ab_context_ptr& context);

    const database_ptr& ContactDatabaseManager() const { return m_reader; }
    boost::shared_ptr<PluginNS::IContactGroupManager> ContactGroupManager();
    boost::shared_ptr<PluginNS::IContactLabelManager> ContactLabelManager();
    boost::shared_ptr<PluginNS::IContactPersonManager> ContactPersonManager();

    void DoInit();
    void Stop();

    // Runs the work on the application loop, behind all that was asked for before and in a transaction of its
    // own. Then `done` runs on the UI thread.
    void Write(std::function<void(PluginNS::ContactDBManager&)> work,
               std::function<void(bool stored)> done = {}) const;
    // Waits for the writes of all address books. False when the time ran out first.
    static bool FinishWrites(std::chrono::milliseconds limit);

    // The program doesn't call what follows.
    const database_ptr& ContactWriteDBManager() const { return m_writer; } // for the application loop alone

private:
    const database_ptr m_reader, m_writer;
    boost::shared_ptr<PluginNS::IContactGroupManager> m_groups;
    boost::shared_ptr<PluginNS::IContactLabelManager> m_labels;
    boost::shared_ptr<PluginNS::IContactPersonManager> m_persons;
};

} // namespace Varnu
