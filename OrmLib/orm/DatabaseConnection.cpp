/*
 * Stops use of a connection whose owner called ForgetDatabase: Database() then throws instead of
 * returning null.
 */
#include "OrmLib/orm/DatabaseConnection.h"

#include "OrmLib/orm/DatabaseError.h"

namespace ZQ::ORM {

CBeanRegistry* CDatabaseConnection::Database() const {
    if (!m_database)
        throw CDatabaseError("database error: the database is closed");
    return m_database;
}

} // namespace ZQ::ORM
