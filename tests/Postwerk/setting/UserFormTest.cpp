/*
 * Tests the form for one account's name, servers and avatar, and how avatars are found for other
 * people. UserForm gives each test an account named after the test, with stored servers and a
 * local port that listens. The tests fill in the form, answer its questions in advance, and then
 * compare the messages and the stored files. The last test leads a lookup of a real site's icon to
 * a server on this computer, from the page through the icon file to the pixels in a window.
 */
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "Postwerk/account/EMailDomainInfo.h"
#include "Postwerk/avatar/AvatarStore.h"
#include "Postwerk/avatar/DefaultAvatarManager.h"
#include "Postwerk/avatar/ui/EMailAvatarView.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/main/MainForm.h"
#include "Postwerk/setting/UserInfoSettingForm.h"
#include "tests/Postwerk/setting/LocalWeb.h"
#include "tests/Postwerk/setting/Windows.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/mailwire/servers/Loopback.h"
#include "tests/viewkit/Helpers.h"

#include <sys/resource.h>

#include <csignal>

using namespace Varnu;
using namespace Varnu::UI;
using namespace ZQ::Testing;
using namespace testing;

namespace {

constexpr unsigned kRed = 0xff0000;

// A red square between two blue ones.
std::string WidePicture() {
    std::string picture = "P3 60 20 255\n";
    // The column divided by 20 gives the third of the picture: column 25 gives 1 and is red,
    // column 45 gives 2 and is blue.
    for (int pixel = 0; pixel < 60 * 20; ++pixel)
        picture += pixel % 60 / 20 == 1 ? "255 0 0\n" : "0 0 255\n";
    std::vector<unsigned char> png;
    CImageProcessor::ConvertToPng(CImageProcessor::Decode({picture.begin(), picture.end()}).Get(), png);
    return {png.begin(), png.end()};
}

class UserForm : public Test {
protected:
    UserForm() {
        // The account needs servers of its own, as the form hides them for a known provider. They
        // are saved at once, so that a test can compare the file before and after.
        Identity().SetIMapInfo(boost::make_shared<PluginNS::EMailDomainInfo>(
            PluginNS::EMailDomainInfo{"", "imap.example.org:993", "smtp.example.org:25", "SSL", "", ""}));
        Identity().Save();
    }
    ~UserForm() override { close(listener); }

    PluginNS::IEMailAccountManager& Identity() const { return *account->Context()->EMailAccountManager(); }
    Window Open() const {
        return Window([&] { IUserInfoSettingFormAction::ShowSetting(account->Context()); });
    }
    std::string AccountFile() const { return ReadAppFile(address + "/account.json"); }
    static void Enter(const Window& form, const std::string& protocol, int port) {
        form[(protocol + "_addr").c_str()]->SetText(L"127.0.0.1");
        form[(protocol + "_port").c_str()]->SetText(std::to_wstring(port).c_str());
    }
    // Returns the last of the messages that came together, or an empty text if none came in time,
    // so that a missing message fails the caller's comparison and doesn't block it.
    static std::wstring NextMessage() {
        std::vector<std::wstring> messages;
        WaitFor([&] { return !(messages = TakeMessages()).empty(); });
        return messages.empty() ? L"" : messages.back();
    }

    // With the test's name in the address, no test finds the files or the avatar of another one.
    // It stands before the account, which is built from it.
    const std::string address =
        UnitTest::GetInstance()->current_test_info()->name() + std::string("@example.org");
    std::optional<StoreAccount> account{std::in_place, address};
    // Listen() writes the port into this variable, so it must be declared first. In the other
    // order its own initialiser would set it back to 0.
    int openPort = 0;
    const int listener = Listen(openPort);
};

TEST_F(UserForm, OpensFromTheMainWindowWhichFollowsTheName) {
    CMainForm* main = nullptr;
    const Window window([&] { main = CreateMailForm(); });
    main->SetContext(account->Context());
    EXPECT_EQ(window.TextOf("email_lab"), CCodecConvertHelper::Utf8ToUnicode(address));
    // The second round enters an empty name, which must not replace the first: label and file
    // still say Änne Muster afterwards.
    for (const wchar_t* name : {L"Änne Muster", L""}) {
        const Window form([&] { window.Click("lab_name"); });
        // The form is open already, so a click on the other label must leave it on top and not
        // open another.
        window.Click("email_lab");
        EXPECT_EQ(CDllApplication::GetWindows().back().Get(), form.Get());
        form["nickname"]->SetText(name);
        form.Click("btn_ok");
        EXPECT_EQ(window.TextOf("lab_name"), L"Änne Muster");
        EXPECT_THAT(ReadAppFile(address + "/accountEx.json"), HasSubstr("Änne Muster"));
        // The stored "SSL" is the "ssl" of the check box.
        EXPECT_THAT(TakeMessages(), IsEmpty());
    }
    // An ordinary close might merely hide the main window and leave it with an account that is
    // about to go.
    main->ForceClose();
}

TEST_F(UserForm, ANameThatCannotBeWrittenIsToldAndTheFormStays) {
    const std::string former = Identity().GetNickName();
    const auto file = account->Folder() / "accountEx.json";
    const Window form = Open();
    form["nickname"]->SetText(L"Anne");
    remove(file);
    // A folder in the file's place makes the write fail.
    create_directory(file);
    form.Click("btn_ok");
    remove(file);
    EXPECT_THAT(TakeMessages(), ElementsAre(Text("The settings could not be saved.")));
    // The name in memory must not run ahead of the file, so it stays the former one after the
    // failure.
    EXPECT_EQ(Identity().GetNickName(), former);
    ASSERT_TRUE(form.IsOpen());
    // The typed name is still in the form, so pressing OK again is enough now that the file can be
    // written.
    form.Click("btn_ok");
    EXPECT_THAT(ReadAppFile(address + "/accountEx.json"), HasSubstr("Anne"));
}

TEST_F(UserForm, StoresNoServerThatIsIncompleteOrTakenBack) {
    const std::string before = AccountFile();
    // A lenient number parser would take "+993" and " 25" for ports, but the form must refuse
    // both. The last case is a question, and answering no must keep the form open just as the
    // errors do.
    const std::tuple<const char*, const wchar_t*, const char*> cases[] = {
        {"imap_addr", L"", "Pls check imap settings"},
        {"smtp_port", L"", "Pls check smtp settings"},
        {"imap_port", L"+993", "Pls check imap settings"},
        {"smtp_port", L" 25", "Pls check smtp settings"},
        {"imap_addr", L"POP.example.org", "imap address maybe pop."}};
    AnswerMessageBox(1); // no
    for (const auto& [field, text, message] : cases) {
        const Window form = Open();
        form[field]->SetText(text);
        form.Click("btn_ok");
        EXPECT_EQ(NextMessage(), Text(message)) << field;
        EXPECT_TRUE(form.IsOpen());
    }
    EXPECT_EQ(AccountFile(), before);
}

TEST_F(UserForm, StoresServersOnceTheyHaveAnswered) {
    const std::string before = AccountFile();
    // Nothing listens on this port, so connecting to it fails, while the fixture's openPort
    // answers.
    const int closedPort = FreePort();
    const Window form = Open();
    EXPECT_TRUE(form.IsChecked("imap_feature"));
    form.Click("smtp_feature");
    // Switching encryption on moves the port from the stored 25 to 465, the usual one for SMTP
    // over TLS.
    EXPECT_EQ(form.TextOf("smtp_port"), L"465");

    Enter(form, "smtp", closedPort);
    form.Click("btn_ok");
    // Just the SMTP server was changed here, and the message names its address. Once both are
    // changed, the message names the protocol instead, IMAP first.
    EXPECT_EQ(NextMessage(), AnyFormatString(Text("%1% connect failed.").c_str(),
                                             L"127.0.0.1:" + std::to_wstring(closedPort)));
    Enter(form, "imap", closedPort);
    form.Click("btn_ok");
    EXPECT_EQ(NextMessage(), Text("IMAP address connect failed."));
    // IMAP answers now, so the failure that is told next must be that of SMTP.
    Enter(form, "imap", openPort);
    form.Click("avatar_box"); // Return must not close the form from this page either
    form.Get()->Show();       // no window manager gives the keyboard back
    Settle();
    PressKey(ZQ::Types::KeyReturn);
    EXPECT_EQ(NextMessage(), Text("SMTP address connect failed."));
    ASSERT_TRUE(form.IsOpen());
    // Three failed attempts, one of them with a working IMAP server, must not have stored even a
    // part.
    EXPECT_EQ(AccountFile(), before);

    form.Click("basic_info_box");
    Enter(form, "smtp", openPort);
    // Both servers answer now, but a new server still needs the person's consent. Without it,
    // nothing is stored and the form stays.
    AnswerMessageBox(1); // no
    form.Click("btn_ok");
    EXPECT_EQ(NextMessage(), AnyFormatString(Text("mail_of_new_server").c_str(), L"127.0.0.1"));
    ASSERT_TRUE(form.IsOpen());
    EXPECT_EQ(AccountFile(), before);

    AnswerMessageBox(0);
    form.Click("btn_ok");
    EXPECT_EQ(NextMessage(), Text("Please restart Zorvan so that IMAP changes can take effect."));
    EXPECT_FALSE(form.IsOpen());
    EXPECT_THAT(AccountFile(), AllOf(HasSubstr(R"("smtp_address": "127.0.0.1:)" + std::to_string(openPort)),
                                     HasSubstr(R"("stmp_feature": "ssl")")));
}

TEST_F(UserForm, ShowsNoServersOfAProviderAndClosesWithItsAccount) {
    Identity().UpdateDomainId("gmail.com");
    const Window form = Open();
    EXPECT_NE(form["config_panel"]->GetVisible(), 1);
    // The form must not outlive the account it edits, so it closes by itself when the account
    // goes.
    account.reset();
    EXPECT_FALSE(form.IsOpen());
}

TEST_F(UserForm, TheLastPictureChosenBecomesTheAvatar) {
    const auto load = [](const Window& form, const std::string& content) {
        form.Click("box_avatar_customise");
        // The answer has to be ready before the click that opens the file panel.
        AnswerFilePanel({absolute(MakeFile("me.png", content)).wstring()});
        form.Click("change");
    };
    const auto stored = [&] {
        return GAvatarManagerImplInUI::GetInstance()->GetLocalAvatarImage(L"", address);
    };
    {
        const Window form = Open();
        form.Click("avatar_box");
        EXPECT_FALSE(form["basic_info_box"]->HasFocus()) << "it would look chosen, too";
        form.ClickIn("default_avatar_panel", 32, 32);
        const unsigned builtIn = form.ColorIn("preview", 10, 40);
        EXPECT_EQ(builtIn, form.ColorIn("default_avatar_panel", 11, 32));
        // Messages from before are dropped, so that the next check sees just the one about the
        // unreadable picture.
        TakeMessages();
        load(form, "no picture");
        EXPECT_THAT(TakeMessages(), ElementsAre(Text("This picture can't be read.")));
        // A file that can't be read must leave the earlier choice in place.
        EXPECT_EQ(form.ColorIn("preview", 10, 40), builtIn);
        load(form, WidePicture());
        // The picture is three times as wide as high. Fitted to the editor's width it is a third
        // of that in height, give or take a pixel of rounding.
        EXPECT_EQ(form["area"]->GetRect().width, form["editor"]->GetRect().width);
        EXPECT_NEAR(form["area"]->GetRect().height, form["editor"]->GetRect().width / 3, 1);
        form.Click("avatar_btn_ok");
        EXPECT_FALSE(form.IsOpen());
    }
    ASSERT_TRUE(stored());
    EXPECT_EQ(stored()->GetWidth(), 80);
    const Window form = Open();
    // The middle square is what is kept, so even a point near the left edge is red. The whole
    // picture squeezed in would be blue there.
    EXPECT_THAT(form.ColorIn("user_avatar", 6, 28), IsNear(kRed));
    form.Click("avatar_box");
    EXPECT_THAT(form.ColorIn("preview", 10, 40), IsNear(kRed));
    const std::string package = ReadAppFile("user_avatar.fs");
    // OK without a new choice must not encode the picture again or replace it, so the package
    // stays the same byte for byte.
    form.Click("avatar_btn_ok"); // without a new choice
    EXPECT_EQ(ReadAppFile("user_avatar.fs"), package);
}

TEST_F(UserForm, TheButtonOfEitherPageSavesBoth) {
    for (const auto& [page, button] :
         {std::pair("basic_info_box", "btn_ok"), std::pair("avatar_box", "avatar_btn_ok")}) {
        const Window form = Open();
        // The button's name serves as the nickname, so the second round can't pass on what the
        // first one stored.
        form["nickname"]->SetText(Wide(button).c_str());
        form.Click("avatar_box");
        form.ClickIn("default_avatar_panel", 32, 32);
        form.Click(page);
        form.Click(button);
        EXPECT_FALSE(form.IsOpen());
        EXPECT_EQ(Identity().GetNickName(), button);
        EXPECT_TRUE(GAvatarManagerImplInUI::GetInstance()->HasStoredAvatar(address));
    }
}

TEST_F(UserForm, APictureThatCannotBeStoredIsToldAndStaysChosen) {
    const Window form = Open();
    form.Click("avatar_box");
    // The choice is made by keyboard alone: Right moves to a picture and the space bar takes it.
    form["default_avatar_panel"]->SetFocus();
    PressKey(ZQ::Types::KeyRight);
    Type(L" ");

    // Writing beyond the size limit raises SIGXFSZ, which would end the process. With the signal
    // ignored, the write fails with an error instead, much as on a full disk.
    signal(SIGXFSZ, SIG_IGN);
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    // Just the soft limit drops to 0. The hard one stays, because a process without privileges
    // couldn't raise it again afterwards.
    const rlimit full{0, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    PressKey(ZQ::Types::KeyReturn);
    // The limit holds for the whole process, so it is lifted before anything else has to write a
    // file.
    setrlimit(RLIMIT_FSIZE, &usual);

    EXPECT_THAT(TakeMessages(), ElementsAre(Text("The settings could not be saved.")));
    ASSERT_TRUE(form.IsOpen());
    // No picture is chosen again: the earlier choice must have survived the failure.
    form.Click("avatar_btn_ok");
    EXPECT_FALSE(form.IsOpen());
    EXPECT_TRUE(GAvatarManagerImplInUI::GetInstance()->HasStoredAvatar(address));
}

// A contact may bear another name than its mails.
TEST_F(UserForm, APersonWithoutAPictureHasTheLetterOfEachName) {
    Open(); // with the plug-ins
    const auto find = [](const wchar_t* letter) {
        // The callback writes into this local variable and may come later than the call, so the
        // wait must come before the return.
        IGAvatarManager::image_t found;
        GAvatarManagerImplInUI::GetInstance()->AsyncGetAvatarImage(
            letter, "zoe@example.org", [&](int, const auto& image) { found = image; });
        EXPECT_TRUE(WaitFor([&] { return found.Get() != nullptr; }));
        return found;
    };
    const auto zoe = find(L"Z");
    // The address is the same each time, so the letter has to be part of what a picture is kept
    // under. Asking for M must not push out the picture for Z, which comes back as the very same
    // image.
    EXPECT_NE(find(L"M").Get(), zoe.Get());
    EXPECT_EQ(find(L"Z").Get(), zoe.Get());
}

TEST_F(UserForm, TheIconThatASitesPageNamesBecomesItsSendersAvatar) {
    Open(); // with the plug-ins
    MakeFile("site/index.html",
             R"(<html><head><link rel="shortcut icon" href="/art/red.ico"></head></html>)");
    const std::string png = WidePicture();
    // The length of the picture is split into two bytes, the low one first: 300 would become 44
    // and 1. It must therefore stay below 65536.
    const std::string entry{
        0, 0, 1,  0, 1, 0, 60, 20, 0, 0, 1, 0, 32, 0, char(png.size()), char(png.size() >> 8),
        0, 0, 22, 0, 0, 0};
    MakeFile("site/art/red.ico", entry + png);
    // The certificate is made out to this very name, so the address of the sender below has to be
    // at the same host.
    const LocalWeb web("debian.org", "site");

    const TestWindow window(R"(<window><image name="avatar" width="36" height="36" round="yes"/></window>)");
    const auto view = IEMailAvatarViewAction::CreateNew();
    view->SetContext(account->Context());
    view->Attach(window["avatar"]);
    view->SetEMail("news" + std::to_string(std::time(nullptr)) +
                   "@debian.org"); // whom no earlier run has seen
    // The middle of the 36 by 36 image lies in the red part of the picture, so red there means
    // that the page, its link and the icon were all read.
    EXPECT_TRUE(WaitFor([&] { return ColorAt(window.Get(), 18, 18) == kRed; }));
}

} // namespace
