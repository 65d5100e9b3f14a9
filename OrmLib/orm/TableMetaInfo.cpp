/*
 * Turns a table's column list into the SQL that creates, indexes, fills and reads it. AddColumn
 * and SetRelationShip describe the columns first; the Create methods only read that description,
 * so a text covers the columns added so far. Texts with values come with the names of their "?" in
 * the same order, by which the values are bound later.
 */
#include "OrmLib/orm/TableMetaInfo.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "OrmLib/orm/DatabaseError.h"

#include <boost/algorithm/string/join.hpp>

#include <algorithm>

using boost::algorithm::join;

namespace ZQ::ORM {

std::string CTableRelationship::GenerateRelationshipSql() const {
    // The flags of a pair share a high bit, so the whole value is compared: kDeleteSetNull &
    // kDeleteCascade is 0x100, not zero, and a plain bit test would take it for a cascade. If both
    // are set, cascade wins.
    const auto has = [this](int wanted) { return (flags & wanted) == wanted; };
    const char* onDelete = has(kDeleteCascade)   ? "ON DELETE CASCADE"
                           : has(kDeleteSetNull) ? "ON DELETE SET NULL"
                                                 : "";
    const char* onUpdate = has(kUpdateCascade)   ? "ON UPDATE CASCADE"
                           : has(kUpdateSetNull) ? "ON UPDATE SET NULL"
                                                 : "";
    // The referenced column also names the constraint: "groupid" of emailGroupBean_t gives
    // [fk_groupid_cc] REFERENCES [emailGroupBean_t]([groupid]).
    return AnyFormatString("CONSTRAINT [fk_%1%_cc] REFERENCES [%2%]([%1%]) %3% %4%", column, table, onDelete,
                           onUpdate);
}

std::string CTableColumn::GetDbType() const {
    // SQLite accepts AUTOINCREMENT only on an INTEGER primary key, so m_type must be that for such
    // a column.
    return m_type + (IsAutoIncPrimaryKey() ? " PRIMARY KEY AUTOINCREMENT "
                     : IsPrimaryKey()      ? " PRIMARY KEY "
                                           : "");
}

void CTableColumn::SetRelationShip(std::string_view table, std::string_view column, int flags) {
    m_relationship = CTableRelationship{std::string(table), std::string(column), flags};
}

CTableColumn& CTableMetaInfo::AddColumn(std::string_view name, std::string type, int flags) {
    // The count before the append is the index of the new column. The first matching column keeps
    // the role.
    if (flags == (kPrimaryKey | kAutoIncrement) && !HasAutoIncKey())
        m_autoIncKey = GetColumnCount();
    return m_columns.emplace_back(name, std::move(type), flags);
}

const std::string& CTableMetaInfo::GetAutoIncKeyColumn() const {
    if (!HasAutoIncKey())
        throw CDatabaseError("No Auto Inc Key");
    return m_columns[m_autoIncKey].GetName();
}

std::vector<std::string> CTableMetaInfo::__ColumnNames(bool (*wanted)(const CTableColumn&)) const {
    std::vector<std::string> names;
    for (const CTableColumn& column : m_columns)
        if (wanted(column))
            names.push_back(column.GetName());
    return names;
}

std::vector<std::string> CTableMetaInfo::__KeyNames() const {
    auto names = __ColumnNames([](const CTableColumn& column) { return column.IsPrimaryKey(); });
    // Without a key the condition would shrink to a bare "=?". Update, delete and query by id all
    // get their keys here.
    if (names.empty())
        throw CDatabaseError("No any primary key ,so can not update.");
    return names;
}

std::string CTableMetaInfo::CreateCreateTableSql() const {
    std::vector<std::string> definitions;
    for (const CTableColumn& column : m_columns) {
        std::string& definition = definitions.emplace_back(column.GetName() + " " + column.GetDbType());
        if (column.GetRelationship())
            definition += " " + column.GetRelationship()->GenerateRelationshipSql();
    }
    return "create table if not exists " + m_name + "(" + join(definitions, ",") + ");";
}

std::vector<std::string> CTableMetaInfo::CreateTableIndexSql() const {
    std::vector<std::string> statements;
    // Index names are shared by all tables of a database, so they contain the table name;
    // otherwise "if not exists" would silently skip the second of two equal names. A column with
    // both flags gets the unique index only.
    for (const CTableColumn& column : m_columns)
        if (column.IsUniqueIndexField())
            statements.push_back(
                AnyFormatString("CREATE UNIQUE INDEX if not exists [%2%_%1%_uindex] ON [%2%] ([%1%]);",
                                column.GetName(), m_name));
        else if (column.IsIndexField())
            statements.push_back(AnyFormatString(
                "CREATE INDEX if not exists [%2%_%1%_index] ON [%2%] ([%1%]);", column.GetName(), m_name));
    return statements;
}

// An auto-increment key is left out so that SQLite assigns it; other primary keys are inserted
// like normal columns.
sql_context_t CTableMetaInfo::CreateInsertSql() const {
    auto names = __ColumnNames([](const CTableColumn& column) { return !column.IsAutoIncPrimaryKey(); });
    const std::vector<std::string> places(names.size(), "?");
    // Braces evaluate from left to right, so the text is built before the names are moved away.
    return {"insert into " + m_name + "(" + join(names, ",") + ") values(" + join(places, ",") + ");",
            std::move(names)};
}

sql_context_t CTableMetaInfo::CreateUpdateSql() const {
    const auto keys = __KeyNames();
    auto names = __ColumnNames([](const CTableColumn& column) { return !column.IsPrimaryKey(); });
    // With key tagid and columns m_title and groupid this gives "set m_title=?,groupid=? where
    // tagid=?".
    std::string sql =
        "update " + m_name + "  set " + join(names, "=?,") + "=? where " + join(keys, "=? and ") + "=?";
    // The keys go last because their places follow those of the set list.
    names.insert(names.end(), keys.begin(), keys.end());
    return {std::move(sql), std::move(names)};
}

sql_context_t CTableMetaInfo::CreateDeleteSql() const {
    return __ForKey("delete from ");
}

sql_context_t CTableMetaInfo::CreateQueryByIdSql() const {
    return __ForKey("select * from ");
}

// Keys a and b give "where a=? and b=? ", so a row must match the whole key.
sql_context_t CTableMetaInfo::__ForKey(const std::string& start) const {
    auto keys = __KeyNames();
    std::string sql = start + m_name + " where " + join(keys, "=? and ") + "=? ";
    return {std::move(sql), std::move(keys)};
}

std::string CTableMetaInfo::CreateQueryAllSql(bool distinct) const {
    return std::string("select ") + (distinct ? "distinct " : "") + "me.* from " + m_name + " me";
}

} // namespace ZQ::ORM
