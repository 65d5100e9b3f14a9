#pragma once

#include "CloudFile/ICloudFile.h"
#include "CloudFile/context/ContextManager.h"
#include "CloudFile/sync/CloudFileProcessQueue.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/CloudFile/store/Store.h"

#include <gmock/gmock.h>

using namespace Varnu;
using namespace ZQ::Testing;
using namespace testing;

constexpr std::size_t MiB = 1 << 20;

// An account's cloud files, without windows.
class NetDisk {
public:
    explicit NetDisk(const std::string& account) : context(G::ContextManager()->GetContext(account)) {}

    static std::filesystem::path FolderOf(const std::string& account) {
        return CCodecConvertHelper::UnicodeToUtf8(CGlobalPathManager::GetAppFolderFile(account));
    }

    record_list_t Records() const {
        return Await([&](auto done) { context->CloudFileInfoManager()->AsyncLoadAllFile(done); });
    }
    record_ptr Record(const std::string& name) const {
        const auto records = Records();
        const auto found = std::ranges::find(records, name, &Bean::CCloudFileInfoBean::m_fileName);
        return found == records.end() ? nullptr : *found;
    }
    record_ptr Add(const std::filesystem::path& file) const {
        return Await([&](auto done) { context->CloudFileInfoManager()->AddNewFiles({Wide(file)}, done); })
            .at(0);
    }
    // Returns when it has begun.
    void Start(const record_ptr& record) const {
        Await([&](auto done) { context->CloudFileProcessQueue()->Push({record}, done); });
    }
    // The record when its upload has ended; null when it is gone.
    record_ptr Finish(const std::string& name) const {
        record_ptr record;
        EXPECT_TRUE(WaitFor(
            [&] { return !(record = Record(name)) || record->m_state != Bean::cloudfile_uploading; }));
        return record;
    }
    record_ptr Upload(const std::filesystem::path& file) const {
        const record_ptr record = Add(file);
        Start(record);
        return Finish(record->m_fileName);
    }

    const context_ptr context;

private:
    static record_list_t Await(const std::function<void(const list_callback_t&)>& ask) {
        const auto answer = std::make_shared<std::optional<record_list_t>>();
        ask(OnUIThread([answer](bool, const record_list_t& records) { *answer = records; }));
        EXPECT_TRUE(WaitFor([&] { return answer->has_value(); }));
        return answer->value_or(record_list_t());
    }
};

// Each test has an account of its own, at a store that works.
class NetDiskTest : public Test {
protected:
    NetDiskTest() {
        store.Reset();
        Settle();
        TakeMessages();
    }
    ~NetDiskTest() override {
        disk.context->Finish();
        store.Reset();
        Store::WriteSettings(store.GetPort());
        CSystemSettings::Set("cloudTimeoutSeconds", 60);
        TimeHelper::SetNow(0);
    }

    static std::filesystem::path EmptyFolder(const std::string& account) {
        remove_all(NetDisk::FolderOf(account));
        create_directories(NetDisk::FolderOf(account));
        return NetDisk::FolderOf(account);
    }
    static std::string NewAccount() {
        static int count = 0;
        return "user" + std::to_string(++count) + "@example.org";
    }
    std::string Stored(const record_ptr& record) const {
        return store.Object(disk.context->GetUserId() + "/" + record->m_guid + "/" + record->m_fileName);
    }
    // Waits for the first.
    static std::vector<std::wstring> Messages() {
        std::vector<std::wstring> messages;
        WaitFor([&] { return Settle(), !(messages = TakeMessages()).empty(); });
        return messages;
    }

    const Store& store = Store::Get();
    const std::string account = NewAccount();
    const std::filesystem::path folder = EmptyFolder(account);
    const NetDisk disk{account};
};
