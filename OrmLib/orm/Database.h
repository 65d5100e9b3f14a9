#pragma once

#include "OrmLib/orm/BeanPointer.h"
#include "OrmLib/orm/PrepareQuery.h"

namespace ZQ::ORM {

// A database file and the bean classes whose tables it holds. Each thread that works on a file has an object
// of its own. Failures throw CDatabaseError.
//
// A bean class is default-constructible and copyable, has a static const char* GetClassName() with the name
// of its table, and shows its columns in TableMetaInfo (OrmField.h). It may have hooks (BeanHooks.h) and take
// part in the session cache (session/BeanEventManager.h). The mapping holds every bean by a
// boost::shared_ptr, so a hook can hand out its own bean.
class CDatabase : public CBeanRegistry {
public:
    CDatabase() = default;
    ~CDatabase() override;
    CDatabase(const CDatabase&) = delete;
    CDatabase& operator=(const CDatabase&) = delete;

    // For owners that want a lock around their database; the mapping takes none.
    virtual bool Lock(bool) { return false; }
    virtual bool Unlock() { return false; }

    // The path is UTF-8. A missing file is made, unless it is opened to read only.
    void Open(const std::string& path, bool readOnly);
    // Bean handles and queries that are left over throw from now on.
    void Close();

    // From any thread, while the database is open: what runs on it throws.
    void Interrupt();

    // Makes the tables and indexes that the file lacks.
    void CreateModel();

    // These three give SQLite's result code, 0 for success, and throw nothing. A commit that fails has rolled
    // back.
    int BeginTransaction();
    int CommitTransaction();
    int RollbackTransaction();
    // What SQLite said when one of them failed last.
    std::string GetTransactionError();

    // The owner's number for the state of the schema, 0 in a new file. False when the file can't be read or
    // written.
    bool QueryDatabaseVersion(int* version);
    bool SetDatabaseVersion(int version);

    // Runs all statements of the text. Neither hooks nor the session cache learn of it.
    void ExecuteSql(const std::string& sql);

    // Inserts a copy and gives the handle of it; the copy holds the key that the row was given.
    template <class T>
    BeanPointerT<T> CopyBean(const T& source) {
        const auto bean = boost::make_shared<T>();
        *bean = source;
        BeanInserterT<T>::Run(__Connection(), *bean);
        CallBeanOnCreated<T>::Do(__Connection(), *bean);
        return {bean, __Connection(), true};
    }

    // Loads a bean by its primary key. The handle isn't valid when there is no such row.
    template <class T, class K>
    BeanPointerT<T> QueryForId(const K& key) {
        BeanPointerT<T> handle(boost::make_shared<T>(), __Connection(), false);
        handle.QueryForId(key);
        return handle;
    }

    // db.PrepareQuery<CFolderBean>()->Set("where m_name={name}").Bind("name", name).Query(folders);
    template <class T>
    boost::shared_ptr<PrepareQueryT<T>> PrepareQuery() {
        return boost::make_shared<PrepareQueryT<T>>(__Connection());
    }

    // Appends every row of the table.
    template <class T>
    void QueryAllBean(std::vector<BeanPointerT<T>>& out) {
        BeanQueryAllT<T>::Run(__Connection(), out);
    }

private:
    const boost::shared_ptr<CDatabaseConnection>& __Connection();

    boost::shared_ptr<CDatabaseConnection> m_connection;
};

} // namespace ZQ::ORM
