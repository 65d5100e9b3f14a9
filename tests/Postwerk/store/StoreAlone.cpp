/*
 * Cuts the process-wide table of account services down to the store, with idle objects for the
 * rest, and records error texts instead of showing them. The fixture's constructor makes these
 * changes and its destructor undoes them, so an account has to be created between the two. The
 * helpers fill in folders and query a database file from outside the process.
 */
#include "StoreAlone.h"

#include "Postwerk/notify/AppActions.h"

#include <fstream>

namespace {

struct Idle : CBaseContextObject {
    using CBaseContextObject::CBaseContextObject;
};

struct Writer : CBaseContextObject {
    using CBaseContextObject::CBaseContextObject;
    void Init() {
        GetContext()->AppRes()->EMailDatabaseWriteManager()->Init();
        CEMailWriteDatabaseLoop::GetInstance()->Check();
    }
};

struct FolderTypes : CBaseContextObject, IFolderTypeMap {
    using CBaseContextObject::CBaseContextObject;
    // Type 4 is the second one that AddFolders adds, so it gets id 2, the trash; every other type
    // maps to 0.
    int GetFolderId(int type) override { return type == 4 ? 2 : 0; }
};

} // namespace

StoreAlone::StoreAlone() {
    using enum AccountService;
    auto& table = CAccountServices::Table();
    const std::set store{PathManager,          EMailAccountManager,       EMailSettingManager,
                         EMailDatabaseManager, EMailDatabaseWriteManager, EMailDatabaseListener};
    for (auto& [id, service] : table)
        if (!store.contains(id))
            service = {CAccountServices::Construct<Idle>, {}};
    table[EMailSyncToDbLoop] = {CAccountServices::Construct<Writer>,
                                {{AccountStep::OpenDatabases, CAccountServices::Call(&Writer::Init)}}};
    table[EMailFolderMapping] = {CAccountServices::Construct<FolderTypes>, {}};
    // The callback holds this, so the destructor must put the former one back before told is gone.
    m_showError = std::exchange(CAppActions::Table().showError,
                                [this](const std::wstring& text) { told.push_back(text); });
}

StoreAlone::~StoreAlone() {
    CAccountServices::Table() = m_services;
    CAppActions::Table().showError = m_showError;
}

void StoreAlone::AddFolders(const StoreAccount& account) {
    for (const int type : {1, 4, 2, 0})
        account.AddFolder("folder of type " + std::to_string(type), type);
}

std::string StoreAlone::Sqlite3(const std::filesystem::path& file, const std::string& sql) {
    // The temporary stream closes at the end of this statement, so the whole text is in the file
    // before the shell reads it.
    std::ofstream("input.sql") << sql << "\n";
    const std::string command = "sqlite3 -bail '" + file.string() + "' <input.sql >output.txt";
    EXPECT_EQ(std::system(command.c_str()), 0) << sql;
    std::ifstream output("output.txt");
    std::string text(std::istreambuf_iterator<char>(output), {});
    if (text.ends_with('\n'))
        text.pop_back();
    return text;
}
