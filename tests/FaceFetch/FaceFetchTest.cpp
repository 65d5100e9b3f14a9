#include "DllUIWrapper/helper/SystemSettings.h"
#include "DllUIWrapper/helper/file/FileSystemWrapper.h"
#include "DllUIWrapper/wrapper/ImageProcessor.h"
#include "FaceFetch/AvatarCacheManager.h"
#include "FaceFetch/AvatarDownloadClient.h"
#include "FaceFetch/BrandTable.h"
#include "FaceFetch/IFaceFetch.h"
#include "kernel/Extcore.h"
#include "platform/viewkit/Testing.h"
#include "platform/webwire/Transfer.h"
#include "tests/mailwire/servers/Command.h"
#include "tests/mailwire/servers/Dovecot.h"
#include "tests/mailwire/servers/Loopback.h"

#include <boost/algorithm/string/case_conv.hpp>
#include <filesystem>
#include <gtest/gtest.h>

#include <future>

using namespace Varnu;

namespace {

class WebTest : public testing::Test {
protected:
    WebTest() {
        WaitForPort(port, "");
        Webwire::AllowLoopback(true);
        Webwire::Trust(Dovecot::GetTrustFile());
    }

    // The error code, and the body.
    static std::pair<int, std::string> Await(const std::function<void(const ImageCallback&)>& start) {
        std::promise<std::pair<int, std::string>> result;
        start([&](int code, image_bytes_t bytes) {
            result.set_value({code, bytes ? std::string(bytes->begin(), bytes->end()) : ""});
        });
        return result.get_future().get();
    }

    const int port = FreePort();
    const std::string host = "127.0.0.1:" + std::to_string(port);
    const Process server{
        {"/usr/bin/python3", WEB_SERVER, std::to_string(port), Dovecot::GetCertificateFile()}};
};

TEST_F(WebTest, EveryRequestEndsAndOnlyHarmlessOnesSucceed) {
    CHttpGetWrapper web;
    const auto codeOf = [&](const std::string& url) {
        return Await([&](auto done) { web.Get(url, done); }).first;
    };
    const std::string site = "https://" + host;
    web.Get(site + "/silent", [](int, auto) { ADD_FAILURE() << "an answer after the shutdown"; });
    EXPECT_EQ(codeOf(site + "/moved"), 0);
    EXPECT_EQ(codeOf(site + "/nothing"), 404);
    for (const std::string& url :
         {site + "/loop", site + "/local", site + "/bomb", std::string(), std::string("file:///etc/passwd")})
        EXPECT_GE(codeOf(url), 1000) << url;
    Webwire::AllowLoopback(false);
    for (const std::string name : {"127.0.0.1", "localhost", "0.0.0.0", "2130706433", "[::ffff:127.0.0.1]"})
        EXPECT_GE(codeOf("https://" + name + ":" + std::to_string(port) + "/site"), 1000) << name;
    web.Shutdown();
}

TEST_F(WebTest, ASiteWithoutFaviconNamesItsIconInItsPage) {
    CAvatarDownloadClient client;
    EXPECT_TRUE(Await([&](auto done) {
                    client.DownloadIcon("https://" + host + "/site", done);
                }).second.starts_with("GIF"));
    EXPECT_EQ(Await([&](auto done) { client.DownloadIcon("https://" + host + "/thief", done); }).first, 404);
    client.Stop();
}

TEST(AvatarSourceTest, TheSiteOfAnAddress) {
    const std::pair<const char*, const char*> cases[] = {{"a@acme.org", "https://acme.org"},
                                                         {"a@mail.acme.org", "https://acme.org"},
                                                         {"a@acme.com.cn", "https://acme.com.cn"},
                                                         {"a@mail.acme.com.cn", "https://acme.com.cn"},
                                                         {"a@x.acme.org:22/admin?", ""}};
    for (const auto& [address, site] : cases)
        EXPECT_EQ(CAvatarDownloadClient::SiteOf(address), site);
}

TEST(AvatarSourceTest, ABrokenBrandRuleIsPassedOver) {
    const CBrandTable table(R"([{"cate": "acme", "reg": [["(", "broken"], ["^sales@", "acme"]]}])");
    EXPECT_EQ(table.GetImageName("sales@mail.acme.org"), "acme");
    EXPECT_EQ(table.GetImageName("ann@acme.org"), "");
    EXPECT_EQ(table.GetImageName("sales@other.org"), "");
}

struct Answer : CBaseMiniComImplT<Answer, IGotAvatarBufferCallback> {
    void OnGotAvatarBuffer(IDllBuffer* image) override {
        const auto* const data = image ? static_cast<const unsigned char*>(image->GetData()) : nullptr;
        bytes.assign(data, data + (image ? image->GetLength() : 0));
        ++count;
    }
    std::vector<unsigned char> bytes;
    std::atomic<int> count = 0;
};

// One test, since the plug-in's cache stops for good with the component.
TEST_F(WebTest, EverybodyGetsAPictureOrALetter) {
    CSystemSettings::Set("qqAvatarHost", host);
    CSystemSettings::Set("gravatarHost", "");
    std::filesystem::remove("avatars.db");
    auto plugin = ExtcoreNS::CreateComponent<IFaceFetch>(kFaceFetchId);
    plugin->SetCacheFileFullPath(L"avatars.db");
    const auto ask = [&](const wchar_t* name, const char* address) {
        const CMiniComPointerT<Answer> first = new Answer, second = new Answer;
        plugin->GetGravatarAsync(name, address, first.Get());
        plugin->GetGravatarAsync(name, boost::to_upper_copy(std::string(address)).c_str(), second.Get());
        EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return first->count == 1 && second->count == 1; })) << address;
        EXPECT_EQ(first->bytes, second->bytes);
        return first->bytes;
    };
    const std::tuple<const wchar_t*, const char*, int> widths[] = {
        {L"A", "12345@qq.com", 1},    {L"", "x&nk=12345@qq.com", 1},   {L"P", "page@qq.com", 48},
        {L"", "zoe@example.org", 48}, {L"王", "wang@example.org", 48}, {L"", "", 48}};
    for (const auto& [name, address, width] : widths) {
        const auto image = CImageProcessor::Decode(ask(name, address));
        EXPECT_EQ(image ? image->GetWidth() : 0, width) << address;
    }
    EXPECT_NE(ask(L"", "x&nk=12345@qq.com"), ask(L"", "12345@qq.com"));
    EXPECT_NE(ask(L"Mum", "zoe@example.org"), ask(L"", "zoe@example.org"));
    EXPECT_FALSE(CImageProcessor::Decode(ask(L"", "zoe@example.org"), 47));
    CSystemSettings::Set("gravatarHost", "127.0.0.1:" + std::to_string(FreePort())); // as if offline
    ask(L"L", "late@example.org");
    for (const auto& [code, address] : {std::pair(404, "none@example.org"), {429, "busy@example.org"}})
        Await([&](auto done) { G::AvatarCacheManager()->AsyncGenerateImage(L"B", address, code, done); });
    plugin = nullptr;

    CFileSystemWrapper kept;
    ASSERT_TRUE(kept.Open(L"avatars.db", true));
    EXPECT_TRUE(kept.IsExists("12345@qq.com"));
    EXPECT_TRUE(kept.IsExists("wang@example.org"));
    EXPECT_TRUE(kept.IsExists("none@example.org"));
    for (const char* later : {"page@qq.com", "late@example.org", "busy@example.org"})
        EXPECT_FALSE(kept.IsExists(later)) << later;
}

} // namespace
