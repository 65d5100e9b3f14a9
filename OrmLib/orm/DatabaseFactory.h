#pragma once

#include <boost/shared_ptr.hpp>

#include <string>
#include <vector>

namespace ZQ::ORM {

class CBeanRegistry;
class CDatabaseConnection;
class IStatementBindRaw;

// The one place that knows which database lies below the mapping.
class DatabaseFactory {
public:
    static boost::shared_ptr<CDatabaseConnection> CreateConnection(CBeanRegistry* owner);

    // Prepare the text, in which each "?" has its name in `names`; the list must outlive the statement.
    static boost::shared_ptr<IStatementBindRaw>
    CreateStatementBind(const boost::shared_ptr<CDatabaseConnection>& connection, const std::string& sql,
                        const std::vector<std::string>& names);
    // For statements with result rows: the object is an IStatementAssignRow as well.
    static boost::shared_ptr<IStatementBindRaw>
    CreateStatementBindAndAssign(const boost::shared_ptr<CDatabaseConnection>& connection,
                                 const std::string& sql, const std::vector<std::string>& names);
};

} // namespace ZQ::ORM
