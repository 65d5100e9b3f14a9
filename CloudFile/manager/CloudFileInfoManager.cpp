/*
 * Keeps an account's records by running one operation after another on the record loop. The proxy
 * takes calls from any thread and posts them; Run opens the database when needed, executes the
 * operation and turns a database error into a rollback and a message. Answers are called on the
 * record loop, and OnUIThread wraps a callback that belongs to the UI. Operations that change what
 * others show post a notice, upon which the views read the records again.
 */
#include "CloudFile/manager/CloudFileInfoManager.h"

#include "CloudFile/helper/FileHashUtils.h"
#include "CloudFile/helper/TextCodecUtils.h"
#include "CloudFile/manager/DatabaseManager.h"
#include "CloudFile/sync/StoreAddresses.h"
#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/loop/OrderedPoster.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "OrmLib/orm/DatabaseError.h"

#include <boost/make_shared.hpp>

#include <filesystem>

namespace Varnu {
namespace {

using Bean::CCloudFileInfoBean;

constexpr int kShortestLink = 7 * 86400; // with less left, a content that is picked again is stored anew

// What the operations do on the record loop.
class CloudFileInfoManagerImpl : public CBaseContextObject {
public:
    using CBaseContextObject::CBaseContextObject;

    // Runs one of the others on an open database.
    void Run(const std::function<void()>& operation) {
        const auto database = GetContext()->DatabaseManager();
        try {
            if (!database->IsOpen())
                database->InitForUser(GetContext()->GetAccount());
            CallCopy(operation);
        } catch (const ZQ::ORM::CDatabaseError& error) {
            // The error may have come between begin and commit. If the transaction stayed open,
            // the next operations would join it. Without one this does nothing.
            database->RollbackTransaction();
            // What comes late for a deleted account is of no interest any more.
            if (FileActionUtils::IsExists(CGlobalPathManager::GetAppFolderFile(GetContext()->GetAccount())))
                UI::Dlg::CToastDialog::ShowMessage(
                    AnyFormatString(LangUtils::GetMText("The list of cloud files can't be kept: %1%"),
                                    TextCodecUtils::Guess(error.what())));
        }
    }

    record_list_t Load() {
        // Only before the first reading: later, a record in the state "uploading" may belong to an
        // upload that is under way, and would be marked as failed. The flag is set after the call,
        // so that an error lets the next reading try again.
        if (!m_loadedOnce)
            __Database().InitCloudFileState();
        m_loadedOnce = true;
        record_list_t records;
        for (const auto& row : __Database().QueryAllCloudFileInfo())
            records.push_back(__HandOut(row));
        return records;
    }

    // The whole batch is one transaction, and the answer has the order of the paths. When two
    // paths have the same content, the second finds the row that the first has just added and is
    // handed out with its own name.
    record_list_t AddNewFiles(const std::vector<std::wstring>& paths) {
        record_list_t records;
        __Database().BeginTransaction();
        for (const std::wstring& path : paths) {
            // One may have come with a stranger's archive, and lead to any file of the person's.
            const record_ptr record = __Describe(FileActionUtils::FollowLink(path));
            auto row = __Database().GetCloudFileInfo(record->m_guid);
            // Links last 30 days. A record made 20 days ago has 10 left and is kept; one made 25
            // days ago has 5 left, so its row is replaced by one with a new link that is uploaded
            // again. It is worked out here because the row is deleted next.
            const bool isKept = row.IsValid() && row->m_expiry > TimeHelper::Now() + kShortestLink;
            if (row.IsValid() && !isKept)
                row.Delete();
            // Only the path is renewed; the state stays failed until the upload is started again.
            if (isKept && row->IsFailed()) { // the file may have been moved since
                row->m_fullPath = record->m_fullPath;
                row.Update();
            }
            records.push_back(isKept ? __HandOutAs(record->m_fileName, row)
                                     : __HandOut(__Database().CopyCloudFileInfoBean(*record)));
        }
        __Database().CommintTransaction();
        // After the commit, so that a batch that failed isn't announced.
        FireInfoChange();
        return records;
    }

    // Rows that exist are left alone, with their state and link, so the same record may be given
    // repeatedly.
    void AddNewBeans(const record_list_t& records) {
        __Database().BeginTransaction();
        for (const record_ptr& record : records)
            if (!__Database().GetCloudFileInfo(record->m_guid).IsValid())
                __Database().CopyCloudFileInfoBean(*record);
        __Database().CommintTransaction();
        FireInfoChange();
    }

    // Whether that has changed anything.
    template <class Value>
    bool Set(const std::string& guid, Value CCloudFileInfoBean::*field, const Value& value) {
        // Puts the new value in and compares the old one with it. An equal value is neither
        // written nor reported, which spares the views a reading. A missing row isn't made again,
        // so a late report can't bring back a deleted file.
        auto row = __Database().GetCloudFileInfo(guid);
        if (!row.IsValid() || std::exchange(*row.GetBean().*field, value) == value)
            return false;
        row.Update();
        return true;
    }

    void Delete(const std::vector<std::string>& guids) {
        if (__Database().DeleteItemList(guids))
            FireInfoChange();
    }

    void FireInfoChange() {
        GetContext()->PostNotice([](CNotifyManager& hub) { hub.OnFileInfoChanged.Fire(); });
    }

private:
    CDatabaseManager& __Database() { return *GetContext()->DatabaseManager(); }

    static record_ptr __HandOut(const CDatabaseManager::row_t& row) {
        // Changes only the record in memory. No Update follows, so the row keeps its address as it
        // was stored; a caller that updates the row must do it before this.
        row->m_url = StoreAddresses::WithEncodedPath(row->m_url);
        return row.GetBean();
    }

    // The person knows a file by the name that was picked now. One on its way is stored under the other.
    static record_ptr __HandOutAs(const std::string& name, const CDatabaseManager::row_t& row) {
        // A copy, so that the name picked now doesn't get into the row's own record.
        const auto record = boost::make_shared<CCloudFileInfoBean>(*__HandOut(row));
        (record->IsUploaded() ? record->m_fileName : record->m_pickedName) = name;
        return record;
    }

    // A file that can't be read has no fingerprint and no length.
    record_ptr __Describe(const std::wstring& path) {
        const auto record = CCloudFileInfoBean::CreateNew(CFileHashUtils::HashWholeFile(path),
                                                          CCodecConvertHelper::UnicodeToUtf8(path));
        record->m_fileName = CCodecConvertHelper::UnicodeToUtf8(FileActionUtils::GetFileName(path));
        // The fingerprint in the path keeps files of the same name but different content apart.
        record->m_url = StoreAddresses::MakeLink(
            StoreAddresses::MakePath({GetContext()->GetUserId(), record->m_fileMD5, record->m_fileName}),
            StoreAddresses::FormatTime(record->m_createDate));
        std::error_code error;
        const auto size = std::filesystem::file_size(record->m_fullPath, error);
        // On an error file_size gives the largest number there is, not 0. A file whose length is
        // known but whose bytes couldn't be read gets 0 as well.
        record->m_len = error || record->m_guid.empty() ? 0 : size;
        return record;
    }

    bool m_loadedOnce = false;
};

class CloudFileInfoManagerProxy : public ICloudFileInfoManager {
public:
    explicit CloudFileInfoManagerProxy(const context_ptr& context)
        : ICloudFileInfoManager(context)
        , m_impl(context) {}

    // An empty operation is enough, as Run opens the database first.
    void Init() override { __Post({}); }
    void RunOut() override { m_poster.RunOut(std::chrono::seconds(30)); }

    void AsyncLoad(const query_t&, const list_callback_t& callback) override {
        // The captures are copies, here and below: the operation runs after the caller has
        // returned, when references to its arguments could be dangling. The query isn't used, as
        // all records are given at once.
        __Post([=, this] { CallCopy(callback, false, m_impl.Load()); });
    }
    void AsyncLoadAllFile(const list_callback_t& callback) override {
        __Post([=, this] { CallCopy(callback, true, m_impl.Load()); });
    }
    void AddNewFiles(const std::vector<std::wstring>& paths, const list_callback_t& callback) override {
        __Post([=, this] { CallCopy(callback, false, m_impl.AddNewFiles(paths)); });
    }
    void AddNewBeans(const record_list_t& records) override {
        __Post([=, this] { m_impl.AddNewBeans(records); });
    }

    void SetItemState(const std::string& guid, Bean::cloudfile_state state) override {
        __Post([=, this] {
            // The type is named because the field is an int and the value an enum, from which the
            // template couldn't deduce one type.
            if (m_impl.Set<int>(guid, &CCloudFileInfoBean::m_state, state))
                GetContext()->PostNotice([](CNotifyManager& hub) {
                    hub.OnFileInfoChanged.Fire();
                    hub.OnFileSetStoreSizeProgress.Fire();
                });
        });
    }
    void SetItemUploadId(const std::string& guid, const std::string& uploadId) override {
        __Post([=, this] {
            if (m_impl.Set(guid, &CCloudFileInfoBean::m_uploadId, uploadId))
                m_impl.FireInfoChange();
        });
    }
    void SetItemUploadParts(const std::string& guid, int count) override {
        // No notice here: each one makes CUploadProgressForm read all records again, which would
        // be too much for every single part.
        __Post([=, this] { m_impl.Set(guid, &CCloudFileInfoBean::m_alreadyUploadParts, count); });
    }

    void DeleteItem(const std::string& guid) override { DeleteItemList({guid}); }
    void DeleteItemList(const std::vector<std::string>& guids) override {
        __Post([=, this] { m_impl.Delete(guids); });
    }

private:
    // The context keeps this object until its tasks have run out.
    void __Post(const std::function<void()>& operation) {
        m_poster.Post([this, operation] { m_impl.Run(operation); });
    }

    CloudFileInfoManagerImpl m_impl;
    // Declared after m_impl and so destroyed before it, as its tasks use m_impl.
    COrderedPoster m_poster{LoopNS::CDbLoop::GetInstance()->Check().GetLoop()};
};

} // namespace

// The callback sits in one shared place, however often the wrapper is copied. The UI thread takes
// it out and destroys it there, so that a form it holds doesn't end on the record loop. A second
// answer would find it empty.
list_callback_t OnUIThread(list_callback_t callback) {
    const auto held = std::make_shared<list_callback_t>(std::move(callback));
    return [held](bool flag, const record_list_t& records) {
        UILoop::Post([=] { CallCopy(std::exchange(*held, {}), flag, records); });
    };
}

boost::shared_ptr<ICloudFileInfoManager> ICloudFileInfoManager::CreateOne(const context_ptr& context) {
    return boost::make_shared<CloudFileInfoManagerProxy>(context);
}

} // namespace Varnu
