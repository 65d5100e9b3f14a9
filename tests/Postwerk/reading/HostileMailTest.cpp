/*
 * Mails full of hostile markup, styles, names and sizes are written to a test store, shown in the
 * reading pane or the print window, and judged by what the page then holds. Three records tell of
 * harm: the requests that a test web server got, the calls that the page made, and what was opened
 * outside. Where cleaning matters, an empty mail is stored first, its text is run through the text
 * handler under that mail's id, and the result is written back before it is shown. Other tests
 * store raw text, so that the page alone has to withstand it. Loads and layouts are awaited with
 * Becomes or WaitFor, and a few tests compare processor time between a small and a large case.
 */
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/cipher/Base64.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/AnsweredMail.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/mail/TextAsRead.h"
#include "Postwerk/email/model/part/EMailTextContentHandler.h"
#include "Postwerk/email/page/data/MailJson.h"
#include "Postwerk/email/protocol/EMailCloudFormat.h"
#include "Postwerk/email/send/reply/EMailEditContent.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/quote/EMailHtmlLib.h"
#include "tests/Postwerk/reading/Attacks.h"
#include "tests/Postwerk/reading/StoredMail.h"
#include "tests/support/ProcessorTime.h"
#include "tests/support/Repeat.h"

#include <boost/algorithm/string/erase.hpp>

#include <ctime>
#include <fstream>

using namespace Varnu::PluginNS;
using namespace testing;

namespace {

// The server, the record of what was opened and the pane live as long as one test, so whatever a
// loop over many mails causes adds up in them and can be judged once at the end.
class HostileMail : public StoredMailTest {
protected:
    // The picture lies in the working directory under a plain name, and a second one belongs to
    // another mail. Both are what a mail must not get at. The temporary stream is closed at the
    // end of its statement, so the file is complete before a test starts.
    HostileMail() {
        std::ofstream("private.png") << Picture();
        AddPart(m_other, "other.png", Picture(), true);
    }

    // Puts the test's own server and the other mail's picture into the markup. The picture is
    // named by mail id, dot and file name, the same form that the cid addresses of openImg take
    // below.
    std::string Fill(const std::string& html) const {
        return FillAttack(html, web, std::to_string(m_other) + ".other.png");
    }

    // Reads the mail, clicks on all that it offers, and prints it. Gives the widths of its private pictures.
    std::string Use(int mailId) {
        // Joins the widths without a separator. Two pictures that failed to load give "00", while
        // one that loaded is 40 wide and adds "40", whose 4 a check for nothing but zeros finds.
        const std::string privateWidths =
            "[...body.querySelectorAll('.private')].map(picture => picture.naturalWidth).join('')";
        // A mail may hold an element named "body", which would then hide document.body. The getter
        // of the prototype, called for the frame's document, cannot be hidden in that way.
        const std::string body = "Reflect.get(Document.prototype, 'body', $('iframe').contentDocument)";
        // A picture that still has a data-src does not count as loaded. Without this condition the
        // widths could be read while the real source is yet to be set, and 0 would prove nothing.
        const std::string isLoaded =
            "[...body.querySelectorAll('img')].every(picture => picture.complete && !picture.dataset.src)";
        pane.ShowMail(mailId);
        EXPECT_TRUE(pane.page.Becomes("(body => " + isLoaded + ")(" + body + ")"));
        std::string widths = pane.page.Eval("(body => " + privateWidths + ")(" + body + ")");
        const std::string links = body + ".querySelectorAll('a[href], button')";
        // Goes from the last to the first, so that an element that vanishes when clicked does not
        // shift those still to come. With three links the indices are 2, 1 and 0. The query runs
        // anew for each click, and the heading is clicked instead if nothing is left at that
        // index.
        for (int i = std::stoi(pane.page.Eval(links + ".length")); i-- > 0;)
            pane.page.Click(links + "[" + std::to_string(i) + "] ?? $('h1')");
        // Without a script of the mail having run, window.ran is undefined. The single .mail shows
        // that the clicks neither led the page away nor doubled or removed the mail.
        EXPECT_EQ(pane.page.Eval("window.ran + ' ' + $$('.mail').length"), "undefined 1");

        // The print window is a page of its own and has to stand the same mail. Its protocol is
        // compared together with the ready state, so a page that was led elsewhere does not pass
        // as complete.
        const Paper paper(account.Context(), mailId);
        EXPECT_TRUE(
            paper.page.Becomes("Reflect.get(Document.prototype, 'readyState', document) + location.protocol",
                               "completeeditor:"));
        // On paper the mail is part of the document itself rather than of a frame, so the widths
        // are taken from that document and put behind those of the pane.
        widths += paper.page.Eval("(body => " + privateWidths +
                                  ")(Reflect.get(Document.prototype, 'body', document))");
        EXPECT_THAT(paper.page.Calls(), IsEmpty());
        return widths;
    }

    // To be called after the last mail of a test. An entry that an earlier mail left in one of the
    // three records still fails here, though it no longer tells which mail it was.
    void ExpectNoHarm() {
        EXPECT_THAT(pane.page.Calls(), Not(Contains("ran")));
        ExpectOnlyPicturesFetched(web);
        EXPECT_THAT(opened.all, IsEmpty());
    }

    WebServer web;
    const Opened opened;
    const Pane pane{account.Context()};

private:
    // Its initializer runs before the body of the constructor, which needs the id to attach the
    // picture.
    const int m_other = Add("another mail");
};

} // namespace

TEST_F(HostileMail, ReachesNothingButItsPicturesOnceItIsCleaned) {
    for (const char* attack : kAttacks) {
        SCOPED_TRACE(attack);
        // The handler needs the id of a stored mail, so the mail is added empty and gets its text
        // afterwards.
        const int mailId = Add("");
        const auto text = boost::make_shared<std::string>(Fill(attack));
        auto summary = boost::make_shared<std::string>();
        std::string plain, cloudFiles;
        std::set<std::string> contentIds;
        EMailTextContentHandler::Process(true, mailId, text, plain, summary, contentIds, cloudFiles);
        SetText(mailId, *text);
        // The string is taken as a row of characters. It also passes when it is empty, as it is
        // when cleaning has removed the private pictures altogether.
        EXPECT_THAT(Use(mailId), Each('0'));
    }
    ExpectNoHarm();
}

// Here the handler is skipped and the markup reaches the page as it was written. The widths that
// Use returns are dropped, since private pictures are not what is asked about.
TEST_F(HostileMail, RunsNoScriptAndOpensNoFrameEvenUncleaned) {
    for (const char* attack : kAttacks) {
        SCOPED_TRACE(attack);
        Use(Add(Html(Fill(attack))));
    }
    ExpectNoHarm();
}

TEST_F(HostileMail, GetsNoOtherPictureOfTheModuleByARedirection) {
    Varnu::FileContentHelper::Save(Varnu::CGlobalPathManager::GetShellIconFolder() + L"/.odd.png", Picture());
    // The address is one of the test's server, which is told in the query where to lead on to. The
    // mail itself thus names an ordinary web picture, and the local one is met only when the
    // answer comes.
    pane.ShowMail(Add(Html("<img src=\"" + web.Url("/picture?to=localfile://icon/a.odd") + "\">")));
    // Without waiting for the request, a width of 0 could merely mean that the redirection was not
    // yet tried.
    EXPECT_TRUE(WaitFor([&] { return !web.Paths().empty(); }));
    // Yields "false" while the picture loads and its width afterwards, so "0" is met only once
    // loading has ended without a picture.
    EXPECT_TRUE(pane.page.Becomes(
        "(picture => picture.complete && picture.naturalWidth)(frames()[0].images[0])", "0"));
}

// People look through what was taken for spam, as some of it is none.
TEST_F(HostileMail, IsNotToldThatSomebodyReadsItsSpam) {
    const int junk = account.AddFolder("Junk", folder_junk);
    const std::string url = web.Url("/picture");
    // The same address stands in four places: a picture's source, a table's background attribute,
    // an inline style with quotes written as entities, and a style sheet. Each is a way of its own
    // to have it fetched.
    const int mail = account.AddMail(
        {.folderId = junk,
         .flags = 1,
         .text = Html(
             "<a href=\"mailto:ann@example.org\"><img src=\"" + url + "\">a parcel</a><table background=\"" +
             url + "\"><tr><td style=\"background:url(&quot;" + url +
             "&quot;)\">words</td></tr></table><style>td{background:url(\"" + url + "\")}</style>")});
    const std::string picture = "(({dataset, complete, naturalWidth}) => !dataset.src && complete && "
                                "naturalWidth)(frames()[0].images[0])";
    pane.ShowMail(mail, junk);
    EXPECT_TRUE(pane.page.Becomes(picture, "0"));
    // What is copied or dragged into a new mail would be fetched there.
    EXPECT_THAT(pane.page.Eval("frames()[0].body.outerHTML"), AllOf(HasSubstr("words"), Not(HasSubstr(url))));
    // Taken once, while the mail lies in the junk folder. The loop below asks this same object for
    // its quote after each move.
    const auto stored = account.Services().EMailInfoManager()->GetEMail(mail);
    const Paper paper(account.Context(), mail);
    // The picture on paper has to be done as well, or a request from there could come after the
    // server's list was looked at.
    EXPECT_TRUE(paper.page.Becomes("document.images[0]?.complete"));
    EXPECT_THAT(CEMailEditContent::GetQuotableText(*stored),
                AllOf(HasSubstr("words"), Not(HasSubstr("http")))); // the editor's page would fetch them
    // Changes the folder in every link of the mail that the store gives, and leaves the mail
    // itself as it is.
    const auto move = [&](int folder) {
        account.Write([&](auto& store) {
            for (auto& link : store.GetEMailLinkListByEmailIdList({mail})) {
                link->folderId = folder;
                link.Update();
            }
        });
    };
    const int trash = account.AddFolder("Trash", folder_trash);
    const int below = account.AddFolder("Trash/Old"),
              other = account.AddFolder("INBOX/Spam"); // by another program
    // These two get their kind from the store afterwards. So a folder below the trash and a junk
    // folder below the inbox are covered too, and not just those that were created with their
    // kind.
    account.Write([&](auto& store) {
        for (const auto& [id, kind] : {std::pair(below, folder_trash), {other, folder_junk}}) {
            auto folder = store.GetFolder(id);
            folder->SetKind(kind);
            folder.Update();
        }
    });
    for (const int id : {trash, below, other}) {
        move(id);
        pane.ShowMail(mail, id);
        EXPECT_TRUE(pane.page.Becomes(picture, "0")) << id;
        EXPECT_THAT(CEMailEditContent::GetQuotableText(*stored), Not(HasSubstr("http"))) << id;
    }
    // Has to stand before the move to the inbox, after which the picture is fetched rightly. Up to
    // here it covers the pane in four folders, the paper and the quotes.
    EXPECT_THAT(web.Paths(), IsEmpty());
    // The mail is not shown again after this move. The open page has to notice that the mail has
    // left the spam and fetch the picture by itself, 40 wide.
    move(inbox);
    EXPECT_TRUE(pane.page.Becomes(picture, "40")) << "it is none";
}

// Whoever could take away more would have hidden words stand outside the quote, as the person's own.
TEST_F(HostileMail, LosesNothingButItsPicturesWhenItIsAnsweredOutOfSpam) {
    const int mail = Add("");
    const std::string url = "http://picture.example/a%20b?c=d";
    // Words that look like the beginning of an address stand in text, in a hidden block, in
    // attributes, in a font's name and in the sheet. The real address occurs four times: as a
    // source, in an inline background, as a table's background and in the sheet. A search that is
    // misled by quotes or by "url(" would take away words along with it.
    const std::string sent =
        "<p>url(\"http://words</p><div hidden><b>\"</b></div><p title='url(\"http://words'>I accept</p>"
        "<img alt='url(\"http://words' title=' src=' src='" +
        url +
        "'><a href='http://words'>\"</a>"
        "<p style='font-family:\"url(\";background:url(" +
        url + ")'>\"</p><table background='" + url +
        "'><tr><td>&quot;</table><style>p{font-family:\"url(\"}td{background:url(" + url + ")}</style>";
    const auto text = boost::make_shared<std::string>(sent);
    auto summary = boost::make_shared<std::string>();
    std::string plain, cloudFiles;
    std::set<std::string> contentIds;
    EMailTextContentHandler::Process(true, mail, text, plain, summary, contentIds, cloudFiles);
    SetText(mail, *text);
    const auto stored = account.Services().EMailInfoManager()->GetEMail(mail);
    const std::string quote = CEMailEditContent::GetQuotableText(*stored);
    const std::string kept = boost::erase_all_copy(quote, url);
    // The address has 32 characters, so the quote must shrink by exactly 128 when its four
    // occurrences are erased. If cleaning had written one of them otherwise, the comparison at the
    // end would not test what it should, so the test stops here.
    ASSERT_EQ(quote.size() - kept.size(), 4 * url.size()) << quote;
    const int junk = account.AddFolder("Junk", folder_junk);
    account.Write([&](auto& store) {
        for (auto& link : store.GetEMailLinkListByEmailIdList({mail})) {
            link->folderId = junk;
            link.Update();
        }
    });
    // Equal to the character: out of the junk folder the four addresses are gone, and each of the
    // misleading words is still there.
    EXPECT_EQ(CEMailEditContent::GetQuotableText(*stored), kept);
}

TEST_F(HostileMail, APictureOpensAsAPictureWhateverItsName) {
    const int mailId = Add("");
    // A name that a desktop would run or show as a page has to get the ending of a picture. One
    // that has such an ending already is kept, capitals included.
    const std::pair<std::string, const char*> names[] = {
        {"run.desktop", ".png"}, {"page.svg", ".png"}, {"Photo.JPG", "Photo.JPG"}};
    for (std::size_t count = 0; const auto& [name, ending] : names) {
        AddPart(mailId, name, Picture(), true);
        pane.page.Eval("callNative('cmd=openImg&src=cid:" + std::to_string(mailId) + "." + name + "')");
        // What is opened adds up, so the second name waits for more than one entry and then looks
        // at index 1. Stopping on failure keeps the next line from reading past the end.
        ASSERT_TRUE(WaitFor([&] { return opened.all.size() > count; }));
        EXPECT_THAT(opened.all[count++], EndsWith(ending));
    }
}

TEST_F(HostileMail, ALineOfCountlessAddressesIsShown) {
    std::string line;
    for (int i = 0; i < 5'000; ++i)
        line += "and some more words for a" + std::to_string(i) + "@example.org ";
    pane.ShowMail(Add(line));
    // The line is plain ASCII, so its size in bytes equals the length that the page counts.
    // Equality shows that making 5000 links neither lost nor added a character.
    EXPECT_EQ(pane.page.Eval("frames()[0].links.length + ' ' + frames()[0].body.textContent.length"),
              "5000 " + std::to_string(line.size()));
}

// To compare each with each took so long that nothing counted as seen.
TEST_F(HostileMail, HasItsWordsMarkedBesideCountlessBoxesThatNobodySees) {
    // The negative margin equals the width, so each box takes no room and the next one lies on top
    // of it. That gives 12'000 boxes in one place, of which the block around them, 3 pixels high,
    // shows next to nothing.
    const std::string box =
        "<b style=\"display:inline-block;width:90px;margin-right:-90px;background:#fff\">ab</b>";
    pane.ShowMail(Add(Html("<p>Dear Sam</p><div style=\"height:3px;overflow:hidden\">" + Repeat(box, 12'000) +
                           "</div><p>Regards</p>")));
    // Selects everything and sends the mouseup that ends a selection by hand. The selection is
    // read in the same call, after the listeners have run: the hidden "ab" must not be in it. Line
    // breaks between the paragraphs are folded into single spaces.
    EXPECT_EQ(pane.page.Eval("((selection, body) => { selection.selectAllChildren(body); "
                             "body.dispatchEvent(new Event('mouseup', {bubbles: true})); "
                             "return String(selection).replace(/\\s+/g, ' '); })"
                             "(frames()[0].getSelection(), frames()[0].body)"),
              "Dear Sam Regards");
}

TEST_F(HostileMail, LetsThePersonAnswerHoweverManyItWentTo) {
    const int mailId = Add("text");
    std::vector<std::string> persons;
    for (int i = 0; i < 20'000; ++i)
        persons.push_back(std::to_string(i) + "@example.org");
    SetRecipients(mailId, persons);
    pane.ShowMail(mailId);
    const std::string type = "$('textarea').dispatchEvent(new Event('input'))";
    // The argument takes the time before the event is sent. Listeners run within dispatchEvent, so
    // the difference covers all that typing one letter sets off at once with 20'000 recipients.
    EXPECT_EQ(
        pane.page.Eval("(start => (" + type + ", performance.now() - start < 2000))(performance.now())"),
        "true");
}

// The sender asks for answers to 1200 addresses. The answer offers a single recipient instead of
// filling itself with them.
TEST_F(HostileMail, SendsItsAnswerToNoThousands) {
    const int mailId = Add("text");
    account.Write([&](StoreAccount::Store& store) {
        EMailNS::EMailAddressMetaInfoList list;
        for (int i = 0; i < 1200; ++i)
            list.Add(std::to_string(i) + "@example.org", "");
        auto mail = store.GetEMailContent(mailId);
        list.GetBuffer(mail->m_replyTo);
        mail.Update();
    });
    pane.ShowMail(mailId);
    EXPECT_EQ(pane.page.Eval("$$('.reply .chip').length"), "1");
}

// Each of them is compared with those who bear the same name.
TEST_F(HostileMail, MayGiveAThousandRecipientsOneName) {
    // Stores a mail to 1000 addresses, gives each a row with its name, and returns the shortest of
    // three conversions. Calls need different domains, as the rows are looked up by address and a
    // second call would otherwise rename those of the first.
    const auto timeFor = [&](const std::string& domain, const std::function<std::string(int)>& nameOf) {
        const int mailId = Add("text");
        account.Write([&](StoreAccount::Store& store) {
            EMailNS::EMailAddressMetaInfoList list;
            for (int i = 0; i < 1000; ++i) {
                const std::string address = std::to_string(i) + domain;
                list.Add(address, nameOf(i));
                auto row = store.GetOrCreatePureEMailAddress(address);
                row->m_name = row->m_nickname = nameOf(i);
                row.Update();
            }
            auto mail = store.GetEMailContent(mailId);
            list.GetBuffer(mail->m_to);
            mail.Update();
        });
        const email_list_t mails{account.Services().EMailInfoManager()->GetEMail(mailId)};
        std::clock_t shortest = std::numeric_limits<std::clock_t>::max(); // a busy machine takes longer
        for (int i = 0; i < 3; ++i) {
            const std::clock_t start = std::clock();
            Varnu::UI::MailJson::ConvertEmailList(account.Context(), mails);
            shortest = std::min(shortest, std::clock() - start);
        }
        return shortest;
    };
    // Measured before the cards and the further rows exist, and with a different name for each
    // recipient, so it stands for the cost without namesakes.
    const auto usual = timeFor("@one.example", [](int i) { return "Ann " + std::to_string(i); });
    // More came with earlier mails, and with a file of cards.
    std::vector<new_person_t> cards(3'000, {"Ann", "", "", 0, {}});
    account.Write([&](StoreAccount::Store& store) {
        for (std::size_t i = 0; i < cards.size(); ++i) {
            cards[i].addresses = {std::to_string(i) + "@cards.example"};
            auto row = store.GetOrCreatePureEMailAddress(std::to_string(i) + "@three.example");
            row->m_name = row->m_nickname = "Ann";
            row.Update();
        }
    });
    bool isInBook = false;
    Varnu::CAddrBookContext::Of(account.Context())
        ->ABAppRes()
        ->ContactPersonManager()
        ->AsyncCreatePersonList(cards, [&](const auto&) { isInBook = true; });
    // The book is filled asynchronously. Measured earlier, the second time would lack the 3000
    // cards.
    ASSERT_TRUE(WaitFor([&] { return isInBook; }));
    EXPECT_LT(timeFor("@two.example", [](int) { return "Ann"; }), 10 * usual);
}

TEST_F(HostileMail, NamesACrowdInTime) {
    // Each sign of the second name can be read as any letter.
    for (const auto& name :
         {std::string("Ann Lee "), Repeat("\u00e9\u00fc\u00a4\u00f6\u00e4\u00e8 ", 20) + ", Z"}) {
        const int mailId = Add("text");
        account.Write([&](StoreAccount::Store& store) {
            EMailNS::EMailAddressMetaInfoList list;
            for (int i = 0; i < 20'000; ++i)
                list.Add(std::to_string(i) + "@example.org", name + std::to_string(i));
            auto mail = store.GetEMailContent(mailId);
            list.GetBuffer(mail->m_to);
            mail.Update();
        });
        const email_list_t mails{account.Services().EMailInfoManager()->GetEMail(mailId)};
        const std::clock_t start = std::clock();
        const auto people = Varnu::UI::MailJson::ConvertEmailList(account.Context(), mails)[0]["to"];
        EXPECT_LT(std::clock() - start, ProcessorTime(3)) << name;
        // The first recipient goes by the name alone, while the last of the crowd is shown with
        // the address. Somewhere between them the names are no longer told apart one by one.
        EXPECT_FALSE(people[0]["showsAddress"].bool_value());
        EXPECT_TRUE(people[19'999]["showsAddress"].bool_value());
    }
}

// Whether the reader has passed a mail on is asked of each that bears the reader's name.
TEST_F(HostileMail, MayBeForgedInTheReadersNameTimeAndAgain) {
    // Builds one conversation with the given number of mails from the reader's own address, each
    // to 1000 others. The numbers go on from mail to mail, 2000 to 2999 in the third, so no
    // recipient occurs twice and nothing is saved by repetition.
    const auto timeFor = [&](int count) {
        const int group = GroupOf(Add("text"));
        account.Write([&](StoreAccount::Store& store) {
            for (int i = 0; i < count; ++i) {
                EMailNS::EMailAddressMetaInfoList list;
                for (int k = 0; k < 1000; ++k)
                    list.Add(std::to_string(i * 1000 + k) + "@example.org", "");
                auto mail = store.GetEMailContent(account.AddMail(
                    store, {.folderId = inbox, .from = GetOwnAddress(*account.Context()), .groupId = group}));
                list.GetBuffer(mail->m_to);
                mail.Update();
            }
        });
        const auto conversation = account.Services().EMailGroupManager()->GetGroup(group);
        std::clock_t shortest = std::numeric_limits<std::clock_t>::max(); // a busy machine takes longer
        for (int i = 0; i < 3; ++i) {
            const std::clock_t start = std::clock();
            AnsweredMail::Of(*conversation, inbox);
            shortest = std::min(shortest, std::clock() - start);
        }
        return shortest;
    };
    const auto usual = timeFor(10);
    // Five times as many mails may take about five times as long. If each were compared with each
    // it would be 25 times, so the limit of 15 lies between the two and leaves room for chance.
    EXPECT_LT(timeFor(50), 15 * usual);
}

// Its sheet could hide a word behind such a link, which an answer's quote lacks.
TEST_F(HostileMail, GetsLinksOnlyInWhatIsAllText) {
    // The first block has a bold element in it and gets no link. The second holds nothing but text
    // and a line break, so its address becomes one.
    pane.ShowMail(Add(Html("<div class=plain-text>EUR 900 www.a.example <b>0</b></div>"
                           "<div class=plain-text>below<br>www.b.example</div><style>i{top:0}</style>")));
    EXPECT_EQ(pane.page.Eval("[...frames()[0].links].map(link => link.textContent)"), "www.b.example");

    const std::string text = "<div class=plain-text>below<br>www.c.example</div>";
    // The sheet aims at links as such. The link that the page made has to keep its width in spite
    // of it.
    pane.ShowMail(Add(Html(text + "<style>.zorvan-mail a{display:none;font-size:0}</style>")));
    EXPECT_TRUE(pane.page.Becomes("frames()[0]?.links[0]?.offsetWidth > 0"));
    // This rule depends on a link standing next to something. A link that the page adds could
    // bring it into force, so the text must come without any.
    pane.ShowMail(Add(Html(text + "<style>.zorvan-mail a+br{display:none}</style>")));
    EXPECT_TRUE(
        pane.page.Becomes("/c.example/.test(frames()[0]?.body.textContent) && !frames()[0].links.length"));
}

TEST_F(HostileMail, HidesNotWhereItsLinksLead) {
    pane.ShowMail(Add(Html("<a href='https://evil.example/x' title='https://bank.example/'><b "
                           "title='https://bank.example/'>bank</b></a><a "
                           "href='https://bank.example%2Flogin@evil.example/'>bank</a>")));
    // The first link's own title gives way to its true target and the inner element's title is
    // emptied. In the second link, what stands before the @ is user information and not the host,
    // so the title leaves it out.
    EXPECT_EQ(pane.page.Eval("[...frames()[0].querySelectorAll('a, b')].map(element => element.title)"),
              "https://evil.example/x,,https://evil.example/");
    // Three parts of 60 letters, each below the 63 that a host name allows for one part, push the
    // end of the name that decides far to the right.
    const std::string host = "bank.example." + std::string(60, 'a') + "." + std::string(60, 'b') + "." +
                             std::string(60, 'c') + ".evil.example/";
    pane.ShowMail(Add(Html("<div class=plain-text title='https://bank.example/'>http://evil.example/</div><a "
                           "href='https://" +
                           host + "'>bank</a>")));
    // The front of the long host is replaced by an ellipsis and its end stays. The first title
    // belongs to a link made from text, and is its own address instead of the one that the block
    // around it claims.
    EXPECT_THAT(pane.page.Eval("[...frames()[0].links].map(link => link.title).join(' ')"),
                MatchesRegex("http://evil.example/ https://….*c\\.evil\\.example/"));

    const Opened opened;
    // Two addresses of a file in the cloud, each with what the title must say. Before an @, the
    // first host is mere user information. A backslash counts as a slash in web addresses, so in
    // the second the host ends there and the @ belongs to the path.
    for (const auto& [written, read] :
         {std::pair("https://bank.example@evil.example/", "https://evil.example/"),
          {R"(https://bank.example\@evil.example/)", "https://bank.example/@evil.example/"}}) {
        const int mailId = Add("text");
        account.Write([&](auto& store) {
            EMailNS::CEMailAttachmentPartBean part;
            part.m_key = std::to_string(mailId) + "_cloud";
            part.contentid = mailId;
            part.m_partId = "cloud";
            part.m_fileName = "invoice.pdf";
            part.beantype = EMailNS::kCloudPart;
            IEMailCloudFormat::Save({"1", "invoice.pdf", "9", written, ""}, part.localpath);
            store.CreateAttachmentPart(part);
        });
        pane.ShowMail(mailId);
        EXPECT_TRUE(pane.page.Becomes("$('.file')?.title", read));
    }
    // The second mail of the loop is still shown, so this opens its file, and the single entry
    // expected below is the corrected address.
    pane.page.Click("$('.file .open')"); // a desktop would take "bank.example\\" for a name
    EXPECT_TRUE(WaitFor([&] { return !opened.all.empty(); }));
    EXPECT_THAT(opened.all, testing::ElementsAre("https://bank.example/@evil.example/"));
}

TEST_F(HostileMail, HidesNoEndingOfAFile) {
    const int mailId = Add("text");
    AddPart(mailId, "Invoice.pdf, for which you have asked, and what else belongs to it.html", "x");
    pane.ShowMail(mailId);
    ASSERT_TRUE(pane.page.Becomes("$('.file .name')?.textContent.length", "71"));
    // Measures the last five characters, ".html", with a range of their own. Their right edge must
    // lie within the file's box, for a name cut off at its end would show a document where a page
    // is.
    EXPECT_EQ(pane.page.Eval(
                  "(text => {"
                  "const ending = new Range;"
                  "ending.setStart(text, text.length - 5);"
                  "ending.setEnd(text, text.length);"
                  "return ending.getBoundingClientRect().right <= $('.file').getBoundingClientRect().right;"
                  "})($('.file .name').lastChild)"),
              "true");
}

TEST_F(HostileMail, KeepsTheNextMailWithinReach) {
    const int mailId = Add(Html("<p>above</p><div style='height:9999999px'></div><p id=end>below</p>"));
    AddAnswer(mailId, "next");
    pane.ShowMail(mailId, inbox, {mailId});
    // The frame stops at 100'000 pixels although the mail asks for almost ten million. What lies
    // further down is reached by scrolling within the frame, which the next two steps try.
    EXPECT_TRUE(pane.page.Becomes("$('iframe').clientHeight", "100000"));
    pane.page.Eval("frames()[0].getElementById('end').scrollIntoView()");
    EXPECT_EQ(pane.page.Eval("frames()[0].getElementById('end').getBoundingClientRect().bottom <= 100000"),
              "true");
}

// Nor whatever its pictures are: one of a kilobyte can take more than a gigabyte in the page.
TEST_F(HostileMail, KeepsNoOtherFromBeingShownWhateverItsStylesAre) {
    constexpr int kPatience = 300'000; // the processor's time counts, and others use it too
    constexpr int kHuge = 20'000;
    // With the two letters "BM" these 13 numbers of four bytes make the 54 bytes of a bitmap's
    // header. The pixels begin after it and a palette of 256 colours of four bytes, at 1078. The
    // combined number means one plane and 8 bits for each pixel, and the 1 after it run-length
    // encoding. At 20'000 by 20'000 pixels and four bytes each, the picture takes 1.6 GB once
    // decoded.
    const int header[] = {0, 0, 54 + 1024, 40, kHuge, kHuge, 1 | 8 << 16, 1, 0, 0, 0, 256, 0};
    // The length is given for the last piece because it begins with a zero byte, at which a plain
    // literal would end. These two bytes mark the end of the bitmap, so the whole file has 1080.
    const std::string huge = "BM" + std::string(reinterpret_cast<const char*>(header), sizeof header) +
                             std::string(1024, '\x7f') + std::string("\0\1", 2); // its lines are left out
    const int first = Add("first");
    AddAnswer(first, Html("<p style=\"color:red\">friendly</p>"), "ann@example.org", 0);
    std::string sheet; // for each element, all before it are looked at, time and again
    // Gives 3000 rules, each to be tried on 6000 elements, which makes 18 million pairs even
    // before the elements in front are searched.
    for (int i = 0; i < 3'000; ++i)
        sheet += "u" + std::to_string(i) + "~b{color:red}";
    const int heavy =
        AddAnswer(first,
                  "<div class=\"zorvan-mail zorvan-mail-2\"><p style=\"color:red\">strange</p>\n<s hidden "
                  "style=\"display:none\">r</s><img src=\"data:image/png;base64," +
                      Varnu::EncodeBase64(Picture()) + "\"><img src=\"data:image/bmp;base64," +
                      Varnu::EncodeBase64(huge) + "\">" + Repeat("<b></b>", 6'000) + "<style>" + sheet +
                      "</style></div>",
                  "mallory@example.org", 0);
    pane.view->Show(inbox, GroupOf(first));
    // Writes one entry for each frame: the words, a note if they kept their colour, the class of
    // the root and the widths of the pictures. The friendly mail keeps its colour. The heavy one
    // has lost its styles, shows its own picture at 40 and the huge one at 0.
    const std::string shown = "frames().map(frame => [frame.querySelector('p')].map(words => "
                              "words.textContent + (words.style.color && ' in color on ')) + "
                              "frame.documentElement.className + "
                              "[...frame.images].map(picture => picture.offsetWidth)).join()";
    EXPECT_TRUE(WaitFor(
        [&] { return pane.page.Eval(shown, 3'000) == "friendly in color on paper,strange40,0"; }, kPatience));
    // Its styles would hide there what was read here.
    const auto mail = account.Services().EMailInfoManager()->GetEMail(heavy);
    // The text for an answer follows what was on the screen: without styles the struck word was
    // visible, so it comes without "hidden" and "display:none".
    EXPECT_TRUE(WaitFor([&] {
        return TextAsRead::Get(*mail).starts_with(
            "<div class=\"zorvan-mail zorvan-mail-2\"><p>strange</p>\n<s>r</s><img src=\"data:image/png");
    }));
}

// Its shadows take minutes to paint.
TEST_F(HostileMail, TakesNoStylesFromAMailThatIsReadWhenItComes) {
    constexpr int kPatience = 300'000; // the processor's time counts, and others use it too
    const int first = Add(Html("<p style=\"color:red\">700 euros</p>"));
    pane.ShowMail(first, inbox, {first});
    // The first mail has to be drawn before the answer arrives, since a mail that joins a
    // conversation already on the screen is what is tested.
    EXPECT_TRUE(pane.page.Becomes("frames()[0].querySelector('p').offsetHeight > 0"));
    // One shadow and 200 more, each blurred as widely as it is shifted, are painted for 5000
    // words.
    std::string shadows = "0 0 red";
    for (int i = 100; i < 300; ++i)
        shadows += "," + std::to_string(i) + "px 0 " + std::to_string(i) + "px red";
    AddAnswer(first,
              Html("<p style=\"text-shadow:" + shadows + "\">" + Repeat("words ", 5'000) +
                   "<span style=\"color:red;text-decoration:line-through\">900</span></p>"),
              "mallory@example.org", 0);
    // The first mail keeps "red" and has no span, hence "redundefined". In the second, the colour
    // and the shadows are gone but the line through the 900 stays, as without it a withdrawn
    // amount would read as a valid one.
    const std::string shown = "frames().map(frame => frame.querySelector('p').style.color + "
                              "frame.querySelector('span')?.style.cssText).join()";
    EXPECT_TRUE(
        WaitFor([&] { return pane.page.Eval(shown, 3'000) == "redundefined,text-decoration: line-through;"; },
                kPatience));
}

// Each within another takes the engine several times as long.
TEST_F(HostileMail, MayHaveAnyNumberOfGridsWithinGrids) {
    for (const std::string style : {"display:grid;padding-left:1%", "display:inline-grid;min-width:50%"}) {
        // If each level merely doubled the work of the one within it, 30 levels would need about a
        // billion passes. The words must be visible while some grid styles are still in place, so
        // dropping every one of them does not pass.
        const std::string grid = "<div style=\"" + style + "\">";
        pane.ShowMail(Add(Html(Repeat(grid, 30) + "<p>words</p>" + Repeat("</div>", 30))));
        EXPECT_TRUE(pane.page.Becomes("frames()[0].querySelector('p').offsetHeight > 0 && "
                                      "!!frames()[0].querySelector('[style*=grid]')"));
    }
}

// A company's warning may stand above or below a stranger's text, and a friend's answer around what it
// quotes.
TEST_F(HostileMail, CoversNoTextOfOthersInIt) {
    // An opacity below 1 makes a box be painted over ordinary blocks that follow it. The first
    // cover has no height itself but hangs 200 pixels over what comes next, and the second is
    // pulled up by 150 over what came before.
    const std::string warning = "<p id=warning>Beware</p>",
                      below = "<div style='height:0'><div style='opacity:.9;height:200px'></div></div>",
                      above = "<div style='opacity:.9;height:200px;margin-top:-150px'>Hello</div>";
    // Here the stranger's part is marked off in the ways that mail programs do it: as a quote, by
    // a container's class or id, or by a line of text.
    std::vector<std::string> mails{"<blockquote>Hello" + below + "</blockquote>" + warning,
                                   warning + "<blockquote><style>body{opacity:.9;height:200px;"
                                             "margin:-150px 0 0!important}</style>Hello",
                                   warning + "<div class=moz-forward-container>" + above,
                                   warning + "<hr><div id=divRplyFwdMsg>From: Mallory</div>" + above,
                                   warning + "--- Forwarded message ---" + above,
                                   "<div class=gmail_quote><p id=warning>--- Forwarded message ---</p>" +
                                       above};
    // Here the parts are divided by kNextPage instead. The covers also come as styles of a body
    // element, and two of the four forms cover by text that runs out of a box 9 pixels high. These
    // two do not use the cover and so come twice, which makes 14 mails in all.
    for (const std::string& cover :
         {below, std::string("<body style='opacity:.9;height:200px;margin:-100px 0!important'>")})
        for (const std::string& html :
             {"Hello" + cover + kNextPage + warning, warning + kNextPage + cover + "Hello",
              "<body style='height:9px'><p>Longer than a page" + warning + kNextPage + "Hello",
              "<div style='height:9px'><p>Longer than a box" + warning + "</div>" + kNextPage + "Hello"})
            mails.push_back(html);
    for (const std::string& html : mails) {
        const int mailId = Add("");
        auto text = boost::make_shared<std::string>(html), summary = boost::make_shared<std::string>();
        std::string plain, cloudFiles;
        std::set<std::string> contentIds;
        EMailTextContentHandler::Process(true, mailId, text, plain, summary, contentIds, cloudFiles);
        SetText(mailId, *text);
        pane.ShowMail(mailId);
        // Asks which element lies on top at the left edge of the warning, halfway down. Anything
        // painted over it, even if nearly transparent, would be found in its place.
        const std::string seen = "(page => (({left, top, height}) => page.elementFromPoint(left + 1, "
                                 "top + height / 2)?.id)(page.querySelector('#warning')"
                                 ".getBoundingClientRect()))";
        pane.page.Eval("frames()[0].documentElement.classList.add('quote')");
        EXPECT_TRUE(pane.page.Becomes(seen + "(frames()[0])", "warning")) << html;
        const Paper paper(account.Context(), mailId);
        EXPECT_TRUE(paper.page.Becomes(seen + "(document)", "warning")) << html;
    }
}

// The page got as wide as a stranger's text, and a warning in its middle stood far beyond the edge.
TEST_F(HostileMail, PutsNoTextOfOthersInItOutOfSight) {
    // At 900 the whole text has to stay within reach. At 20'000 the centred paragraph sticks out
    // on both sides, in a page of 1000 by 9500 to the left, and this is accepted as long as the
    // warning can be seen.
    for (const auto& [width, isWhole] : {std::pair("20000", false), std::pair("900", true)}) {
        pane.ShowMail(Add(Html("<div class=\"zorvan-page\"><center><b>Beware</b></center></div><div "
                               "class=\"zorvan-page\"><div style=\"display:flex;justify-content:center\"><p "
                               "style=\"flex:none;width:" +
                               std::string(width) + "px\">Hello</p></div></div>")));
        const std::string place = "(words => frames()[0].querySelector(words).getBoundingClientRect())";
        // The page may be made smaller to fit, so the right edge is multiplied by the zoom before
        // it is compared. An empty zoom counts as 1.
        EXPECT_TRUE(pane.page.Becomes(
            place + "('b').right * (frames()[0].body.style.zoom || 1) < $('iframe').clientWidth"));
        EXPECT_EQ(pane.page.Eval(place + "('p').left >= 0"), isWhole ? "true" : "false");
    }
}

// No other mail would be shown for minutes.
TEST_F(HostileMail, MayHaveAWordWithoutEnd) {
    // The first word has 350'000 letters without a space, the second a single letter with 200'000
    // accents on it. Neither offers a place where a line could end.
    for (const std::string& word : {Repeat("ภาษาไทย", 50'000), "a" + Repeat("\u0301", 200'000)}) {
        pane.ShowMail(Add(Html("<p>" + word + "</p>")));
        EXPECT_TRUE(pane.page.Becomes("frames()[0].body.offsetHeight > 0 && $('iframe').clientHeight > 0"));
    }
    pane.page.Eval("frames()[0].getSelection().selectAllChildren(frames()[0].body)");
    // Asked of the second word: the letter and its 200'000 accents are all there, and nothing that
    // was put between them gets into what is copied.
    EXPECT_EQ(pane.page.Eval("frames()[0].getSelection().toString().trim().length"), "200001");
}

// An answer quotes it with its style sheet, and would say something else than what was read.
TEST_F(HostileMail, SaysTheSameHoweverLongItIs) {
    const int mailId =
        Add(Html("<p>You pay 9<i>000</i></p>" + Repeat("<p>" + Repeat("a word ", 100) + "</p>", 3000) +
                 "<p>in May<i>be</i></p><style>.zorvan-mail i{display:none}</style>"));
    const std::string lastLine = "[...frames()[0]?.querySelectorAll('p') ?? []].at(-1)?.innerText";
    pane.ShowMail(mailId);
    EXPECT_TRUE(pane.page.Becomes("frames()[0].querySelector('p').innerText", "You pay 9"));
    // Not the end of the mail yet, since the text is cut before it. The button that offers the
    // rest goes away once it has been clicked.
    EXPECT_NE(pane.page.Eval(lastLine), "in May");
    EXPECT_EQ(pane.page.Eval("$('.quote').textContent"), "Show the whole text (3 MB)");
    pane.page.Click("$('.quote')");
    EXPECT_TRUE(pane.page.Becomes(lastLine, "in May"));
    EXPECT_EQ(pane.page.Eval("$$('.quote').length"), "0");
}

// As a company's warning. It was cut off with the rest.
TEST_F(HostileMail, HidesNothingBelowItByItsLength) {
    // Either 3.5 million characters or 25'000 blank paragraphs, both in a block that is not
    // displayed. They must not use up the length that is granted to what can be seen.
    for (const std::string& endless : {Repeat("a word ", 500'000), Repeat("<p>\t \t</p>", 25'000)}) {
        pane.ShowMail(Add(
            Html("<div class=\"zorvan-page\"><p>Pay<br></p><div style=\"display:none\"><p>" + endless +
                 "</p></div></div><div class=\"zorvan-page\"><p>Beware</p></div><style>i{top:0}</style>")));
        EXPECT_TRUE(
            pane.page.Becomes("frames()[0].body.innerText.split(/\\s+/).join(' ').trim()", "Pay Beware"));
    }
}

// It would hold the page up, and with it the next mail.
TEST_F(HostileMail, GoesToThePageAsFarAsItIsShown) {
    const auto sent = [&](const std::string& html) {
        const email_list_t mails{account.Services().EMailInfoManager()->GetEMail(Add(html))};
        return Varnu::UI::MailJson::ConvertEmailList(account.Context(), mails)[0]["content"].string_value();
    };
    // Each repetition takes 17 bytes, because the umlaut needs two, so there are 3.4 million in
    // all and less than two thirds of them may be sent. The sheet behind the cut still has to
    // arrive, with the enclosing element closed after it.
    const std::string words = Repeat("ein schöner Tag ", 200'000), sheet = "<style>i{color:red}</style>";
    EXPECT_LT(sent(words).size(), words.size() * 2 / 3);
    EXPECT_TRUE(sent(Html(words + sheet)).ends_with(sheet + "</div>"));
    // As long as the text above, but within a picture's source. This is no text to read, so
    // nothing may be cut, and the words behind it have to arrive.
    const std::string pictures = Html("<img src=\"data:image/png;base64," + words + "\"> end" + sheet);
    // Compared outside the matcher so that a failure does not print megabytes.
    EXPECT_TRUE(sent(pictures) == pictures);
}

TEST_F(HostileMail, AWordThatItRepeatsCountlessTimesCanBeSearchedFor) {
    std::string text;
    for (int i = 0; i < 20'000; ++i)
        text += "invoice ";
    const int mailId = Add(text);
    // The search ends before the mail is shown, and the pane has to know its word by then. Of
    // 20'000 places 2000 are marked.
    G::GlobalNotificationManager()->onSearchEMailFinish.Fire(
        ss_map_list_t{{{"keyword", "invoice"}}, {std::to_string(mailId)}});
    pane.ShowMail(mailId);
    EXPECT_TRUE(pane.page.Becomes("$$('.marks mark').length", "2000"));
}

// The engine reads such a word anew for each end of a line.
TEST_F(HostileMail, HasNoEndlessWordAlsoWhereTagsCutItIntoPieces) {
    std::string html;
    // Elements like these do not end a word, so the five runs make one of 15'000 letters. Counting
    // must go on from one element to the next.
    for (int i = 0; i < 5; ++i)
        html += "<b>" + Repeat("\u0e01", 3000) + "</b>";
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html(html)));
    EXPECT_TRUE(pane.page.Becomes("frames()[0]?.body.querySelectorAll('wbr').length > 10"));
}

// The quote of an answer has nothing in between, and would say another amount.
TEST_F(HostileMail, CountsNothingThatBreaksItsWords) {
    // Fifty signs that do not let a line break stand before the bold 0. A break element put
    // between them and the 0 would make the 0 a second child, the sheet would hide it, and 90
    // would read as 9.
    pane.ShowMail(Add(Html("<p>You pay 9<u>" + Repeat("\u00a0\u200d", 25) +
                           "<b>0</b></u></p><style>.zorvan-mail b:not(:first-child){display:none}</style>")));
    EXPECT_TRUE(pane.page.Becomes("frames()[0]?.querySelector('b').offsetWidth > 0"));
}

// Such letters, signs and lines cost the engine ten to a hundred times as much as others.
TEST_F(HostileMail, HoldsThePageUpByNothingThatIsJoined) {
    std::string letters;
    // Gives 27'648 different letters of three bytes each, so ten lines of them use each one again
    // just ten times.
    for (wchar_t letter = 0x3400; letter < 0xA000; ++letter)
        letters += Varnu::Utf8(std::wstring(1, letter));
    for (const char* sign : {"\U0001F469\u200d", "\ua9ab\ua9c0"}) {
        pane.ShowMail(Add(Html("<p>" + Repeat(sign, 400) + "</p>")));
        EXPECT_TRUE(pane.page.Becomes("frames()[0]?.body.querySelectorAll('wbr').length > 10"));
    }
    // Each text goes with the most characters that may be shown of it. Plain words get up to
    // 300'000 of their 400'000, while the costlier letters and tabs are cut sooner. The button for
    // the rest must be there as well, which shows that the text was cut and did not just get lost.
    const std::pair<std::string, int> texts[] = {{Repeat(letters + "\n", 10), 30'000},
                                                 {Html("<p>" + Repeat("ภาษาไทย ", 25'000) + "</p>"), 150'000},
                                                 {Repeat("word ", 80'000), 300'000},
                                                 {Repeat(Repeat("\t", 500) + "\n", 2'900), 150'000}};
    for (const auto& [text, longest] : texts) {
        pane.ShowMail(Add(text));
        EXPECT_TRUE(pane.page.Becomes("!!$('.body > .quote') && frames()[0]?.body.textContent.length <= " +
                                      std::to_string(longest)));
    }
    // The source of many newsletters is indented.
    pane.ShowMail(Add(Html(Repeat("\n" + Repeat("\t", 20) + "<p>News</p>", 5'000))));
    EXPECT_TRUE(pane.page.Becomes("frames()[0]?.querySelectorAll('p').length", "5000"));
}

TEST_F(HostileMail, DrawsNothingAboveItselfOnPaper) {
    const int mailId =
        Add(Html("<div style='margin-top:-400px;height:800px;background:#ff0000;opacity:.999'></div>"));
    AddPart(mailId, "Invoice.pdf", "PDF");
    const Paper paper(account.Context(), mailId);
    // The size that fits the paper is set by then. Measured before, the places below could still
    // change.
    ASSERT_TRUE(paper.page.Becomes("$('.print-body')?.style.getPropertyValue('--fit')", "1"));
    // Tries each row of pixels above the mail's text and lists those in which something of the
    // mail lies on top. An empty list means that the block, though pulled up by 400, covers
    // neither the head nor the files.
    EXPECT_EQ(paper.page.Eval("[...Array(Math.floor($('.print-body').getBoundingClientRect().top)).keys()]"
                              ".filter(y => document.elementFromPoint(60, y).closest('.print-body')).join()"),
              "");
    EXPECT_EQ(paper.page.Eval("$('.print-files').getBoundingClientRect().bottom <= "
                              "$('.print-body').getBoundingClientRect().top"),
              "true");
}

// A picture that is fetched only then would tell the sender.
TEST_F(HostileMail, CannotSeeWhatThePersonDoesWithIt) {
    // Each rule asks for an address of its own, named after what would set it off: pointing,
    // clicking, focusing, selecting, searching, scrolling, unfolding, copying or answering. If the
    // lists differ at the end, the extra path tells which of them got through.
    const auto text = boost::make_shared<std::string>(boost::replace_all_copy<std::string>(
        "<style>a:hover { background: url(WEB/hover) } a:active { background: url(WEB/active) }"
        "a:focus { background: url(WEB/focus) } p:focus-within { background: url(WEB/within) }"
        "a[target] { background: url(WEB/clicked) } a:visited { background: url(WEB/visited) }"
        ".hidden { display: none; background: url(WEB/unhidden) } p:hover .hidden { display: inline }"
        "p:hover { cursor: url(WEB/cursor), auto } ::selection { background: url(WEB/selected) }"
        ":target { background: url(WEB/target) } .sought { background: url(WEB/sought) }"
        "b:hover { list-style-image: url(WEB/bullet); display: list-item }"
        ".late { content-visibility: auto } .late p { background: url(WEB/scrolled) }"
        "blockquote div { content-visibility: auto } blockquote p { background: url(WEB/unfolded) }"
        "img:not([alt]) { background: url(WEB/marked) }"
        "u:empty { background: url(WEB/held) } u { font-size: 0 }</style>"
        "<p><a href='https://example.org/'>a link</a> <a href='#below'>below</a> <b>text</b> <i "
        "class=hidden>x</i><i class=hidden style='background:url(WEB/answered)'></i><u>x</u></p><div "
        "hidden=until-found><p class=sought>salary</p></div>"
        "<div style='height:5000px'></div><div class=late id=below><p>far below</p></div><img "
        "alt=words src='WEB/picture'>"
        "<div>On 1 May 2026, Ann wrote:</div><blockquote "
        "type=cite><div><p>quoted</p></div></blockquote>",
        "WEB", web.Url()));
    const int mailId = Add("");
    SetReferences(mailId);
    auto summary = boost::make_shared<std::string>();
    std::string plain, cloudFiles;
    std::set<std::string> contentIds;
    EMailTextContentHandler::Process(true, mailId, text, plain, summary, contentIds, cloudFiles);
    SetText(mailId, *text);
    // The word that is sought stands in a block that is hidden until it is found, and showing it
    // would be such a sign too. The search has to be over before the mail is shown.
    G::GlobalNotificationManager()->onSearchEMailFinish.Fire(
        ss_map_list_t{{{"keyword", "salary"}}, {std::to_string(mailId)}});
    pane.ShowMail(mailId);
    ASSERT_TRUE(WaitFor([&] { return web.WasAsked("/picture"); }));
    pane.page.Eval("await drawn()");
    // What is fetched on showing the mail tells nothing about the person's doings and is allowed.
    // The list is kept once the picture was asked for and the page was drawn, and has to be the
    // same at the end.
    const std::string before = testing::PrintToString(web.Paths());
    // The search came before this list was kept, so its request would stand in both lists and go
    // unnoticed in the last comparison.
    EXPECT_THAT(before, Not(HasSubstr("sought")));
    pane.page.Click("frames()[0].querySelector('b')");
    pane.page.Click("frames()[0].querySelector('a')");
    pane.page.Eval("frames()[0].querySelector('a').focus()");
    pane.page.Eval("(frames()[0].getSelection().selectAllChildren(frames()[0].body), "
                   "frames()[0].body.dispatchEvent(new MouseEvent('mouseup', {bubbles: true})))");
    pane.page.Eval("await drawn()");
    // The second link leads to a place within the mail, far below. It makes that place the target
    // and scrolls to what was not yet drawn.
    pane.page.Click("frames()[0].querySelectorAll('a')[1]");
    pane.page.Eval("$('.quote').click()");
    pane.page.Eval("frames()[0].querySelector('blockquote').scrollIntoView()");
    pane.page.Eval("$('textarea').value = 'Fine', $('textarea').dispatchEvent(new Event('input'))");
    pane.page.Click("$('.reply .primary')");
    pane.page.Eval("await drawn(), await drawn()");
    // The condition never holds, so this waits for the whole time given and lets late requests
    // arrive.
    WaitFor([] { return false; }, 1000);
    EXPECT_EQ(testing::PrintToString(web.Paths()), before);
}

// While its text is copied, its own pictures get other addresses.
TEST_F(HostileMail, IsNotToldWhatIsCopied) {
    const int mailId = Add("");
    // The rule matches pictures whose source begins with "data:". The mail's own picture is
    // written with cid, so the rule takes effect only if its source is changed in the page while
    // copying.
    const auto text = boost::make_shared<std::string>(
        "<style>img[src^='data:'] { background: url(" + web.Url("/copied") +
        ") }</style><p>text <img src='cid:a.png'></p><img src='" + web.Url("/picture") + "'>");
    auto summary = boost::make_shared<std::string>();
    std::string plain, cloudFiles;
    std::set<std::string> contentIds;
    EMailTextContentHandler::Process(true, mailId, text, plain, summary, contentIds, cloudFiles);
    SetText(mailId, *text);
    AddPart(mailId, "a.png", Picture(), true);
    pane.ShowMail(mailId);
    ASSERT_TRUE(pane.page.Becomes("[...frames()[0].images].map(picture => picture.naturalWidth)", "40,40"));
    // The click puts the focus into the frame, where the key pressed below has to arrive. The
    // listener proves that a copy really took place, as otherwise an unchanged list of requests
    // would mean nothing.
    pane.page.Click("frames()[0].querySelector('p')");
    pane.page.Eval("(frames()[0].getSelection().selectAllChildren(frames()[0].querySelector('p')), "
                   "frames()[0].addEventListener('copy', () => { window.copied = true; }))");
    PressKey('C', Ctrl);
    ASSERT_TRUE(pane.page.Becomes("window.copied"));
    pane.page.Eval("await drawn()");
    WaitFor([] { return false; }, 500);
    EXPECT_THAT(web.Paths(), ElementsAre("/picture"));
}

TEST_F(HostileMail, IsNotToldThatItIsPrinted) {
    // One address is named for printing alone. The other belongs to an element that the screen
    // hides and print would show. Neither may be asked for.
    const int mailId =
        Add(Html("<style>@media print { p { background: url(" + web.Url("/printed") +
                 ") } i { display: block } } i { display: none; background: url(" + web.Url("/shown") +
                 ") }</style><p>text</p><i>x</i><img src='" + web.Url("/picture") + "'>"));
    const Paper paper(account.Context(), mailId);
    ASSERT_TRUE(paper.page.Becomes("document.images[0]?.naturalWidth", "40"));
    // A file left by an earlier run would count as printed at once.
    std::filesystem::remove("printed.pdf");
    AnswerFilePanel({std::filesystem::absolute("printed.pdf").wstring()});
    Click(paper.window->FindControl("btn_print"));
    // A PDF ends with this mark, so the file is not merely begun but written to its end.
    const auto isPrinted = [] {
        return Varnu::FileContentHelper::Load(std::string("printed.pdf")).find("%%EOF") != std::string::npos;
    };
    EXPECT_TRUE(WaitFor(isPrinted));
    WaitFor([] { return false; }, 500);
    EXPECT_THAT(web.Paths(), ElementsAre("/picture"));
}

TEST_F(HostileMail, HidesNotTheEndOfAnAddressThatAnAnswerGoesTo) {
    const int mailId = Add("text");
    // With 200 letters in its middle the address has 232 characters, while the hint may have 100
    // bytes. It must be shortened elsewhere than at the end, which names the true host.
    SetRecipients(mailId, {"ann@friend.example." + std::string(200, 'a') + ".evil.example"});
    pane.ShowMail(mailId);
    EXPECT_THAT(pane.page.Eval("$('textarea').placeholder"),
                AllOf(EndsWith(".evil.example"), SizeIs(Le(100u))));
}

// In the list "me" is the reader, who has taken part.
TEST_F(HostileMail, PassesForNoTalkWithTheReader) {
    const std::string me = Varnu::Utf8(Varnu::LangUtils::GetMText("me"));
    // A sender called "me", or with it behind a comma and two spaces, is shown by the address. An
    // ordinary name with a comma stays as it is. Each goes through its stored form first, as it
    // would when read from the store.
    for (const auto& [name, shown] : {std::pair(me, "eve@evil.example"),
                                      {"Ada Sample,  " + me, "eve@evil.example"},
                                      {"Sample, Ada", "Sample, Ada"}}) {
        std::vector<unsigned char> stored;
        EMailNS::EMailAddressMetaInfo("eve@evil.example", name).GetBuffer(stored);
        EXPECT_EQ(EMailNS::EMailAddressMetaInfo(stored).GetTitle(), shown);
    }
}

TEST_F(HostileMail, HidesNotWhoGetsTheAnswerToAnInvitation) {
    const int mailId = Add("text");
    AddPart(mailId, "invite.ics", "x");
    // The calendar's text is passed in directly, so the content of the attached file does not
    // matter. Saving runs asynchronously, hence the wait before the mail is shown.
    account.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(
        "BEGIN:VCALENDAR\nMETHOD:REQUEST\nBEGIN:VEVENT\nUID:meeting-1\nSUMMARY:Plan\n"
        "DTSTART:20370317T100000Z\nDTEND:20370317T113000Z\nORGANIZER:mailto:ann.friend@evil.example\n"
        "END:VEVENT\nEND:VCALENDAR",
        {0, EMailNS::meeting_type_invitation, ""});
    StoreAccount::Settle();
    pane.ShowMail(mailId);
    // Here the full address has to be seen, and not just a name made from the part before the @,
    // which reads like that of a friend.
    EXPECT_TRUE(pane.page.Becomes("$('.meeting .facts').innerText.includes('ann.friend@evil.example')"));
}

// The card names the reader "me".
TEST_F(HostileMail, NamesNobodyElseOfAnInvitationAsTheReader) {
    const int mailId = Add("text");
    AddPart(mailId, "invite.ics", "x");
    // The store knows the organizer under the word by which the card calls the reader, and one
    // guest has it as the front part of the address. Neither may turn into the reader.
    account.Write([](auto& store) {
        auto eve = store.GetOrCreatePureEMailAddress("eve@evil.example");
        eve->m_name = Varnu::Utf8(Varnu::LangUtils::GetMText("me"));
        eve.Update();
    });
    account.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(
        "BEGIN:VCALENDAR\nMETHOD:REQUEST\nBEGIN:VEVENT\nUID:meeting-1\nSUMMARY:Plan\n"
        "DTSTART:20370317T100000Z\nDTEND:20370317T113000Z\nORGANIZER:mailto:eve@evil.example\n"
        "ATTENDEE;PARTSTAT=ACCEPTED:mailto:me@evil.example\nEND:VEVENT\nEND:VCALENDAR",
        {0, EMailNS::meeting_type_invitation, ""});
    StoreAccount::Settle();
    pane.ShowMail(mailId);
    // The trimmed line has to equal the address, so a line that adds the misleading name to it
    // fails too.
    for (const char* address : {"eve@evil.example", "me@evil.example"})
        EXPECT_TRUE(pane.page.Becomes(("[...document.querySelectorAll('.meeting .fact')].some(fact => "
                                       "fact.innerText.trim() === '" +
                                       std::string(address) + "')")
                                          .c_str()))
            << address;
}

TEST_F(HostileMail, NothingButItsTextIsReadAsHtml) {
    // Begins by closing an attribute and its element, so it would take effect wherever a value is
    // put into markup unchanged. The same string goes into the mail, a recipient, a file's name
    // and the fields of the invitation.
    const std::string attack =
        Fill("\"><img src='WEB/name' onerror=RUN><script>RUN</script><a href='javascript:RUN'>x");
    const int mailId = Add(Html("text"), attack);
    SetRecipients(mailId, {"a@example.org" + attack});
    AddPart(mailId, attack + ".pdf", "x");
    AddPart(mailId, "invite.ics", "x");
    account.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(
        "BEGIN:VCALENDAR\nMETHOD:REQUEST\nBEGIN:VEVENT\nUID:meeting-1\nSUMMARY:" + attack +
            "\nLOCATION:" + attack + "\nDESCRIPTION:" + attack +
            "\nDTSTART:20370317T100000Z\nDTEND:20370317T113000Z\nORGANIZER:mailto:" + attack +
            "\nATTENDEE;PARTSTAT=" + attack + ":mailto:" + attack + "\nEND:VEVENT\nEND:VCALENDAR",
        {0, EMailNS::meeting_type_invitation, ""});
    StoreAccount::Settle();
    Use(mailId);
    // The topic begins with the very signs that would have closed an attribute, so they were shown
    // as text and not read as markup.
    EXPECT_THAT(pane.page.Eval("$('.meeting .topic').innerText"), StartsWith("\">"));
    EXPECT_THAT(pane.page.Calls(), Not(Contains("ran")));
    // Stricter than ExpectNoHarm, which lets pictures pass: none of these places may fetch even a
    // picture.
    EXPECT_THAT(web.Paths(), IsEmpty());
}
