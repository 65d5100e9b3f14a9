/*
 * Ties the mapping to SQLite by making its concrete classes here and handing them out as the
 * abstract connection and statement types.
 */
#include "OrmLib/orm/DatabaseFactory.h"

#include "OrmLib/sqlite3/Sqlite3StatementBindRaw.h"

#include <boost/make_shared.hpp>

namespace ZQ::ORM {

boost::shared_ptr<CDatabaseConnection> DatabaseFactory::CreateConnection(CBeanRegistry* owner) {
    return boost::make_shared<CSqlite3Connection>(owner);
}

boost::shared_ptr<IStatementBindRaw>
DatabaseFactory::CreateStatementBind(const boost::shared_ptr<CDatabaseConnection>& connection,
                                     const std::string& sql, const std::vector<std::string>& names) {
    return boost::make_shared<CSqlite3StatementBindRaw>(connection, sql, names);
}

// IStatementBindRaw and IStatementAssignRow don't derive from each other, so reading the rows
// takes a dynamic cast of the returned pointer.
boost::shared_ptr<IStatementBindRaw>
DatabaseFactory::CreateStatementBindAndAssign(const boost::shared_ptr<CDatabaseConnection>& connection,
                                              const std::string& sql, const std::vector<std::string>& names) {
    return boost::make_shared<CSqlite3StatementResultRow>(connection, sql, names);
}

} // namespace ZQ::ORM
