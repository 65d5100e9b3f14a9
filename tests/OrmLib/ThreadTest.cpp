#include "Beans.h"

#include "OrmLib/session/OrmSession.h"

#include <atomic>
#include <thread>

using namespace OrmTest;

namespace {

// Each transaction adds a folder with two mails; no reader may ever see a part of one.
TEST_F(DatabaseTest, ReadersWorkWhileAWriterWrites) {
    static constexpr int kFolders = 200;
    std::atomic<bool> written = false;
    std::vector<std::thread> readers;
    for (int i = 0; i < 3; ++i)
        readers.emplace_back([this, &written] {
            CRecordingDatabase reader;
            Open(reader);
            int seen = 0;
            for (bool last = false; !last;) {
                last = written;
                std::vector<BeanPointerT<MailBean>> mails;
                reader.PrepareQuery<MailBean>()->Set("where folderid>{id}").Bind("id", 0).Query(mails);
                const int folders = static_cast<int>(mails.size()) / 2;
                EXPECT_EQ(mails.size() % 2, 0u);
                EXPECT_GE(folders, seen);
                seen = folders;
                EXPECT_EQ(reader.QueryForId<FolderBean>(seen).IsValid(), seen > 0);
            }
            EXPECT_EQ(seen, kFolders);
        });
    for (unsigned int i = 0; i < kFolders; ++i) {
        COrmSession session;
        EXPECT_EQ(database.BeginTransaction(), 0);
        const int folder = AddFolder("folder")->recordId;
        for (const unsigned int uid : {2 * i, 2 * i + 1})
            database.CopyBean(MailBean{std::to_string(uid), folder, uid});
        EXPECT_EQ(database.CommitTransaction(), 0);
    }
    written = true;
    for (std::thread& reader : readers)
        reader.join();
}

TEST_F(DatabaseTest, TheLogStaysBoundedWhileAWriterNeverRests) {
    auto mail = database.CopyBean(MailBean{"a", AddFolder("Inbox")->recordId, 1});
    mail->content.resize(4'000'000);
    for (int i = 0; i < 40; ++i) {
        mail.Update();
        EXPECT_LT(std::filesystem::file_size(path + "-wal"), 90'000'000u);
    }
    mail->content.resize(90'000'000);
    mail.Update();
    mail->content.clear();
    for (int i = 0; i < 2; ++i)
        mail.Update();
    EXPECT_LE(std::filesystem::file_size(path + "-wal"), 40'000'000u) << "a large change leaves a large log";
    database.Close();
    EXPECT_FALSE(std::filesystem::exists(path + "-wal"));
}

} // namespace
