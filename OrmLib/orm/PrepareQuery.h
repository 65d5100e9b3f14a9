#pragma once

#include "OrmLib/orm/BeanQueries.h"

#include <list>

namespace ZQ::ORM {

// A statement over a text in which values stand as names in braces: "m_name={name}".
class CNamedStatement {
public:
    explicit CNamedStatement(const boost::shared_ptr<CDatabaseConnection>& connection);
    ~CNamedStatement();
    CNamedStatement(const CNamedStatement&) = delete;
    CNamedStatement& operator=(const CNamedStatement&) = delete;

    void Prepare(std::string_view sql);
    // Whether the text is a whole query and not just a condition.
    static bool IsSelect(std::string_view sql);

    template <class V>
    void Bind(std::string_view name, const V& value) {
        m_statement->Bind(name, value);
    }
    // The statement reads texts and bytes where they are, so they are kept here.
    void Bind(std::string_view name, std::string value);
    void Bind(std::string_view name, std::vector<unsigned char> value);

    const boost::shared_ptr<CDatabaseConnection>& Connection() const { return m_connection; }
    const boost::shared_ptr<IStatementBindRaw>& Statement() const { return m_statement; }

private:
    boost::shared_ptr<CDatabaseConnection> m_connection;
    std::vector<std::string> m_bind_names;
    std::list<std::string> m_texts;
    std::list<std::vector<unsigned char>> m_blobs;
    boost::shared_ptr<IStatementBindRaw> m_statement;
};

// A query whose rows become beans of class T. Made by CDatabase::PrepareQuery.
template <class T>
class PrepareQueryT {
public:
    explicit PrepareQueryT(const boost::shared_ptr<CDatabaseConnection>& connection)
        : m_statement(connection) {}

    // Set it before Set to get equal rows once.
    bool m_distinct = false;

    // For the bean of a table: what follows "select me.* from <table> me", or a whole text that begins with
    // "select ".
    PrepareQueryT& Set(const std::string& condition) {
        const CTableMetaInfo& table = __Connection()->Database()->template GetTableInfo<T>();
        if (CNamedStatement::IsSelect(condition))
            m_statement.Prepare(condition);
        else
            m_statement.Prepare(table.CreateQueryAllSql(m_distinct) + " " + condition);
        return *this;
    }

    // For any class with TableMetaInfo: a whole text, whose result columns are read by name.
    PrepareQueryT& SimpleSet(const std::string& sql) {
        m_statement.Prepare(sql);
        return *this;
    }

    // The value is copied; ColumnValue.h says which ones there are, lists among them. Where a name stands
    // twice, only its first place gets it: use two names.
    template <class V>
    PrepareQueryT& Bind(std::string_view name, const V& value) {
        m_statement.Bind(name, ToColumnValue(value));
        return *this;
    }

    // Appends a handle for each row.
    void Query(std::vector<BeanPointerT<T>>& out) {
        BeanQueryForConditionT<T>::Run(__Connection(), m_statement.Statement(), out);
    }

    // For a text that gives no rows, such as a deletion. Neither hooks nor the session cache learn of it.
    void Execute() { __Connection()->ExecuteSql(m_statement.Statement()); }

    // The first row, or a handle that isn't valid.
    BeanPointerT<T> QueryOne() {
        std::vector<BeanPointerT<T>> rows;
        Query(rows);
        return rows.empty() ? BeanPointerT<T>() : rows.front();
    }

private:
    const boost::shared_ptr<CDatabaseConnection>& __Connection() const { return m_statement.Connection(); }

    CNamedStatement m_statement;
};

} // namespace ZQ::ORM
