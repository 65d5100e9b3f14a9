#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace ZQ::ORM {

// What the schema says of a column.
enum ColumnFlag : int {
    kPrimaryKey = 1,
    kForeignKey = 2,
    kAutoIncrement = 4,
    kIndexed = 8,
    kUniqueIndex = 16,
};

// What happens to a row when the row that it refers to is deleted, or gets another key.
enum RelationFlag : int {
    kDeleteCascade = 0x101,
    kDeleteSetNull = 0x102,
    kUpdateCascade = 0x208,
    kUpdateSetNull = 0x210,
};

// An SQL text in which each "?" has a name.
struct sql_context_t {
    std::string m_sql;
    std::vector<std::string> m_bind_names;
};

struct CTableRelationship {
    std::string GenerateRelationshipSql() const;

    std::string table;
    std::string column;
    int flags;
};

class CTableColumn {
public:
    CTableColumn(std::string_view name, std::string type, int flags)
        : m_name(name)
        , m_type(std::move(type))
        , m_flags(flags) {}

    const std::string& GetName() const { return m_name; }
    bool IsPrimaryKey() const { return m_flags & kPrimaryKey; }
    bool IsAutoIncPrimaryKey() const { return IsPrimaryKey() && m_flags & kAutoIncrement; }
    bool IsIndexField() const { return m_flags & kIndexed; }
    bool IsUniqueIndexField() const { return m_flags & kUniqueIndex; }

    std::string GetDbType() const;
    const std::optional<CTableRelationship>& GetRelationship() const { return m_relationship; }
    void SetRelationShip(std::string_view table, std::string_view column, int flags);

private:
    std::string m_name;
    std::string m_type;
    int m_flags;
    std::optional<CTableRelationship> m_relationship;
};

// A table and its columns, and every SQL text that the mapping runs on it by itself. Existing files hold
// these texts in their schema.
class CTableMetaInfo {
public:
    explicit CTableMetaInfo(std::string name) : m_name(std::move(name)) {}

    const std::string& GetTableName() const { return m_name; }
    // The reference holds until the next column is added.
    CTableColumn& AddColumn(std::string_view name, std::string type, int flags);
    int GetColumnCount() const { return static_cast<int>(m_columns.size()); }
    const CTableColumn& GetItem(int i) const { return m_columns[i]; }

    // The key that SQLite gives to new rows.
    bool HasAutoIncKey() const { return m_autoIncKey >= 0; }
    const std::string& GetAutoIncKeyColumn() const;

    std::string CreateCreateTableSql() const;
    std::vector<std::string> CreateTableIndexSql() const;
    sql_context_t CreateInsertSql() const;
    // These three throw when the table has no primary key.
    sql_context_t CreateUpdateSql() const;
    sql_context_t CreateDeleteSql() const;
    sql_context_t CreateQueryByIdSql() const;
    // A condition may follow, in which the table is called "me".
    std::string CreateQueryAllSql(bool distinct) const;

private:
    std::vector<std::string> __ColumnNames(bool (*wanted)(const CTableColumn&)) const;
    std::vector<std::string> __KeyNames() const;
    sql_context_t __ForKey(const std::string& start) const;

    std::string m_name;
    std::vector<CTableColumn> m_columns;
    int m_autoIncKey = -1;
};

} // namespace ZQ::ORM
