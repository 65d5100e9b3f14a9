#include "DllUIWrapper/helper/file/MemoryFileStream.h"
#include "kernel/Extcore.h"
#include "tests/CloudFile/NetDisk.h"

#include <boost/make_shared.hpp>

#include <future>

using namespace CloudFileNS;

namespace {

using outcome_t = std::pair<int, std::string>; // -1 for an error

// A second outcome throws.
struct Progress : CBaseMiniComImplT<Progress, ICloudFileProgress> {
    void OnProgress(unsigned long long, unsigned long long) override {}
    void OnFinish(int status, const char* body, int length) override {
        End({status, std::string(body, length)});
    }
    void OnError(int, int) override { End({-1, ""}); }
    void End(const outcome_t& outcome) { EXPECT_NO_THROW(promise.set_value(outcome)); }
    std::promise<outcome_t> promise;
};

class TransferTest : public NetDiskTest {
protected:
    outcome_t Transfer(cloud_file_type_t type, const std::string& name, const std::string* upload = nullptr) {
        const CMiniComPointerT<Progress> progress = new Progress;
        auto outcome = progress->promise.get_future();
        const json11::Json json = json11::Json::object{
            {"fileMD5", "public"}, {"fileName", name}, {"fileSize", upload ? int(upload->size()) : 0}};
        if (upload) {
            const CMiniComPointerT<IMiniStream> stream =
                new CMemoryFileStream(boost::make_shared<std::string>(*upload));
            manager->Upload(type, json.dump().c_str(), stream.Get(), progress.Get());
        } else {
            manager->Download(type, json.dump().c_str(), nullptr, progress.Get());
        }
        return outcome.get();
    }

    const CMiniComPointerT<ICloudFileManager> manager =
        ExtcoreNS::CreateComponent<ICloudFileManager>(kCloudFileManagerId);
};

TEST_F(TransferTest, AnObjectGoesIntoItsBucketAndComesBackByteForByte) {
    const std::string content = " " + MakeRandomFile(folder / "bytes", 100'000) + "\r\n";
    for (const auto& [type, bucket] : {std::pair{cloud_file_avatar, "zorvan-avatar"},
                                       {cloud_file_offline, "zorvan-offlinefile"},
                                       {cloud_file_theme, "zorvan-themefile"},
                                       {cloud_file_robot, "zorvan-robot"}}) {
        const std::string name = "a b?#\r\n@ü.example";
        EXPECT_EQ(Transfer(type, name).first, 404);
        EXPECT_EQ(Transfer(type, name, &content), outcome_t(200, ""));
        EXPECT_TRUE(store.Object(bucket + ("/public/" + name)) == content);
        EXPECT_TRUE(Transfer(type, name) == outcome_t(200, content));
    }
}

TEST_F(TransferTest, EveryReplyHasOneOutcome) {
    const std::pair<std::string, outcome_t> cases[] = {
        {"HTTP/1.1 204\r\n\r\n", {204, ""}},
        {"HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nabcd", {200, "ab"}},
        {"HTTP/1.0 200 OK\r\nContent-Length: 1\r\n\r\na", {0, "a"}},
        {"HTTP/1.1 200 OK\r\nContent-Length: -3\r\n\r\nabc", {200, ""}},
        {"HTTP/1.1 200 OK\r\nContent-Length: 2000000000\r\n\r\nabc", {-1, ""}},
        {"HTTP/1.1 200 OK\r\nContent-Length: 4294967299\r\n\r\nabc", {-1, ""}},
        {"HTTP/1.1 200 OK\r\n", {-1, ""}},
        {std::string(100'000, 'x') + "\r\n\r\n", {-1, ""}}};
    for (const auto& [reply, outcome] : cases) {
        store.SetFault("get say " + reply);
        EXPECT_EQ(Transfer(cloud_file_avatar, "a"), outcome) << reply.substr(0, 60);
    }
}

TEST_F(TransferTest, NothingIsSentWithoutAllSettingsOrForAnUnknownType) {
    EXPECT_EQ(Transfer(cloud_file_type_t(4), "a").first, -1);
    for (const char* setting : {"cloudRegionHost", "cloudAccessKey", "cloudSecretKey"}) {
        Store::WriteSettings(store.GetPort());
        CSystemSettings::Set(setting, "");
        EXPECT_EQ(Transfer(cloud_file_avatar, "a").first, -1) << setting;
    }
    EXPECT_THAT(store.Steps(), IsEmpty());
}

} // namespace
