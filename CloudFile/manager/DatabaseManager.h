#pragma once

#include "CloudFile/manager/CloudFileInfoBean.h"
#include "OrmLib/orm/Database.h"

namespace Varnu {

using VarnuDatabase = ZQ::ORM::CDatabase;

// The records of one account, in "rorir.db" in its folder. Failures throw ZQ::ORM::CDatabaseError. Record
// loop only.
class CDatabaseManager {
public:
    using row_t = ZQ::ORM::BeanPointerT<Bean::CCloudFileInfoBean>;

    virtual ~CDatabaseManager() = default;

    void InitForUser(const std::string& account);
    // False also when the file has gone with the account's folder.
    bool IsOpen() const;

    // Transactions don't nest: the first end ends them all.
    void BeginTransaction();
    void CommintTransaction();
    void RollbackTransaction();

    row_t GetCloudFileInfo(const std::string& guid);
    std::vector<row_t> QueryAllCloudFileInfo(); // the newest first
    row_t CopyCloudFileInfoBean(const Bean::CCloudFileInfoBean& record);
    // What was being uploaded when the program ended counts as failed.
    void InitCloudFileState();
    // False when one wasn't there.
    bool DeleteItem(const std::string& guid);
    bool DeleteItemList(const std::vector<std::string>& guids);

private:
    void __Checkersion();
    void __OnModuleVersionChanged();
    void __Expect(bool succeeded);

    VarnuDatabase m_database;
    bool m_inTransaction = false;
    std::wstring m_path; // empty until it is open
};

} // namespace Varnu
