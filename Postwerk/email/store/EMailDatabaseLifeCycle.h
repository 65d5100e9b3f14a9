#pragma once

#include <boost/shared_ptr.hpp>

#include <chrono>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

// What can be wrong with a database file, as opposed to one statement.
enum class DatabaseTrouble { Damaged, Unwritable, Full, Newer };

// Where failures of the databases end. Any thread.
class CEMailDatabaseLifeCycle {
public:
    // For the catch clause of a write that has failed.
    static void OnWriteDbError();
    // Tells the person, once for each account and kind of trouble. A full or protected disk is told of again
    // when it returns after a calm.
    static void OnTrouble(const boost::shared_ptr<CEMailContext>& context, DatabaseTrouble trouble);
    static void SetCalm(std::chrono::milliseconds time);
    // Whether the person has been told of any for this account. UI thread.
    static bool HasTrouble(const CEMailContext& context);
};

} // namespace Varnu::PluginNS
