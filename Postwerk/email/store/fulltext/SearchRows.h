#pragma once

#include "OrmLib/orm/Database.h"

// What the statements of the index read.
namespace Varnu::PluginNS {

// Result columns "id" and, where there is one, "value".
struct index_number_row_t {
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor) {
        visitor& ZQ::ORM::OrmFieldT("id", id) & ZQ::ORM::OrmFieldT("value", value);
    }

    int id = 0;
    int value = 0;
};

// Its values are bound by name.
template <class Row = index_number_row_t>
boost::shared_ptr<ZQ::ORM::PrepareQueryT<Row>> PrepareSql(ZQ::ORM::CDatabase& database, const std::string& sql) {
    const auto query = database.PrepareQuery<Row>();
    query->SimpleSet(sql);
    return query;
}

template <class Row>
std::vector<ZQ::ORM::BeanPointerT<Row>> ReadRows(ZQ::ORM::PrepareQueryT<Row>& query) {
    std::vector<ZQ::ORM::BeanPointerT<Row>> rows;
    query.Query(rows);
    return rows;
}

} // namespace Varnu::PluginNS
