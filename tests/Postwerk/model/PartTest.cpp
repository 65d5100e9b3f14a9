/*
 * Checks attachment parts, the packages that store their files, and the processing of mail bodies.
 * Parts are read from rows by the part manager; their bytes are saved under a key, which for a
 * part is its local path. Once the bytes are there, the part is no longer empty and an inline
 * picture can be shown. The body tests need no account: they pass a source through the text
 * handler and look at the markup, plain text, summary and references it leaves.
 */
#include "tests/Postwerk/model/ModelTest.h"

#include "DllUIWrapper/helper/file/VarnuFileSystem.h"
#include "Postwerk/email/model/DownloadRequests.h"
#include "Postwerk/email/model/part/EMailAttachmentManager.h"
#include "Postwerk/email/model/part/EMailAttachmentSystemManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/model/part/EMailPartManager.h"
#include "Postwerk/email/model/part/EMailTextContentHandler.h"
#include "Postwerk/email/protocol/EMailUtils.h"
#include "tests/support/Repeat.h"

#include <future>
#include <random>

namespace Varnu::PluginNS {
namespace {

using namespace EMailNS;

struct PartTest : ModelTest {
    IEMailAttachmentSystemManager& Files() const { return *Services().EMailAttachmentSystemManager(); }

    // Turns the asynchronous save into one that waits: the result arrives through a promise, so a
    // callback that is never called would hang the test.
    bool Save(const std::string& key, const std::string& name, const std::string& bytes) const {
        std::promise<bool> saved;
        Files().AsyncSave(key, name, boost::make_shared<std::string>(bytes),
                          [&](bool ok) { saved.set_value(ok); });
        return saved.get_future().get();
    }

    email_part_list_t PartsOf(int mailId) const {
        email_part_list_t parts;
        Services().EMailPartManager()->GetEMailPartList(mailId, parts);
        return parts;
    }
};

TEST(Part, TellsItsKindAndName) {
    const std::string unnamed = ModelTest::Text("No Name Attachment");
    // A missing name is made up from the type, and an extension that can't be told becomes "data";
    // "a." is shown as it stands but has no extension either. An inline picture, a multipart
    // without length and a calendar are no attachments, whereas a cloud part is one even with
    // length 0.
    const struct {
        std::string mime, name;
        int length, isInline, type;
        bool isAttachment, isBinary;
        std::string shownName, extension;
    } cases[] = {
        {"application/pdf", "a.tar.PDF", 5, 0, kAttachmentPart, true, true, "a.tar.PDF", "PDF"},
        {"Text/Plain", "README", 5, 0, kAttachmentPart, true, false, "README", "data"},
        {"text/plain", "", 5, 0, kAttachmentPart, true, false, ModelTest::Text("Rest of the text") + ".txt",
         "txt"},
        {"image/png", "", 5, 1, kAttachmentPart, false, true, unnamed + ".png", "png"},
        {"message/rfc822", "", 5, 0, kAttachmentPart, true, true, unnamed + ".eml", "eml"},
        {"MULTIPART/mixed", "", 0, 0, kAttachmentPart, false, false, unnamed + ".data", "data"},
        {"multipart/mixed", "a.", 0, 0, kCloudPart, true, false, "a.", "data"},
        {"text/calendar", "a.ics", 5, 0, kCalendarPart, false, true, "a.ics", "ics"},
    };
    for (const auto& one : cases) {
        const auto row = boost::make_shared<CEMailAttachmentPartBean>();
        std::tie(row->m_mimeType, row->m_fileName, row->m_len, row->m_inline, row->beantype) =
            std::tie(one.mime, one.name, one.length, one.isInline, one.type);
        // The second argument is null, so all that is asked here has to be answered without it.
        const CEMailAttachmentPartInfo part(row, nullptr);
        EXPECT_EQ(std::tuple(part.IsAttachmentPart(), part.IsBinaryPart(), part.GetFileName(), part.GetExt()),
                  std::tie(one.isAttachment, one.isBinary, one.shownName, one.extension));
    }
}

TEST(Part, KeyNamesMailAndPart) {
    // The key is split at its first underscore, so the part id may contain more of them. Without
    // one it is no key, and both results keep their old values. A number that is broken off by a
    // letter or too large for an int gives mail 0, but the text still counts as a key.
    const std::tuple<std::string, bool, int, std::string> cases[] = {
        {EMailPartGenerateKey(12, "1_2"), true, 12, "1_2"},
        {"12", false, -1, "old"},
        {"1x_2", true, 0, "2"},
        {"99999999999_", true, 0, ""}};
    for (const auto& [key, isKey, mailId, partId] : cases) {
        int foundMail = -1;
        std::string foundPart = "old";
        EXPECT_EQ(EMailUtils::ParseAttachmentKey(key, foundMail, foundPart), isKey) << key;
        EXPECT_EQ(std::tie(foundMail, foundPart), std::tie(mailId, partId));
    }
}

TEST_F(PartTest, CacheSharesPartsUntilTheyChange) {
    const int mail = account.AddMail({inbox});
    // Type 9 is not among the parts that come back, which is why four are added and three
    // expected.
    for (const int type : {0, 1, 2, 9})
        AddPart(mail, std::to_string(type), [&](auto& part) { part.beantype = type; });
    const email_part_list_t parts = PartsOf(mail);
    ASSERT_EQ(parts.size(), 3u);
    EXPECT_THAT(Each(parts, &CEMailAttachmentPartInfo::IsEmpty), ElementsAre(true, true, false));
    const auto manager = Services().EMailPartManager();
    EXPECT_EQ(manager->GetPartByLocalPath(parts[0]->GetLocalPath()), parts[0]);
    // The part of type 2 is not found by its local path, although it has one.
    EXPECT_EQ(manager->GetPartByLocalPath(parts[2]->GetLocalPath()), nullptr);

    // Two kinds of change follow. A changed row gives a new part object, and its meeting id alone
    // makes that part no longer empty. A saved file leaves the part object the same, but it stops
    // being empty.
    account.Write([&](Store& store) {
        auto row = store.GetAttachmentPart(parts[1]->GetPrimaryKey());
        row->meetingid = "uid";
        row.Update();
    });
    ASSERT_TRUE(Save(parts[0]->GetLocalPath(), "a.pdf", "bytes"));
    email_part_list_t again;
    manager->GetBatchEMailPartList({mail}, again);
    EXPECT_THAT(again, UnorderedElementsAre(parts[0], testing::Ne(parts[1]), parts[2]));
    EXPECT_THAT(Each(again, &CEMailAttachmentPartInfo::IsEmpty), ElementsAre(false, false, false));
}

TEST_F(PartTest, AttachmentsSurviveInTheirPackages) {
    std::mt19937 dice;
    std::map<std::string, std::string> files{{"empty", ""}};
    // The sizes grow with the square of i, from 0 to 99 * 99 * 30 = 294030 bytes. The generator
    // has its default seed, so each run stores the same bytes.
    for (int i = 0; i < 100; ++i)
        std::ranges::generate(files[std::to_string(i) + ".part"] = std::string(i * i * 30, ' '),
                              std::ref(dice));
    for (const auto& [key, bytes] : files) {
        // Each key is saved twice without waiting in between; the second save has to win, in name
        // as well as in bytes.
        Files().AsyncSave(key, "old", boost::make_shared<std::string>("old"), {});
        Files().AsyncSave(key, key + ".bin", boost::make_shared<std::string>(bytes), {});
    }
    // The only save that is waited for; the reading below relies on the earlier ones being done by
    // then too. Of its name, only what follows the last separator of either kind may remain,
    // without the line break.
    ASSERT_TRUE(Save("42_1.2", "../../.ssh\\evil\n.sh", "last"));

    // A second storage on the same folder has to find everything in the packages and can't fall
    // back on what the first one holds in memory.
    const auto nextRun = IEMailAttachmentSystemManager::CreateOne(account.Context());
    std::string name;
    boost::shared_ptr<std::string> found;
    for (const auto& [key, bytes] : files) {
        ASSERT_TRUE(nextRun->Get(key, name, found)) << key;
        EXPECT_TRUE(*found == bytes && name == key + ".bin") << key;
    }
    EXPECT_FALSE(nextRun->Get("other", name, found));

    ThirdP::CVarnuFileSystem package; // the key's hash ends in 4
    // The package is opened directly to see the name as it was stored, not as the storage might
    // hand it out.
    ASSERT_TRUE(package.Open((account.Folder() / "attach_meta_4").wstring(), true));
    std::string bytes;
    ASSERT_TRUE(package.Load("42_1.2", name, bytes));
    EXPECT_EQ(name + " " + bytes, "evil.sh last");
}

TEST_F(PartTest, PackageThatCannotBeOpenedFailsAndIsTriedAgain) {
    // A directory in the place of the package file keeps it from being opened. The failure must
    // not be remembered: once the directory is gone, the same storage has to save.
    std::filesystem::create_directory(account.Folder() / "attach_meta_4");
    EXPECT_FALSE(Save("42_1.2", "a", "bytes"));
    EXPECT_FALSE(Files().IsExists("42_1.2"));
    std::filesystem::remove(account.Folder() / "attach_meta_4");
    EXPECT_TRUE(Save("42_1.2", "a", "bytes"));

    std::promise<std::string> got;
    Files().AsyncGet("42_1.2",
                     [&](bool found, auto& name, auto& bytes) { got.set_value(found ? name + *bytes : ""); });
    EXPECT_EQ(got.get_future().get(), "abytes");
}

// Writes down which parts are asked for. The other two ways of asking fail the test, since a
// picture must not use them.
struct Requests : CBaseContextObject, IEMailPartRequests {
    using CBaseContextObject::CBaseContextObject;
    void Push(int mailId, const std::string& partId) override { asked.emplace_back(mailId, partId); }
    void Push(int, int, const std::string&) override { ADD_FAILURE(); }
    void PriorityPush(int, const std::string&, int) override { ADD_FAILURE(); }
    std::vector<std::pair<int, std::string>> asked;
};

// Bases are constructed in the order listed, so the service is replaced before PartTest creates
// its account, and put back after the account is gone.
struct InlinePictureTest : ServiceInPlace<Requests>, PartTest {
    InlinePictureTest() : ServiceInPlace(AccountService::EMailPartRequestQueue) {}
};

TEST_F(InlinePictureTest, IsAskedForUntilItIsStored) {
    const int mail = account.AddMail({inbox});
    AddPart(mail, "2");
    const std::string key = PartsOf(mail)[0]->GetLocalPath();
    const auto items = Services().EMailAttachmentManager();
    EXPECT_EQ(items->GetItem(key), nullptr);
    EXPECT_EQ(items->GetItem("unknown"), nullptr);

    ASSERT_TRUE(Save(key, "logo.PNG", "picture"));
    const auto item = items->GetItem(key);
    account.Settle();
    // Three calls with a part's key or an unknown one lead to a single request: the unknown key
    // belongs to no part, and the last call finds the file stored.
    EXPECT_THAT(Services().EMailPartRequestQueue<Requests>()->asked, ElementsAre(std::pair(mail, "2")));
    ASSERT_NE(item, nullptr);
    // The type follows the saved name "logo.PNG", not the part's row, which says PDF.
    EXPECT_EQ(item->mime, "image/png");
    // Filled with zeros so that the seven bytes read end as a string.
    char bytes[16] = {};
    item->content->Read(bytes, sizeof bytes);
    EXPECT_STREQ(bytes, "picture");
}

struct Body {
    Body(bool isHtml, const std::string& source) : text(boost::make_shared<std::string>(source)) {
        // The text is both source and result: the handler leaves the markup in it. The 7 is the
        // mail's id, which turns up again in the picture references.
        EMailTextContentHandler::Process(isHtml, 7, text, plain, summary, contentIds, cloudFiles);
    }
    boost::shared_ptr<std::string> text, summary;
    std::string plain, cloudFiles;
    std::set<std::string> contentIds;
};

TEST(Body, PlainTextIsEscapedLineByLine) {
    // Carriage returns at either end of a line are dropped, so "\r\r\n" is one break, while one
    // inside a line stays. The plain text keeps the source unchanged, and no summary is made.
    for (const auto& [text, html] : {std::pair{"a\r\nb\n", "a<br>b<br>"},
                                     {"\n\r\r\n", "<br><br>"},
                                     {"\ra\rb", "a\rb"},
                                     {"<&'\"> 中", "&lt;&amp;&#39;&quot;&gt; 中"},
                                     {"", ""}}) {
        const Body body(false, text);
        EXPECT_EQ(*body.text, html);
        EXPECT_EQ(body.plain, text);
        EXPECT_EQ(body.summary, nullptr);
    }
}

// In the letters of a font that few computers have.
TEST(Body, PlainTextShowsThePointsOfAListFromADocument) {
    const Body body(false, "\uF0B7 one\n\uF0FC two");
    EXPECT_EQ(*body.text, "\u2022 one<br>\u2713 two");
    EXPECT_EQ(body.plain, "\u2022 one\n\u2713 two");
}

// The page stayed blank for a minute.
TEST(Body, DoesntTurnItsDirectionThousandsOfTimes) {
    const std::string name = "\u2067\u05d0\u2069 b";
    for (const bool isHtml : {false, true}) {
        EXPECT_THAT(*Body(isHtml, name).text, testing::HasSubstr(name));
        // A single name keeps its two direction signs. Repeated 3000 times it has 6000 of them,
        // and they are removed, leaving the letter directly before the blank.
        EXPECT_THAT(*Body(isHtml, Repeat(name, 3000)).text, testing::HasSubstr("b\u05d0 b"));
    }
}

// What the cleaning let through as unknown would become what it removes.
TEST(Body, KeepsItsMarkupWhenTheSignsThatTurnItGo) {
    // So many marks that all of them are removed, including those inside "position", one of which
    // is written as an entity. The word then becomes whole, so it must be gone from the result,
    // while the harmless color stays.
    const std::string turns = Repeat("\u200e", 6000);
    const Body body(true, "<style>p { posi\u200etion: fixed }</style><p class=-qZ\u200et style='posi\u200e"
                          "tion: fixed; color: red'>words" +
                              turns + "</p><p style='posi&#x200e;tion: fixed'>end</p>");
    EXPECT_THAT(*body.text, testing::AllOf(testing::HasSubstr("words</p>"), testing::HasSubstr("red"),
                                           testing::Not(testing::HasSubstr("position")),
                                           testing::Not(testing::HasSubstr("-qZt"))));
}

TEST(Body, HtmlGoesThroughTheQuoteUtility) {
    const Body body(true,
                    R"(Yes<script>x()</script><img src=cid:a><p data-cloud-files='[{"url":"http://x"}]'></p>)"
                    "<blockquote type=cite>Really?");
    // The picture's reference gets the mail's id in front, so "a" becomes "7.a", but the set of
    // content ids keeps the bare "a". The script goes together with its content.
    EXPECT_THAT(*body.text,
                testing::AllOf(testing::HasSubstr("cid:7.a"), testing::Not(testing::HasSubstr("x()"))));
    // The plain text includes the quoted reply, whose tag is never closed here; the summary stops
    // before it.
    EXPECT_EQ(body.plain, "Yes\nReally?");
    EXPECT_EQ(*body.summary, "Yes");
    EXPECT_THAT(body.contentIds, ElementsAre("a"));
    EXPECT_EQ(body.cloudFiles, R"([{"url": "http://x"}])");
}

} // namespace
} // namespace Varnu::PluginNS
