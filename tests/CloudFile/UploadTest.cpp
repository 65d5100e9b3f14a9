#include "CloudFile/helper/FileHashUtils.h"
#include "CloudFile/sync/NetDiskRefresh.h"
#include "tests/CloudFile/NetDisk.h"
#include "tests/mailwire/servers/Loopback.h"

#include <boost/algorithm/string/replace.hpp>
#include <csignal>
#include <fstream>

namespace {

using namespace std::chrono_literals;
using UploadTest = NetDiskTest;

constexpr const char* kName = "Grüße an alle.bin";

TEST_F(UploadTest, AFileArrivesUnchangedAndItsLinkFetchesIt) {
    const struct {
        const char* name;
        std::size_t size;
        std::size_t parts;
    } cases[] = {
        {kName, 12 * MiB, 3}, {"100%20 ?#&+\r\nHost: x", 5 * MiB, 1}, {"a", 5 * MiB + 1, 2}, {"b", 1, 1}};
    for (const auto& [name, size, parts] : cases) {
        SCOPED_TRACE(name);
        store.Reset();
        const std::string content = MakeRandomFile(folder / name, size);
        const record_ptr record = disk.Upload(folder / name);
        ASSERT_TRUE(record->IsUploaded());
        EXPECT_EQ(store.Steps().size(), parts + 3);
        EXPECT_TRUE(Stored(record) == content);
        EXPECT_TRUE(Fetch(record->m_url) == content);
    }
    EXPECT_THAT(TakeMessages(), IsEmpty());
}

// The program that the next test starts and kills.
TEST(KilledProgram, DISABLED_Uploads) {
    Store::WriteSettings(std::atoi(std::getenv("TEST_STORE_PORT")));
    NetDisk("killed@example.org").Upload(NetDisk::FolderOf("killed@example.org") / kName);
}

TEST_F(UploadTest, AProgramThatWasKilledAtTheSecondPartGoesOnThere) {
    const auto home = EmptyFolder("killed@example.org");
    const std::string content = MakeRandomFile(home / kName, 12 * MiB);
    store.SetFault("part2 stall");
    Process program({"env", "-u", "GTEST_TOTAL_SHARDS", "-u", "GTEST_SHARD_INDEX",
                     std::filesystem::read_symlink("/proc/self/exe"), "--gtest_also_run_disabled_tests",
                     "--gtest_filter=KilledProgram.*"});
    ASSERT_TRUE(WaitFor([&] {
        return store.Count("part2") == 1 &&
               RunCommand({"sqlite3", "-cmd", ".timeout 9000", home / "rorir.db",
                           "select m_alreadyUploadParts from cloudFileInfoBean_t"}) == "1\n";
    }));
    kill(program.GetId(), SIGKILL);
    program.Wait();
    store.Reset();

    const NetDisk restarted("killed@example.org");
    EXPECT_TRUE(restarted.Record(kName)->IsFailed());
    const record_ptr record = restarted.Upload(home / kName);
    EXPECT_THAT(store.Steps(), ElementsAre("part2", "part3", "parts", "complete"));
    EXPECT_TRUE(Fetch(record->m_url) == content);
}

TEST_F(UploadTest, EveryFaultOfTheStoreEndsInOneMessageAndARecordThatCanBeSentAgain) {
    unsigned seed = 0;
    for (const std::string step : {"initiate", "part2", "parts", "complete"}) {
        for (const std::string word : {"refuse", "cut", "login"}) {
            const std::string name = step + " " + word;
            SCOPED_TRACE(name);
            const std::string content = MakeRandomFile(folder / name, 5 * MiB + 9, ++seed);
            store.SetFault(name);
            const record_ptr failed = disk.Upload(folder / name);
            ASSERT_TRUE(failed && failed->IsFailed());
            const wchar_t* const refusal =
                step == "complete" ? L"AccessDenied\nmessage: No.\nrequestId: r1" : L"refused";
            EXPECT_THAT(Messages(), ElementsAre(HasSubstr(word == "refuse" ? refusal
                                                          : word == "cut"  ? L"net connect error!"
                                                                           : L"can't be read")));
            store.Reset();
            const record_ptr record = disk.Upload(folder / name);
            EXPECT_TRUE(record->IsUploaded() && Stored(record) == content);
            EXPECT_THAT(TakeMessages(), IsEmpty());
        }
    }
}

TEST_F(UploadTest, AStoreThatStallsHangsUpEarlyOrIsAwayLosesNoRecord) {
    MakeRandomFile(folder / "file", 5 * MiB);
    const auto expectFailure = [&](const auto& message) {
        const record_ptr record = disk.Upload(folder / "file");
        EXPECT_TRUE(record && record->IsFailed());
        EXPECT_THAT(Messages(), ElementsAre(message));
    };
    store.SetFault("initiate say HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\n{}");
    expectFailure(HasSubstr(L"can't be read"));
    store.SetFault("initiate say HTTP/1.1 200 OK\r\nContent-Length: 21\r\n\r\n{\"uploadId\": \"a&acl\"}");
    expectFailure(HasSubstr(L"can't be read")); // it would have the other request signed
    store.SetFault("initiate say HTTP/1.1 200 OK\r\nContent-Length: 2000000000\r\n\r\n{");
    expectFailure(HasSubstr(L"net connect error!"));
    store.SetFault("part1 refuse"); // while the part is being written
    expectFailure(AnyOf(HasSubstr(L"refused"), HasSubstr(L"net connect error!")));
    store.SetFault("part1 stall");
    CSystemSettings::Set("cloudTimeoutSeconds", 0.3);
    expectFailure(HasSubstr(L"timed out"));
    CSystemSettings::Set("cloudTimeoutSeconds", 60);
    CSystemSettings::Set("cloudPort", FreePort());
    expectFailure(HasSubstr(L"net connect error!"));
}

// It has learnt of the failure too late for another status.
TEST_F(UploadTest, AFileThatTheStoreCannotPutTogetherIsNotUploaded) {
    MakeRandomFile(folder / "file", 100);
    store.SetFault("complete say HTTP/1.1 200 OK\r\nContent-Length: 25\r\n\r\n{\"code\": \"InternalError\"}");
    EXPECT_TRUE(disk.Upload(folder / "file")->IsFailed());
    EXPECT_THAT(Messages(), ElementsAre(HasSubstr(L"InternalError")));
}

TEST_F(UploadTest, OldPartsAreGivenUpWhenTheStoreHasDroppedThemOrTheFileHasChanged) {
    for (const bool dropped : {true, false}) {
        const auto file = folder / std::to_string(dropped);
        std::string content = MakeRandomFile(file, 6 * MiB, dropped);
        const std::string guid = CFileHashUtils::HashFile(Varnu::Wide(file));
        const auto older = boost::make_shared<Bean::CCloudFileInfoBean>(*disk.Add(file));
        disk.context->CloudFileInfoManager()->DeleteItem(older->m_guid);
        boost::replace_all(older->m_url, older->m_guid, guid);
        older->m_guid = older->m_fileMD5 = guid; // which doesn't see the change
        disk.context->CloudFileInfoManager()->AddNewBeans({older});
        store.SetFault("part2 refuse");
        disk.Start(older);
        const record_ptr failed = disk.Finish(older->m_fileName);
        if (dropped) {
            remove_all(store / "uploads");
        } else {
            ++content[MiB];
            std::ofstream(file) << content;
            last_write_time(file, last_write_time(file) + 5s);
        }
        store.Reset();
        disk.Start(failed);
        ASSERT_TRUE(WaitFor([&] { return disk.Record(older->m_fileName)->IsUploaded(); })) << dropped;
        EXPECT_TRUE(Stored(failed) == content) << dropped;
    }
}

TEST_F(UploadTest, LargeFilesThatBeginAlikeNeverShareALink) {
    const std::string first = MakeRandomFile(folder / "first", 2 * MiB);
    last_write_time(folder / "first", last_write_time(folder / "first") - 1min);
    const record_ptr known = disk.Upload(folder / "first");
    copy_file(folder / "first", folder / "copy");
    for (const char* name : {"first", "copy"})
        EXPECT_EQ(disk.Add(folder / name)->m_url, known->m_url) << name;

    const struct {
        const char* name;
        std::chrono::hours age;
        bool isListed; // then the record has no path
    } others[] = {{"older", 1h, false}, {"first", -1h, false}, {"oldest", 2h, true}, {"first", -2h, true}};
    std::string content = first;
    for (const auto& [name, age, isListed] : others) {
        SCOPED_TRACE(name + std::to_string(isListed));
        if (isListed) {
            RefreshNetDisk(disk.context);
            ASSERT_TRUE(WaitFor([&] {
                return std::ranges::all_of(disk.Records(),
                                           [](auto& each) { return each->m_fullPath.empty(); });
            }));
        }
        ++content[MiB]; // where the fingerprint doesn't look
        std::ofstream(folder / name) << content;
        last_write_time(folder / name, last_write_time(folder / name) - age);
        const record_ptr record = disk.Add(folder / name);
        if (!record->IsUploaded())
            disk.Start(record);
        ASSERT_TRUE(WaitFor([&] { return disk.Add(folder / name)->IsUploaded(); }));
        EXPECT_TRUE(Fetch(record->m_url) == content);
    }
    EXPECT_TRUE(Fetch(known->m_url) == first);
}

// Its records know nothing of the first device's, and the store replaces what has the same path.
TEST_F(UploadTest, AnotherDeviceLeavesTheContentOfAFileThatBeginsAlike) {
    std::string content = MakeRandomFile(folder / "scan.tif", 2 * MiB);
    const record_ptr first = disk.Upload(folder / "scan.tif");
    disk.context->CloudFileInfoManager()->DeleteItem(first->m_guid);
    const std::string sent = content;
    ++content[MiB];
    std::ofstream(folder / "scan.tif") << content;
    EXPECT_TRUE(Fetch(disk.Upload(folder / "scan.tif")->m_url) == content);
    EXPECT_TRUE(Fetch(first->m_url) == sent);
}

TEST_F(UploadTest, AFileThatChangesOrGoesIsNeverCompleted) {
    const auto file = folder / "file";
    const std::function<void()> changes[] = {[&] { resize_file(file, 7 * MiB); },
                                             [&] { resize_file(file, MiB); }, [&] { remove(file); }};
    for (const auto& change : changes) {
        MakeRandomFile(file, 6 * MiB);
        store.Reset();
        store.SetFault("part1 stall");
        disk.Start(disk.Add(file));
        ASSERT_TRUE(WaitFor([&] { return store.Count("part1") == 1; }));
        change();
        store.SetFault("");
        EXPECT_FALSE(disk.Finish("file"));
        EXPECT_THAT(Messages(), ElementsAre(L"Read file error. Please select to upload."));
        EXPECT_EQ(store.Count("complete"), 0);
    }
}

TEST_F(UploadTest, AFileThatWasMovedAfterItsUploadFailedIsReadWhereItIsPicked) {
    MakeRandomFile(folder / "draft", 100);
    store.SetFault("complete login");
    EXPECT_TRUE(disk.Upload(folder / "draft")->IsFailed());
    store.SetFault("");
    create_directory(folder / "done");
    rename(folder / "draft", folder / "done" / "draft");
    const record_ptr record = disk.Upload(folder / "done" / "draft");
    ASSERT_TRUE(record);
    EXPECT_TRUE(record->IsUploaded());
}

TEST_F(UploadTest, AFileThatIsOnItsWayIsNotStartedTwice) {
    MakeRandomFile(folder / "file", 100);
    store.SetFault("part1 stall");
    disk.Start(disk.Add(folder / "file"));
    disk.Start(disk.Add(folder / "file"));
    store.SetFault("");
    EXPECT_TRUE(disk.Finish("file")->IsUploaded());
    EXPECT_EQ(store.Count("initiate"), 1);
}

TEST_F(UploadTest, AnAccountHasTwoGiBAndNoRoomForEmptyFiles) {
    const auto known = [](const char* guid, unsigned long long size, Bean::cloudfile_state state) {
        const record_ptr record = Bean::CCloudFileInfoBean::CreateNew(guid, "");
        record->m_len = size;
        record->m_state = state;
        return record;
    };
    const record_ptr expired = known("c", 1ull << 31, Bean::cloudfile_uploaded);
    expired->m_expiry = 1'000'000'000;
    disk.Records();
    disk.context->CloudFileInfoManager()->AddNewBeans(
        {known("a", (1ull << 31) - 100, Bean::cloudfile_uploaded),
         known("b", 1ull << 31, Bean::cloudfile_failed), expired});
    const struct {
        std::size_t size;
        const wchar_t* message;
    } refused[] = {{101, L"out of max size!"}, {0, L"File can not be null: \nfile"}};
    for (const auto& [size, message] : refused) {
        MakeRandomFile(folder / "file", size);
        disk.context->CloudFileProcessQueue()->Push({disk.Add(folder / "file")},
                                                    [](bool, auto&) { ADD_FAILURE(); });
        EXPECT_THAT(Messages(), ElementsAre(message));
        EXPECT_FALSE(disk.Record("file"));
    }
    MakeRandomFile(folder / "file", 100);
    EXPECT_TRUE(disk.Upload(folder / "file")->IsUploaded());
}

class RefreshTest : public NetDiskTest {
protected:
    void Refresh() {
        const int before = refreshes;
        RefreshNetDisk(disk.context);
        EXPECT_TRUE(WaitFor([&] { return refreshes > before; }));
    }
    record_list_t Listed(const std::string& contents) {
        const std::string body = R"({"contents": [)" + contents + "]}";
        store.SetFault("list say HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(body.size()) +
                       "\r\n\r\n" + body);
        Refresh();
        return disk.Records();
    }

    int refreshes = 0; // and changes of a state
    const UI::CTypedNotifyWrapper counting =
        disk.context->NotifyManager()->OnFileSetStoreSizeProgress.Add([this] { ++refreshes; });
};

TEST_F(RefreshTest, TheListingTakesThePlaceOfTheUploadedRecordsOnly) {
    MakeRandomFile(folder / "gone", 10, 1);
    MakeRandomFile(folder / "waiting", 10, 2);
    remove_all(store / ("objects/" + disk.context->GetUserId() + "/" + disk.Upload(folder / "gone")->m_guid));
    disk.Add(folder / "waiting");
    store.Put(disk.context->GetUserId() + "/f00d/von dort ä%.txt", "from elsewhere");
    Refresh();
    EXPECT_FALSE(disk.Record("gone"));
    EXPECT_TRUE(disk.Record("waiting"));
    const record_ptr listed = disk.Record("von dort ä%.txt");
    ASSERT_TRUE(listed && listed->CanBeLinked());
    EXPECT_EQ(Fetch(listed->m_url), "from elsewhere");
}

TEST_F(RefreshTest, OddObjectsArePassedOver) {
    TimeHelper::SetNow(1457168822);
    const auto records = Listed(R"({"key": "u/short", "lastModified": "2016-03-05T09:07:02Z"},
        {"key": "u/1/undated", "lastModified": "today"}, {"key": "u/2/old", "lastModified": "2016-02-04T09:07:02Z"},
        {"key": "u/3/large", "size": 5000000000, "lastModified": "2016-03-05T09:07:01.5Z"})");
    ASSERT_EQ(records.size(), 1u);
    EXPECT_EQ(std::tuple(records[0]->m_guid, records[0]->m_len, records[0]->m_createDate),
              std::tuple("3", 5'000'000'000u, 1457168821u));
}

// It was stored anew, under another name, as the first link was about to end.
TEST_F(RefreshTest, AContentThatLiesThereTwiceHasTheNewerLink) {
    TimeHelper::SetNow(1457168822);
    const auto records = Listed(R"({"key": "u/1/first", "lastModified": "2016-02-10T09:07:02Z"},
        {"key": "u/1/second", "lastModified": "2016-03-05T09:07:02Z"})");
    ASSERT_EQ(records.size(), 1u);
    EXPECT_EQ(records[0]->m_fileName, "second");
}

TEST_F(RefreshTest, AListingThatFailsChangesNothing) {
    MakeRandomFile(folder / "file", 10);
    disk.Upload(folder / "file");
    for (const std::string word :
         {"refuse", "cut", "login", "say HTTP/1.1 200 OK\r\n\r\n",
          "say HTTP/1.0 200 OK\r\nContent-Length: 2\r\n\r\n{}",
          "say HTTP/1.1 200 OK\r\nContent-Length: 25\r\n\r\n{\"code\": \"InternalError\"}",
          "say HTTP/1.1 200 OK\r\nContent-Length: 4294967298\r\n\r\n{}"}) {
        store.SetFault("list " + word);
        RefreshNetDisk(disk.context);
        EXPECT_THAT(Messages(), SizeIs(1)) << word;
        EXPECT_TRUE(disk.Record("file")) << word;
    }
}

TEST_F(RefreshTest, AnUploadThatEndsDuringAListingStays) {
    MakeRandomFile(folder / "file", 10);
    store.SetFault("list late");
    RefreshNetDisk(disk.context);
    ASSERT_TRUE(WaitFor([&] { return exists(store / "listed"); }));
    disk.Upload(folder / "file");
    const int before = refreshes;
    store.SetFault("");
    ASSERT_TRUE(WaitFor([&] { return refreshes > before; }));
    EXPECT_TRUE(disk.Record("file"));
}

TEST_F(RefreshTest, TwoHundredRefreshesDuringUploadsLoseNoRecord) {
    constexpr std::size_t kFiles = 40;
    for (std::size_t i = 1; i <= kFiles; ++i) {
        MakeRandomFile(folder / std::to_string(i), 200'000, i);
        disk.Start(disk.Add(folder / std::to_string(i)));
        for (int round = 0; round < 5; ++round) {
            RefreshNetDisk(disk.context);
            ASSERT_EQ(disk.Records().size(), i);
        }
    }
    // Each file has also come to "uploaded", and the first one to "uploading" after the first load.
    ASSERT_TRUE(WaitFor([&] { return disk.Records().size() != kFiles || refreshes == 200 + kFiles + 1; }));
    EXPECT_THAT(disk.Records(),
                AllOf(SizeIs(kFiles), Each(Pointee(Property(&Bean::CCloudFileInfoBean::IsUploaded, true)))));
    EXPECT_EQ(store.Count("list"), 200);
    EXPECT_THAT(TakeMessages(), IsEmpty());
}

} // namespace
