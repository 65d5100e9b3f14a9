#include "OrmLib/sqlite3/Sqlite3StatementBindRaw.h"

#include <algorithm>

CSqlite3StatementBindRaw::CSqlite3StatementBindRaw(
    const boost::shared_ptr<ZQ::ORM::CDatabaseConnection>& connection, const std::string& sql,
    const std::vector<std::string>& names)
    : m_connection(boost::static_pointer_cast<CSqlite3Connection>(connection))
    , m_names(names)
    , m_statement(m_connection->CreateSqlite3Statement(sql)) {}

CSqlite3StatementBindRaw::~CSqlite3StatementBindRaw() {
    m_connection->KeepStatement(std::move(m_statement));
}

int CSqlite3StatementBindRaw::__IndexOfColumn(std::string_view name) {
    std::vector<int>& places = m_statement->PlacesOfBinds();
    const std::size_t bind = m_binds++;
    if (bind < places.size() && places[bind] >= 0 && m_names[places[bind]] == name)
        return places[bind];
    const auto found = std::find(m_names.begin(), m_names.end(), name);
    const int place = found == m_names.end() ? -1 : static_cast<int>(found - m_names.begin());
    if (bind == places.size())
        places.push_back(place);
    return place;
}
