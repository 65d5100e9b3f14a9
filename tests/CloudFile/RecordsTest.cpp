#include "CloudFile/helper/FileHashUtils.h"
#include "tests/CloudFile/NetDisk.h"

namespace {

using RecordsTest = NetDiskTest;

TEST_F(RecordsTest, TheFingerprintIsOfTheWholeUpToOneMiBAndOfASampleAbove) {
    const auto md5sum = [](const std::string& bytes) { return RunCommand({"md5sum"}, bytes).substr(0, 32); };
    const std::string whole = MakeRandomFile(folder / "whole", MiB),
                      large = MakeRandomFile(folder / "large", MiB + 1);
    std::string sample("\x01\0\x10\0\0\0\0\0", 8);
    for (int offset = 0; offset < 100; offset += 10)
        sample += large.substr(offset, 10240);
    for (const auto hash : {CFileHashUtils::HashFile, CFileHashUtils::HashWholeFile})
        EXPECT_EQ(hash(Varnu::Wide(folder / "whole")), md5sum(whole));
    EXPECT_EQ(CFileHashUtils::HashFile(Varnu::Wide(folder / "large")), md5sum(sample));
    EXPECT_EQ(CFileHashUtils::HashFile(Varnu::Wide(folder / "missing")), "");
    EXPECT_EQ(CFileHashUtils::HashFile(Varnu::Wide(folder)), "");
}

TEST_F(RecordsTest, AnOldFileGetsTheNewColumnsAndKeepsItsRows) {
    const std::string file = EmptyFolder("old@example.org") / "rorir.db";
    RunCommand({"sqlite3", file},
               "create table cloudFileInfoBean_t (m_guid TEXT primary key, m_fileName TEXT, m_key TEXT, "
               "m_fileMD5 TEXT,"
               " m_fullPath TEXT, m_url TEXT, m_len BIGINT, m_state INTEGER, m_createDate UNSIGNED INTEGER,"
               " m_local INTEGER, m_expiry INTEGER);"
               "insert into cloudFileInfoBean_t values ('a', 'cut', '', 'a', '', '', 1, 0, 5, 1, 6),"
               " ('b', 'a b', '', 'b', '', 'http://h/u/b/a b?authorization=x/y', 5000000000, 2, 9, 1, 10);");
    const auto records = NetDisk("old@example.org").Records();
    ASSERT_EQ(records.size(), 2u);
    EXPECT_EQ(records[0]->m_len, 5'000'000'000u);
    EXPECT_EQ(records[0]->m_url, "http://h/u/b/a%20b?authorization=x/y");
    EXPECT_TRUE(records[1]->IsFailed());
    EXPECT_EQ(
        RunCommand(
            {"sqlite3", file},
            "pragma user_version; select m_alreadyUploadParts, quote(m_uploadId) from cloudFileInfoBean_t;"),
        "21254\n0|''\n0|''\n");
}

// Who gets a link today may read the mail after a holiday.
TEST_F(RecordsTest, AContentHasOneRecordUntilItsLinkIsAboutToExpire) {
    MakeRandomFile(folder / "first", 100);
    MakeRandomFile(folder / "second", 100);
    const record_ptr uploaded = disk.Upload(folder / "first");
    EXPECT_EQ(disk.Add(folder / "second")->m_url, uploaded->m_url);
    EXPECT_EQ(disk.Add(folder / "second")->m_fileName, "second");
    constexpr int kDay = 86400;
    TimeHelper::SetNow(uploaded->m_expiry - 8 * kDay);
    EXPECT_TRUE(disk.Add(folder / "second")->IsUploaded());
    TimeHelper::SetNow(uploaded->m_expiry - 5 * kDay);
    const record_ptr renewed = disk.Add(folder / "second");
    EXPECT_FALSE(renewed->IsUploaded());
    EXPECT_EQ(renewed->m_expiry, uploaded->m_expiry + 25 * kDay);
    EXPECT_EQ(disk.Records().size(), 1u);
}

// The name is all that one sees of it before it goes.
TEST_F(RecordsTest, ALinkGoesByTheNameOfWhatItLeadsTo) {
    MakeRandomFile(folder / "key", 100);
    create_symlink(folder / "key", folder / "form");
    EXPECT_EQ(disk.Add(folder / "form")->m_fileName, "key");
}

TEST_F(RecordsTest, AFailureOfTheDatabaseIsToldAndLeavesLaterWritesWorking) {
    const std::string file = folder / "rorir.db";
    disk.Records();
    RunCommand({"sqlite3", file},
               "create trigger no before insert on cloudFileInfoBean_t when new.m_fileName = 'bad'"
               " begin select raise(fail, 'not this one'); end;");
    unsigned seed = 0;
    for (const char* name : {"before", "bad", "after"})
        MakeRandomFile(folder / name, 10, ++seed);
    disk.context->CloudFileInfoManager()->AddNewFiles(
        {Varnu::Wide(folder / "before"), Varnu::Wide(folder / "bad")},
        [](bool, const auto&) { ADD_FAILURE(); });
    EXPECT_THAT(Messages(), ElementsAre(HasSubstr(L"can't be kept")));
    disk.Add(folder / "after");
    EXPECT_EQ(RunCommand({"sqlite3", file}, "select m_fileName from cloudFileInfoBean_t;"), "after\n");

    remove_all(folder); // the account is deleted; a late listing arrives
    disk.context->CloudFileInfoManager()->AddNewBeans({});
    disk.context->CloudFileInfoManager()->RunOut();
    Settle();
    EXPECT_THAT(TakeMessages(), IsEmpty());

    EmptyFolder(account); // and added again
    EXPECT_THAT(disk.Records(), IsEmpty());
    EXPECT_TRUE(std::filesystem::exists(file));
}

} // namespace
