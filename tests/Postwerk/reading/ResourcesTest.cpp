/*
 * Checks what a mail page takes from outside the mail itself: filled templates, icons by file
 * extension, encoded page addresses, the schemes it may load from, and pictures of senders. The
 * template, icon and address tests call the helpers directly. The others build on StoredMailTest,
 * store a mail with Add, show it in a Pane and question the page by script. The letter test also
 * swaps an entry of the shared service table, which has to happen before the account's fixture is
 * built and is undone after it.
 */
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/wrapper/EMailShellIconManager.h"
#include "DllUIWrapper/wrapper/ImageProcessor.h"
#include "Postwerk/avatar/GAvatarManager.h"
#include "Postwerk/email/page/PageAddress.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/helper/EMailTplManager.h"
#include "Postwerk/helper/HtmlRenderHelper.h"
#include "tests/Postwerk/reading/StoredMail.h"

using namespace Varnu;
using namespace Varnu::PluginNS;

using Resources = StoredMailTest;

TEST(Templates, FillValuesAndSections) {
    CHtmlRenderHelper copy;
    // The temporary is gone after this statement, so the copy must itself hold what it needs of
    // the template.
    copy = CHtmlRenderHelper("{{RAW}}|{{TEXT:h}}|{{#SHOWN}}s{{/SHOWN}}{{#HIDDEN}}h{{/HIDDEN}}|"
                             "{{#ITEM}}{{N}}{{#ITEM_separator}},{{/ITEM_separator}}{{/ITEM}}");
    const auto root = copy.CreateSection();
    // A filled-in value is not expanded again, so {{TEXT}} inside RAW comes out literally. Only
    // TEXT is escaped, through its :h.
    root->SetValue("RAW", "<b>{{TEXT}}</b>");
    root->SetValue("TEXT", "<img src=x>\"&");
    root->ShowSection("SHOWN");
    // Each call adds one more repetition of ITEM, and the separator goes between two of them:
    // 1,2,3 with no comma at the end.
    for (const char* number : {"1", "2", "3"})
        root->AddSection("ITEM")->SetValue("N", number);
    // ITEM already has repetitions, so this must not add an empty fourth.
    root->ShowSection("ITEM");
    std::string result = "former";
    EXPECT_TRUE(copy.GetResult(result, root));
    EXPECT_EQ(result, "<b>{{TEXT}}</b>|&lt;img src=x&gt;&quot;&amp;|s|1,2,3");
}

TEST(Templates, LeaveTheResultAloneWhenTheyAreBrokenOrMissing) {
    // One template leaves its section open, the other helper was given no template. Both must
    // return false and leave the caller's string untouched.
    for (const CHtmlRenderHelper& helper : {CHtmlRenderHelper("{{#OPEN}}"), CHtmlRenderHelper()}) {
        // Nothing holds the root after this statement, yet the section is still written to in the
        // next.
        const auto outlivesItsRoot = helper.CreateSection()->AddSection("ITEM");
        outlivesItsRoot->SetValue("N", "1");
        std::string result = "former";
        EXPECT_FALSE(helper.GetResult(result, helper.CreateSection()));
        EXPECT_EQ(result, "former");
    }
    EXPECT_EQ(CEMailTplManager::GetInstance()->GetEmlRenderTpl(), "");
}

TEST(FileIcons, AreKeptInTheirFolderWhateverTheExtensionSays) {
    const std::filesystem::path folder = CGlobalPathManager::GetShellIconFolder();
    FileContentHelper::Save((folder / "pdf.png").string(), Picture());
    FileContentHelper::Save((folder / "blank.png").string(), "unknown type");
    // This lies beside the folder. If "../private" were simply joined to the path, its bytes would
    // come back instead of the blank icon's.
    FileContentHelper::Save((folder / "../private.png").string(), "private");
    EXPECT_TRUE(G::EMailShellIconManager()->GetIconByExt("pdf"));
    // 300 letters exceed the 255 bytes that common file systems allow for a name.
    for (const std::string& extension : {std::string("../private"), std::string(300, 'x'), std::string()}) {
        std::string bytes;
        G::EMailShellIconManager()->GetIconBufferByExt(extension, bytes);
        EXPECT_EQ(bytes, "unknown type") << extension;
    }
    remove_all(folder);
}

TEST(PageAddress, EscapesWhatWouldEndAValue) {
    // Unescaped, # would begin a fragment, & the next pair, and + could be read as a blank. The é
    // becomes its two UTF-8 bytes, while comma and @ stay.
    EXPECT_EQ(
        UI::CPageAddress("emailgroup").Add("keywords", "C#,50%,a+b,x&y é").Add("myEmail", "a@b.c").Get(),
        L"zorvan://render/emailgroup?keywords=C%23,50%25,a%2Bb,x%26y%20%C3%A9&myEmail=a@b.c");
}

TEST_F(Resources, TheSchemesServeWhatIsTheirsAndScriptPluginsRunInTheReadingPage) {
    FileContentHelper::Save(CGlobalPathManager::GetShellIconFolder() + L"/.pdf.png", "icon");
    const Pane pane(account.Context());
    ASSERT_TRUE(pane.page.Becomes("window.started"));
    pane.ShowMail(Add("text"));
    EXPECT_EQ(pane.page.Eval("$('.mail').seen"), "zorvanplugin://one/Subject");

    pane.page.Eval("takeAddress = undefined");
    // An empty answer below thus comes from the scheme's handler and not from a policy that stops
    // the request.
    pane.view->ShowUrl(L"fs://res/blank.html"); // which has no content policy
    // Each address stands with the first eight characters expected from it, hence DOCTYP without
    // its E. Empty means refused or not found.
    const std::pair<const char*, const char*> addresses[] = {
        {"zorvan://render/report%2Femailreport?x", "<!DOCTYP"},
        {"zorvan://render/Emailgroup", ""},
        {"zorvan://render/blank", ""},
        {"zorvan://render/robotchat", ""},
        {"fs://res/blank.html", "<!DOCTYP"},
        {"fs://attachment/blank.html", ""},
        {"localfile://icon/Report.pdf", "icon"},
        {"localfile:///etc/passwd", ""},
        {"localfile:/etc/passwd", ""},
        {"zorvanplugin://one/a.css", "one"},
        {"zorvanplugin://one/missing.js", ""},
        {"avatar:///unknown@example.org", ""},
    };
    // loadend fires after success and failure alike, so a refused address yields an empty text
    // instead of a promise that stays open.
    for (const auto& [address, start] : addresses)
        EXPECT_EQ(
            pane.page.Eval(std::string("new Promise(done => { const request = new XMLHttpRequest;"
                                       "request.onloadend = () => done(request.responseText.slice(0, 8));"
                                       "request.open('GET', '") +
                           address + "'); request.send(); })"),
            start)
            << address;
}

TEST_F(Resources, APictureThatThePersonHasJustChosenIsInTheNextConversation) {
    const int mailId = Add("text");
    const Pane pane(account.Context());
    const std::string png = Picture();
    const auto picture = CImageProcessor::Decode({png.begin(), png.end()});
    // The second size tells a fresh picture from one kept since the first round.
    for (const int side : {30, 20}) {
        account.Services().GAvatarManager()->Save(
            "ann@example.org", CImageProcessor::RawResizeImage(picture, {0, 0, 30, 30}, side, side));
        pane.ShowMail(mailId);
        EXPECT_TRUE(pane.page.Becomes("$('.avatar img')?.naturalWidth", std::to_string(side)));
    }
}

// Nobody has a picture, so a letter would be drawn.
struct DrawnAvatars : IGAvatarManager {
    using IGAvatarManager::IGAvatarManager;

    void AsyncGetAvatarBuffer(const std::wstring& letter, const std::string&,
                              const bytes_callback_t& done) override {
        // Letters are appended, so a request for a second, different one would show in the final
        // comparison.
        letters += letter;
        done(0, nullptr);
    }
    void AsyncGetAvatarImage(const std::wstring&, const std::string&, const image_callback_t&) override {}
    void AsyncGetAvatarImageFromWebsite(const std::string&, const bytes_callback_t&) override {}
    image_t GetLocalAvatarImage(const std::wstring&, const std::string&) override { return nullptr; }
    bool Save(const std::string&, image_t) override { return true; }
    void AdoptAccount() override {}

    std::wstring letters;
};

struct WithDrawnAvatars {
    WithDrawnAvatars() { avatars = {CAccountServices::Construct<DrawnAvatars>, {}}; }
    ~WithDrawnAvatars() { avatars = former; }

    // A reference, so that assigning to it changes the table itself.
    account_service_t& avatars = CAccountServices::Table()[AccountService::GAvatarManager];
    // Initialized before the constructor's body runs, and so still the entry that was there
    // before.
    const account_service_t former = avatars;
};

// Bases are built in this order and destroyed in reverse: the table is changed before the fixture
// exists and restored after it has gone.
struct Avatars : WithDrawnAvatars, StoredMailTest {};

// The address of a sender in Junk, for example, has no name.
TEST_F(Avatars, HaveTheLetterOfTheNameInTheMail) {
    const int mailId = Add("text");
    account.Write([&](StoreAccount::Store& store) {
        auto mail = store.GetEMailContent(mailId);
        mail->m_from.clear();
        // Name and address begin with different letters, so the P expected below can only come
        // from the name, and in upper case.
        EMailNS::EMailAddressMetaInfo("ann@example.org", "prize office").GetBuffer(mail->m_from);
        mail.Update();
    });
    const Pane pane(account.Context());
    pane.ShowMail(mailId);
    const auto& letters = account.Services().GAvatarManager<DrawnAvatars>()->letters;
    EXPECT_TRUE(WaitFor([&] { return !letters.empty(); }));
    EXPECT_EQ(letters, L"P");
}
