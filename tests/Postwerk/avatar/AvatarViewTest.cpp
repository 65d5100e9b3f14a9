/*
 * Drives the avatar view in a small window and reads back the colour of one dot. A fake avatar
 * manager collects the callbacks that the view hands it, and the tests run them when they like:
 * late, twice or after the view is gone. The window then shows a red picture or the coloured disc
 * of a letter, which is how the tests tell the two apart.
 */
#include "Postwerk/avatar/GAvatarManager.h"
#include "Postwerk/avatar/LetterAvatar.h"
#include "Postwerk/avatar/ui/EMailAvatarView.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/viewkit/Helpers.h"

#include <gmock/gmock.h>

using namespace Varnu;

namespace {

constexpr unsigned kRed = 0xff0000;

// One red dot in plain PPM text (width 1, height 1, maximum 255, then 255 0 0), enlarged to 64 by
// 64.
IGAvatarManager::image_t RedPicture() {
    const std::string bytes = "P3 1 1 255 255 0 0\n";
    auto& images = *Services().GetImageService();
    const IGAvatarManager::image_t dot = images.Decode(bytes.data(), static_cast<int>(bytes.size()));
    return images.Resize(dot.Get(), {}, 64, 64);
}

// Answers when the test says so.
struct SlowAvatars : IGAvatarManager {
    using IGAvatarManager::IGAvatarManager;

    // Keeps one letter and one callback per request, in order of asking, so answers[1] belongs to
    // the second request.
    void AsyncGetAvatarImage(const std::wstring& letter, const std::string&,
                             const image_callback_t& done) override {
        letters += letter;
        answers.push_back(done);
    }
    image_t GetLocalAvatarImage(const std::wstring&, const std::string& address) override {
        return address == known ? RedPicture() : nullptr;
    }
    void AsyncGetAvatarBuffer(const std::wstring&, const std::string&, const bytes_callback_t&) override {}
    void AsyncGetAvatarImageFromWebsite(const std::string&, const bytes_callback_t&) override {}
    bool Save(const std::string&, image_t) override { return true; }
    void AdoptAccount() override {}

    std::string known = "known@example.org";
    std::wstring letters;
    std::vector<image_callback_t> answers;
};

class AvatarView : public testing::Test {
protected:
    AvatarView() {
        // The fake must be in the table before the account is made; hence account is an optional,
        // filled after this line.
        CAccountServices::Table()[AccountService::GAvatarManager] = {CAccountServices::Construct<SlowAvatars>,
                                                                     {}};
        account.emplace();
        avatars = account->Services().GAvatarManager<SlowAvatars>();
        view->SetContext(account->Context());
        view->Attach(window["avatar"]);
    }

    // The dot lies 13 left of the middle of a picture 36 wide: inside the round edge, whose radius
    // is 18, but clear of the letter.
    unsigned Shown() const { return ZQ::Testing::ColorAt(window.Get(), 5, 18); }
    static unsigned DiscOf(const std::string& address) {
        CMiniComPointerT<ZQ::UI::INativeColor> color;
        Services().GetResourceService()->LoadColor(
            LetterAvatar::ColorOf(LetterAvatar::LetterOf("", address)).c_str(), color.Receive());
        return color->GetColor().red << 16 | color->GetColor().green << 8 | color->GetColor().blue;
    }

    std::optional<StoreAccount> account;
    boost::shared_ptr<SlowAvatars> avatars;
    TestWindow window{R"(<window><image name="avatar" width="36" height="36" round="yes"/></window>)"};
    // Declared last, so it is destroyed first, while the window and the account still exist.
    boost::shared_ptr<UI::IEMailAvatarViewAction> view = UI::IEMailAvatarViewAction::CreateNew();
};

} // namespace

TEST_F(AvatarView, ShowsALetterUntilAPictureIsFound) {
    view->SetEMail("ann@example.org");
    // Setting the same address again must not ask a second time.
    view->SetEMail("ann@example.org");
    EXPECT_EQ(avatars->letters, L"A");
    avatars->answers[0](0, nullptr);
    EXPECT_EQ(Shown(), DiscOf("ann@example.org"));
    // One request may be answered twice: a picture that follows a null still replaces the letter.
    avatars->answers[0](0, RedPicture());
    EXPECT_EQ(Shown(), kRed);
    view->SetEMail("");
    EXPECT_NE(Shown(), kRed);
    view->SetEMail("known@example.org");
    EXPECT_EQ(Shown(), kRed);
    // K was asked for although the local picture was already on show; the empty address asked for
    // nothing.
    EXPECT_EQ(avatars->letters, L"AK");
}

TEST_F(AvatarView, DropsAnswersThatComeTooLate) {
    view->SetEMail("ann@example.org");
    view->SetEMail("ben@example.org");
    avatars->answers[0](0, RedPicture());
    EXPECT_EQ(Shown(), DiscOf("ben@example.org"));
    view->SetAvatarRes("icon_contacts");
    avatars->answers[1](0, RedPicture());
    EXPECT_NE(Shown(), kRed);
    view->SetEMail("ben@example.org");
    view->SetContactGroup("Crew");
    EXPECT_EQ(Shown(), DiscOf("crew"));
    view->SetEMail("ben@example.org");
    view.reset();
    // The requests were ann, ben, ben, ben, and the group made none. Index 3 therefore belongs to
    // the view just destroyed, and its callback must leave the window alone.
    avatars->answers.at(3)(0, RedPicture());
    EXPECT_EQ(Shown(), DiscOf("ben@example.org"));
}

TEST_F(AvatarView, ShowsAPictureThatThePersonHasJustChosen) {
    view->SetEMail("ann@example.org");
    avatars->known = "ann@example.org";
    G::GlobalNotificationManager()->onAvatarChanged.Fire("ben@example.org");
    EXPECT_EQ(Shown(), DiscOf("ann@example.org"));
    // The fake compares addresses exactly, so the view has to ignore case in the event and still
    // look up the lower-case spelling.
    G::GlobalNotificationManager()->onAvatarChanged.Fire("Ann@example.org"); // as the account is called
    EXPECT_EQ(Shown(), kRed);
}

TEST(LetterAvatar, TakesLettersOfEveryScript) {
    EXPECT_EQ(LetterAvatar::LetterOf("émile", "x@example.org"), L"É");
    EXPECT_EQ(LetterAvatar::LetterOf("王芳", "x@example.org"), L"王");
    EXPECT_EQ(LetterAvatar::LetterOf("", "x@example.org"), L"X");
}
