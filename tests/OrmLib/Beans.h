/*
 * Shared ground for the database tests. The fixture starts each test with a new file, both beans
 * registered and their tables created, and closes and removes the file at the end.
 * CRecordingDatabase answers the database's bean hooks by adding a line to one list and giving the
 * bean a pointer to that list, so that the hooks of FolderBean write into it too. A bean's own
 * hook therefore needs the database's hook to have run first, and the pointer is good only while
 * the database object lives.
 */
#pragma once

#include "OrmLib/orm/Database.h"

#include <gmock/gmock.h>

#include <filesystem>

// Beans of two tables, a database object that writes down what it hears, and a file that a test begins
// without.
namespace OrmTest {

using namespace ZQ::ORM;

// Every hook, and a part in the session cache.
struct FolderBean {
    // Stays 0 in a new bean, since the insert leaves out the auto-increment column; the bean that
    // CopyBean gives back has the table's number.
    int recordId = 0;
    std::string name;
    std::vector<std::string>* events = nullptr; // given by the database hook

    static const char* GetClassName() { return "folderBean_t"; }
    int SessionKey() const { return recordId; }
    void TableMetaInfo(IColumnVisitor& visitor) {
        visitor& OrmFieldT("recordid", recordId, kPrimaryKey | kAutoIncrement) &
            OrmFieldT("m_name", name, kIndexed);
    }

    void OnCreated() { events->push_back("bean created " + std::to_string(recordId)); }
    void OnBeforeUpdating() { events->push_back("bean before updating"); }
    void OnUpdated() { events->push_back("bean updated"); }
    void OnDeleting() { events->push_back("bean deleting"); }
    void OnBeanLoaded() { events->push_back("bean loaded " + name); }
};

// Every type of column, a key that the caller gives, no hooks and no session.
struct MailBean {
    // Tests fill this bean by position, as in MailBean{"a", 99, 1} for key, folder and uid, so the
    // order of the fields matters.
    std::string key;
    int folderId = 0;
    unsigned int uid = 0;
    unsigned long long priority = 0;
    std::string subject = {};
    std::vector<unsigned char> content = {};

    static const char* GetClassName() { return "mailBean_t"; }
    // Also as a template over the visitor.
    template <class Visitor>
    void TableMetaInfo(Visitor& visitor) {
        // The 30 ends up as VARCHAR(30). Of the two index flags on uid only the unique index comes
        // into being, as SchemaTest shows.
        visitor& OrmFieldT("m_key", key, kPrimaryKey, 30) &
            OrmFieldT("folderid", folderId, 0, "folderBean_t", "recordid", kDeleteCascade | kUpdateCascade) &
            OrmFieldT("uid", uid, kUniqueIndex | kIndexed) & OrmFieldT("display_priority", priority) &
            OrmFieldT("m_subject", subject) & OrmFieldT("m_content", content);
    }
};

// One value of a query.
template <class X>
struct ValueBean {
    X value{};
    void TableMetaInfo(IColumnVisitor& visitor) { visitor& OrmFieldT("value", value); }
};

class CRecordingDatabase : public CDatabase {
public:
    void OnBeanLoad(const std::string& table, void* bean) override { __Record(table + " loaded", bean); }
    void OnBeanUpdated(const std::string& table, void* bean) override { __Record(table + " updated", bean); }
    void OnBeanDeleting(const std::string& table, void* bean) override {
        __Record(table + " deleting", bean);
    }
    void OnBeanCreated(const std::string& table, void* bean) override { __Record(table + " created", bean); }
    void OnBeanBeforeUpdating(const std::string& table, void* bean) override {
        __Record(table + " before updating", bean);
    }

    // The vector object itself stays in place and is merely emptied, so the pointers that beans
    // hold go on working.
    std::vector<std::string> TakeEvents() { return std::exchange(m_events, {}); }

    // The single value that a select text gives as "value".
    template <class X>
    X Get(const std::string& sql) {
        // The text must give a row, as an aggregate like count(*) does even for an empty table,
        // because the result is used without asking IsValid.
        return PrepareQuery<ValueBean<X>>()->SimpleSet(sql).QueryOne()->value;
    }

private:
    void __Record(std::string event, void* bean) {
        m_events.push_back(std::move(event));
        static_cast<FolderBean*>(bean)->events = &m_events;
    }

    std::vector<std::string> m_events;
};

class DatabaseTest : public testing::Test {
protected:
    DatabaseTest() {
        RemoveFile();
        Open(database);
        database.CreateModel();
    }
    ~DatabaseTest() override {
        database.Close();
        RemoveFile();
    }

    // Creates no tables, so a test can open a second connection to a file that has them.
    void Open(CDatabase& other) const {
        other.Open(path, false);
        other.RegisterBeanClass<MailBean>();
        other.RegisterBeanClass<FolderBean>();
    }

    BeanPointerT<FolderBean> AddFolder(const std::string& name) {
        return database.CopyBean(FolderBean{0, name});
    }

    static std::string ErrorOf(const std::function<void()>& action) {
        try {
            action();
        } catch (const CDatabaseError& error) {
            return error.what();
        }
        return "no error";
    }

    void RemoveFile() const {
        // SQLite names the log and its index by adding to the path. Removing a file that isn't
        // there is no error.
        for (const char* suffix : {"", "-wal", "-shm"})
            std::filesystem::remove(path + suffix);
    }

    const std::string path = std::filesystem::current_path() / "b\xC3\xBCro.db";
    CRecordingDatabase database;
};

} // namespace OrmTest
