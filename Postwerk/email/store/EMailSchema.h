#pragma once

#include "OrmLib/orm/Database.h"

namespace Varnu::PluginNS::EMailNS {

// Brings an open "emails.db", whose beans are registered, up to the current tables and indexes.
class CEMailSchema {
public:
    static constexpr int kVersion = 0x6000;

    explicit CEMailSchema(ZQ::ORM::CDatabase& database) : m_database(database) {}

    // Wholly, or it throws and the file is as it was. False for the file of a newer release, which is left
    // alone.
    bool CheckVersion();

private:
    void __Migrate(int version);
    void __OnModuleVersionChanged(int version);
    void __CheckTableColumn(const std::string& table, const std::string& column, const std::string& type,
                            const std::string& defaultValue);
    void __AddQueryIndexes();

    ZQ::ORM::CDatabase& m_database;
};

} // namespace Varnu::PluginNS::EMailNS
