#pragma once

#include "OrmLib/orm/OrmField.h"
#include "OrmLib/orm/Statement.h"

namespace ZQ::ORM {

// Hands every column, whatever its type, to the template Visit of V.
template <class V>
class ColumnVisitorT : public IColumnVisitor {
public:
    IColumnVisitor& operator&(const OrmFieldT<int>& field) override { return __Visit(field); }
    IColumnVisitor& operator&(const OrmFieldT<unsigned int>& field) override { return __Visit(field); }
    IColumnVisitor& operator&(const OrmFieldT<unsigned long long>& field) override { return __Visit(field); }
    IColumnVisitor& operator&(const OrmFieldT<std::string>& field) override { return __Visit(field); }
    IColumnVisitor& operator&(const OrmFieldT<std::vector<unsigned char>>& field) override {
        return __Visit(field);
    }

private:
    template <class X>
    IColumnVisitor& __Visit(const OrmFieldT<X>& field) {
        static_cast<V*>(this)->Visit(field);
        return *this;
    }
};

// The type of a column in the schema.
template <class X>
struct DbMetaTypeT {
    static std::string GetDbType(int size) {
        if constexpr (std::is_same_v<X, int>)
            return "INTEGER";
        else if constexpr (std::is_same_v<X, unsigned int>)
            return "UNSIGNED INTEGER";
        else if constexpr (std::is_same_v<X, unsigned long long>)
            return "BIGINT";
        else if constexpr (std::is_same_v<X, std::string>)
            return size == 0 ? "TEXT" : "VARCHAR(" + std::to_string(size) + ")";
        else
            return "BLOB";
    }
};

// Describes the table of the bean.
class TableMetaInfoVisitor : public ColumnVisitorT<TableMetaInfoVisitor> {
public:
    explicit TableMetaInfoVisitor(CTableMetaInfo& table) : m_table(table) {}

    template <class X>
    void Visit(const OrmFieldT<X>& field) {
        auto& column = m_table.AddColumn(field.name, DbMetaTypeT<X>::GetDbType(field.size), field.flags);
        if (field.hasRelation)
            column.SetRelationShip(field.referencedTable, field.referencedColumn, field.relationFlags);
    }

private:
    CTableMetaInfo& m_table;
};

// Binds the bean to a statement, which passes over the columns that it has no parameter for.
class TableMetaBindInfoVisitor : public ColumnVisitorT<TableMetaBindInfoVisitor> {
public:
    explicit TableMetaBindInfoVisitor(IStatementBindRaw& statement) : m_statement(statement) {}

    template <class X>
    void Visit(const OrmFieldT<X>& field) {
        // Reads as 0 or as an empty text once the other row is gone, and must not go back as its key.
        const bool refersToNothing =
            (field.relationFlags & kDeleteSetNull) == kDeleteSetNull && *field.value == X();
        if (!refersToNothing)
            m_statement.Bind(field.name, *field.value);
    }

private:
    IStatementBindRaw& m_statement;
};

// Reads the bean from a result row; what the row lacks stays as it is.
class TableMetaAssignInfoVisitor : public ColumnVisitorT<TableMetaAssignInfoVisitor> {
public:
    explicit TableMetaAssignInfoVisitor(IStatementAssignRow& row) : m_row(row) {}

    template <class X>
    void Visit(const OrmFieldT<X>& field) {
        m_row.LoadValue(field.name, *field.value);
    }

private:
    IStatementAssignRow& m_row;
};

// Writes the key that a new row was given into the bean.
class TableColumnAssignHelper : public ColumnVisitorT<TableColumnAssignHelper> {
public:
    TableColumnAssignHelper(std::string_view column, long long key) : m_column(column), m_key(key) {}

    template <class X>
    void Visit(const OrmFieldT<X>& field) {
        if constexpr (IsOneOf<X, int, unsigned long long>)
            if (field.name == m_column)
                *field.value = static_cast<X>(m_key);
    }

private:
    std::string_view m_column;
    long long m_key;
};

} // namespace ZQ::ORM
