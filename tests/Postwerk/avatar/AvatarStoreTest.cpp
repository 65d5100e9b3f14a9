/*
 * Tests how avatar pictures are stored, fetched and handed out, with a fake fetcher in place of
 * the web. The first test puts a picture into s_found, which the fake passes to the manager, so
 * that global must be filled before a request and emptied afterwards. The others read saved
 * pictures back through a new manager, or check the rotation of the default pictures and the size
 * limit of the cache.
 */
#include "Postwerk/avatar/AvatarStore.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/wrapper/ImageProcessor.h"
#include "FaceFetch/IFaceFetch.h"
#include "Postwerk/avatar/DefaultAvatarManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "kernel/Extcore.h"
#include "platform/viewkit/Testing.h"

#include <gtest/gtest.h>

using namespace Varnu;

namespace {

std::vector<unsigned char> s_found; // on the web, for everybody

struct Faces : CBaseMiniComImplT<Faces, IFaceFetch> {
    void SetCacheFileFullPath(const wchar_t*) override {}
    // Answers before it returns and with the same bytes whatever the address, so s_found alone
    // decides what the web holds.
    void GetGravatarAsync(const wchar_t*, const char*, IGotAvatarBufferCallback* callback) override {
        CMiniComPointerT<IDllBuffer> picture;
        picture.Adopt(static_cast<IDllBuffer*>(CreateCommonData("IDllBuffer")));
        picture->Set(s_found.data(), int(s_found.size()));
        CMiniComPointerT(callback)->OnGotAvatarBuffer(picture.Get());
    }
    void GetAvatarFromWebsite(const char*, IGotAvatarBufferCallback*) override {}
};

EXTCORE_REGISTER(Faces, kFaceFetchId);

// A few kilobytes can claim to be of any size, and the page would unpack them: gigabytes, at each mail of
// that sender.
TEST(AvatarStoreTest, APageGetsNoPictureThatIsTooLargeForAnAvatar) {
    const auto picture = G::DefaultAvatarManager()->GetAvatarList().at(0);
    // Pins the limit between two sizes: a square of 1000 dots passes, one of 1100 is answered
    // without a picture.
    for (const int side : {1000, 1100}) {
        s_found.clear();
        CImageProcessor::ConvertToPng(CImageProcessor::RawResizeImage(picture, {}, side, side).Get(),
                                      s_found);
        std::optional<IGAvatarManager::bytes_t> given;
        GAvatarManagerImplInUI::GetInstance()->AsyncGetAvatar(L"E", "eve@example.org",
                                                              [&](int, auto bytes) { given = bytes; });
        ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return given.has_value(); }));
        EXPECT_EQ(bool(*given), side == 1000);
    }
    s_found.clear();
}

TEST(AvatarStoreTest, TheOwnPictureIsAnnouncedAndOutlivesTheProgram) {
    std::vector<std::string> changed;
    const auto listening = G::GlobalNotificationManager()->onAvatarChanged.Add(
        [&](auto address) { changed.push_back(address); });
    GAvatarManagerImplInUI().Save("nobody@example.org", nullptr);
    GAvatarManagerImplInUI().Save("own@example.org", G::DefaultAvatarManager()->GetAvatarList().at(0));
    EXPECT_EQ(changed, std::vector<std::string>{"own@example.org"});

    // Stands for the next start: the managers that saved were temporaries and are gone by now.
    GAvatarManagerImplInUI restarted;
    for (const char* written : {"own@example.org", "Own@Example.org"})
        ASSERT_TRUE(restarted.GetLocalAvatarImage(L"O", written)) << written;
    EXPECT_FALSE(restarted.GetLocalAvatarImage(L"O", "nobody@example.org"));
    IGAvatarManager::bytes_t bytes;
    // No wait follows, so a saved picture has to be delivered before the call returns.
    restarted.AsyncGetAvatar(L"O", "own@example.org", [&](int, auto found) { bytes = found; });
    ASSERT_TRUE(bytes);
    EXPECT_EQ(bytes->at(1), 0xd8); // JPEG
}

TEST(DefaultAvatarTest, ThePicturesTakeTurns) {
    const auto pictures = G::DefaultAvatarManager()->GetAvatarList();
    ASSERT_EQ(pictures.size(), 8u);
    // Record 15 among 8 pictures gives 15 % 8 = 7, and the next address wraps round to 0. A
    // negative record starts at 0, then 1.
    for (const auto& [record, position] : {std::pair{15, 7}, {-3, 0}}) {
        FileContentHelper::Save(CGlobalPathManager::GetAppFolderFile("default_record.json"),
                                "{\"record\": " + std::to_string(record) + "}");
        EXPECT_EQ(G::DefaultAvatarManager()->GetAvatar("a@x", "").Get(), pictures[position].Get());
        EXPECT_EQ(G::DefaultAvatarManager()->GetAvatar("b@x", "").Get(), pictures[(position + 1) % 8].Get());
    }
}

TEST(RecentCacheTest, ForgetsWhatWasUsedLongestAgo) {
    // Room for 10: a and b take 8, and c would make it 12. Looking up a left b as the oldest, so b
    // goes. An entry of 11 can't fit and isn't kept; a miss gives 0.
    CRecentCacheT<int> cache(10);
    cache.Set("a", 1, 4);
    cache.Set("b", 2, 4);
    cache.Find("a");
    cache.Set("c", 3, 4);
    EXPECT_EQ(std::tuple(cache.Find("a"), cache.Find("b"), cache.Find("c")), std::tuple(1, 0, 3));
    cache.Set("huge", 4, 11);
    EXPECT_EQ(cache.Find("huge"), 0);
}

} // namespace
