#include "Postwerk/avatar/AvatarStore.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/avatar/DefaultAvatarManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <gtest/gtest.h>

using namespace Varnu;

namespace {

TEST(AvatarStoreTest, TheOwnPictureIsAnnouncedAndOutlivesTheProgram) {
    std::vector<std::string> changed;
    const auto listening = G::GlobalNotificationManager()->onAvatarChanged.Add(
        [&](auto address) { changed.push_back(address); });
    GAvatarManagerImplInUI().Save("nobody@example.org", nullptr);
    GAvatarManagerImplInUI().Save("own@example.org", G::DefaultAvatarManager()->GetAvatarList().at(0));
    EXPECT_EQ(changed, std::vector<std::string>{"own@example.org"});

    GAvatarManagerImplInUI restarted;
    for (const char* written : {"own@example.org", "Own@Example.org"})
        ASSERT_TRUE(restarted.GetLocalAvatarImage(L"O", written)) << written;
    EXPECT_FALSE(restarted.GetLocalAvatarImage(L"O", "nobody@example.org"));
    IGAvatarManager::bytes_t bytes;
    restarted.AsyncGetAvatar(L"O", "own@example.org", [&](int, auto found) { bytes = found; });
    ASSERT_TRUE(bytes);
    EXPECT_EQ(bytes->at(1), 0xd8); // JPEG
}

TEST(DefaultAvatarTest, ThePicturesTakeTurns) {
    const auto pictures = G::DefaultAvatarManager()->GetAvatarList();
    ASSERT_EQ(pictures.size(), 8u);
    for (const auto& [record, position] : {std::pair{15, 7}, {-3, 0}}) {
        FileContentHelper::Save(CGlobalPathManager::GetAppFolderFile("default_record.json"),
                                "{\"record\": " + std::to_string(record) + "}");
        EXPECT_EQ(G::DefaultAvatarManager()->GetAvatar("a@x", "").Get(), pictures[position].Get());
        EXPECT_EQ(G::DefaultAvatarManager()->GetAvatar("b@x", "").Get(), pictures[(position + 1) % 8].Get());
    }
}

TEST(RecentCacheTest, ForgetsWhatWasUsedLongestAgo) {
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
