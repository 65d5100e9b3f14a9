/*
 * Tests when avatars are fetched from the store, when the local copy wins and when a default
 * picture is uploaded. The tests use addresses new to this run, since the avatar manager is a
 * singleton that outlives each of them. Look asks it for a picture, the store's request counts
 * show whether the store was really consulted, and TimeHelper::SetNow moves the clock on to a
 * later day.
 */
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "Postwerk/avatar/AvatarStore.h"
#include "Postwerk/avatar/CloudAvatarManager.h"
#include "Postwerk/avatar/DefaultAvatarManager.h"
#include "tests/Postwerk/cloud/Cloud.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <gmock/gmock.h>

using namespace Varnu;
using namespace ZQ::Testing;
using namespace testing;

namespace {

class CloudAvatarTest : public Test {
protected:
    // The set time is static and would otherwise carry over into the next test.
    ~CloudAvatarTest() override { TimeHelper::SetNow(0); }

    // One that no earlier run has left a trace of.
    static std::string NewAddress() {
        static int count = 0;
        return std::to_string(std::time(nullptr)) + "." + std::to_string(++count) + "@example.org";
    }
    static std::string KeyOf(const std::string& address) { return "zorvan-avatar/public/" + address; }
    static CImageProcessor::Image Picture() { return G::DefaultAvatarManager()->GetAvatarList().at(0); }
    static std::string Png() {
        std::vector<unsigned char> bytes;
        CImageProcessor::ConvertToPng(Picture().Get(), bytes);
        return {bytes.begin(), bytes.end()};
    }

    // Two that ask at the same time get the same.
    std::string Look(const std::string& address) {
        // The callbacks write to this local, so Look waits for both before it returns. A missing
        // picture arrives as null bytes and becomes "".
        std::vector<std::string> answers;
        for (int i = 0; i < 2; ++i)
            avatars.AsyncGetAvatar(L"A", address, [&](int, auto bytes) {
                answers.push_back(bytes ? std::string(bytes->begin(), bytes->end()) : "");
            });
        EXPECT_TRUE(WaitFor([&] { return answers.size() == 2; }));
        EXPECT_EQ(answers.at(0), answers.at(1));
        return answers.at(0);
    }

    const Store& store = UseCloud();
    GAvatarManagerImplInUI& avatars = *GAvatarManagerImplInUI::GetInstance();
    const std::string address = NewAddress();
};

TEST_F(CloudAvatarTest, TheStoreIsAskedOnceADay) {
    const int now = TimeHelper::Now();
    TimeHelper::SetNow(now);
    EXPECT_EQ(Look(address), "");
    const std::string png = Png();
    store.Put(KeyOf(address), png);
    EXPECT_EQ(Look(address), "");
    TimeHelper::SetNow(now + 86400);
    EXPECT_TRUE(Look(address) == png);
    EXPECT_TRUE(Look(address) == png);
    // Four calls of Look make eight requests but two gets: the first finds nothing, which holds
    // for that day, and the second comes a day later and serves the rest.
    EXPECT_EQ(store.Count("get"), 2);
    const std::string record =
        R"({"addr": ")" + address + R"(", "record": )" + std::to_string(2440589 + now / 86400);
    EXPECT_TRUE(WaitFor([&] {
        return FileContentHelper::Load(CGlobalPathManager::GetAppFolderFile("avatar.json")).find(record) !=
               std::string::npos;
    }));
}

TEST_F(CloudAvatarTest, AFailedUploadIsToldAndTheStoresOlderPictureStaysAway) {
    const std::string older = Png();
    for (const bool olderIsOnItsWay : {false, true}) {
        SCOPED_TRACE(olderIsOnItsWay);
        const std::string own = NewAddress();
        // Only the round with an earlier upload under way has to wait for it; in the other the
        // flag is true from the start.
        bool hasOlder = !olderIsOnItsWay;
        store.Put(KeyOf(own), older);
        store.SetFault(olderIsOnItsWay ? "put stall" : "put login");
        if (olderIsOnItsWay)
            G::CloudAvatarManager()->UploadAvatar(
                own, boost::make_shared<std::vector<unsigned char>>(older.begin(), older.end()),
                [&](bool) { hasOlder = true; });
        avatars.Save(own, Picture());
        std::vector<std::wstring> messages;
        EXPECT_TRUE(WaitFor([&] { return !(messages = TakeMessages()).empty(); }));
        EXPECT_THAT(messages, SizeIs(1));
        store.Reset();
        ASSERT_TRUE(WaitFor([&] { return hasOlder; }));

        TimeHelper::SetNow(TimeHelper::Now() + 86400);
        // FF D8 opens a JPEG, which is how the saved picture comes back, while the older one in
        // the store is a PNG.
        EXPECT_TRUE(Look(own).starts_with("\xff\xd8"));
    }
}

TEST_F(CloudAvatarTest, NoBrokenAnswerReplacesAPicture) {
    store.Put(KeyOf(address), Png());
    Look(address);
    store.Reset();
    TimeHelper::SetNow(TimeHelper::Now() + 86400);
    for (const std::string word :
         {"login", "cut", "say HTTP/1.1 200 OK\r\n\r\n", "say SSH\r\nContent-Length: 1\r\n\r\na",
          "say HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\ntext"}) {
        store.Put(KeyOf(address), "some bytes");
        store.SetFault("get " + word);
        EXPECT_TRUE(Look(address) == Png()) << word;
    }
    // One get for each broken answer, all on the same day: unlike a plain "not there", a failure
    // doesn't use up the day's request. Reset has cleared the count from the first Look.
    EXPECT_EQ(store.Count("get"), 5);
}

TEST_F(CloudAvatarTest, ANewAccountGetsADefaultPictureOnlyWhenItSurelyHasNone) {
    const auto isAdopted = [&](const std::string& address) {
        const int asked = store.Count("get");
        const StoreAccount account(address);
        EXPECT_TRUE(WaitFor([&] { return store.Count("get") > asked; }));
        // The get has reached the store, but its answer may not have been handled yet. A check
        // that is asked for afterwards and answered is taken as the sign that it has.
        bool answeredLater = false;
        G::CloudAvatarManager()->AsyncCheckAvatar(address, [&](bool, bool) { answeredLater = true; });
        EXPECT_TRUE(WaitFor([&] { return answeredLater; }));
        return avatars.HasStoredAvatar(address);
    };
    store.Put(KeyOf(address), "a picture");
    EXPECT_FALSE(isAdopted(address));
    // A refused request leaves open whether there is a picture, so no default may be adopted.
    store.SetFault("get refuse");
    EXPECT_FALSE(isAdopted(NewAddress()));

    store.Reset();
    const std::string newcomer = NewAddress();
    const StoreAccount account(newcomer);
    EXPECT_TRUE(WaitFor([&] { return store.Object(KeyOf(newcomer)).starts_with("\xff\xd8"); }));
    EXPECT_TRUE(avatars.HasStoredAvatar(newcomer));
}

} // namespace
