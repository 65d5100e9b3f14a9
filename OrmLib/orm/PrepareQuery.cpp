/*
 * Rewrites named places to "?", lists their names in order and keeps the bound values alive for
 * the statement. Prepare comes before Bind, since m_statement is null until then.
 */
#include "OrmLib/orm/PrepareQuery.h"

#include <boost/algorithm/string/predicate.hpp>

namespace ZQ::ORM {

CNamedStatement::CNamedStatement(const boost::shared_ptr<CDatabaseConnection>& connection)
    : m_connection(connection) {}

// m_statement is declared last and so is destroyed first, while the names and values it reads
// still exist.
CNamedStatement::~CNamedStatement() = default;

bool CNamedStatement::IsSelect(std::string_view sql) {
    return boost::algorithm::istarts_with(sql, "select ");
}

void CNamedStatement::Prepare(std::string_view sql) {
    static constexpr std::string_view kWordCharacters =
        "_0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";
    // The old statement goes before the name list that it refers to is changed.
    m_statement.reset();
    m_bind_names.clear();
    std::string text;
    for (std::size_t open; (open = sql.find('{')) != sql.npos;) {
        const std::size_t close = sql.find_first_not_of(kWordCharacters, open + 1);
        // "{name}" becomes "?", while "{}" or "{a b}" keeps its brace and the scan goes on behind
        // it.
        const bool isPlace = close != sql.npos && sql[close] == '}' && close > open + 1;
        text += sql.substr(0, open);
        if (isPlace)
            m_bind_names.emplace_back(sql.substr(open + 1, close - open - 1));
        text += isPlace ? '?' : '{';
        sql.remove_prefix(isPlace ? close + 1 : open + 1);
    }
    text += sql;
    m_statement = DatabaseFactory::CreateStatementBindAndAssign(m_connection, text, m_bind_names);
}

void CNamedStatement::Bind(std::string_view name, std::string value) {
    // A list never moves its elements, so earlier bound texts keep their address.
    m_statement->Bind(name, m_texts.emplace_back(std::move(value)));
}

void CNamedStatement::Bind(std::string_view name, std::vector<unsigned char> value) {
    m_statement->Bind(name, m_blobs.emplace_back(std::move(value)));
}

} // namespace ZQ::ORM
