/*
 * Runs the mail client against live mail servers, mostly one shared Dovecot, and checks what the
 * reader sees, whom an answer reaches and what is left on the server. A test puts raw mails into a
 * mailbox, lets SyncedAccount fetch them, and then calls the client's functions or works a Pane by
 * clicks, keys and scripts. Since the Dovecot outlives the single test, each test there has a user
 * of its own. Mails in Sent tell whom the person has written to, and the checks of names rest on
 * them, so they are put there first and fetched with Sync("Sent"). What arrives later is awaited
 * with Becomes or WaitFor, whereas Eval looks just once.
 */
#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/model/ContactLabelManager.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/reply/ReplyUtils.h"
#include "Postwerk/email/ui/attachment/AttachmentDownloadForm.h"
#include "Postwerk/email/ui/editor/NewDrafts.h"
#include "Postwerk/email/ui/print/EMailPrintForm.h"
#include "Postwerk/email/ui/reading/EMailSourceForm.h"
#include "platform/viewkit/Exchange.h"
#include "tests/Postwerk/reading/StoredMail.h"
#include "tests/Postwerk/support/SyncedAccount.h"
#include "tests/mailwire/servers/Dovecot.h"
#include "tests/mailwire/servers/Postfix.h"
#include "tests/mailwire/servers/Provider.h"
#include "tests/mailwire/servers/PythonMail.h"
#include "tests/viewkit/Helpers.h"

#include <boost/algorithm/hex.hpp>
#include <boost/algorithm/string.hpp>

using namespace Varnu;
using testing::AllOf;
using testing::HasSubstr;

namespace {

// The server starts at the first call and not when the program does, so a run that leaves these
// tests out needs none. It then serves until the program ends.
const Dovecot& Server() {
    static const Dovecot server;
    return server;
}

// Builds one section of a multipart body. Because every byte is encoded, even a hyphen, no content
// can be mistaken for the boundary "--part", and bytes of any value survive.
std::string Part(const std::string& headers, const std::string& bytes) {
    std::string encoded;
    // Each byte becomes three characters, "a\n" for instance =61=0A. After 24 bytes a soft line
    // break follows, which makes lines of 73 characters; quoted-printable allows 76.
    for (std::size_t i = 0; i < bytes.size(); ++i)
        encoded += '=' + boost::algorithm::hex(bytes.substr(i, 1)) + (i % 24 == 23 ? "=\r\n" : "");
    // The delimiter stands in front of the part, so parts can be strung together in any number.
    // The closing "--part--" is left to whoever assembles the mail.
    return "--part\r\n" + headers + "\r\nContent-Transfer-Encoding: quoted-printable\r\n\r\n" + encoded +
           "\r\n";
}

// The name goes between quotation marks as it is, so it must not contain one itself. Paths and
// angle brackets are fine, and some tests use them.
std::string File(const std::string& name, const std::string& bytes) {
    return Part("Content-Type: application/octet-stream\r\nContent-Disposition: attachment; filename=\"" +
                    name + '"',
                bytes);
}

const std::string kLogo = Part("Content-Type: image/png; name=logo.png\r\nContent-Disposition: inline\r\n"
                               "Content-ID: <logo@example.org>",
                               Picture());

// The Message-ID is derived from the subject, so two mails for one mailbox need different
// subjects. Whatever is passed as moreHeaders must end with a line break, or it would run into
// MIME-Version.
std::string MailOfParts(const std::string& subject, const std::string& html, const std::string& parts,
                        const std::string& moreHeaders = {}) {
    // The sender's name contains markup characters on purpose: a page that inserted it unescaped
    // would lose them, and the printing test looks for them.
    return "From: \"Ann <b>&\" <ann@example.org>\r\nTo: Bob <bob@example.org>\r\nCc: Cleo "
           "<cleo@example.org>\r\nSubject: " +
           subject + "\r\nMessage-ID: <" + std::to_string(std::hash<std::string>()(subject)) +
           "@example.org>\r\n" + moreHeaders +
           "MIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary=part\r\n\r\n" +
           Part("Content-Type: text/html; charset=utf-8", html) + parts + "--part--\r\n";
}

// Makes test data in which every byte value occurs equally often, zero and line breaks included,
// so that any conversion on the way to a file would show.
std::string EveryByte(int times) {
    std::string bytes;
    // The factor 7 shares no divisor with 256, so each run of 256 steps meets every value once, in
    // the order 0, 7, 14 and so on. With times = 300 that gives 76,800 bytes.
    for (int i = 0; i < 256 * times; ++i)
        bytes += char(i * 7);
    return bytes;
}

// Processor time and not time on the clock: waiting for the server or for other programs does not
// count towards the limits below.
double SecondsSpent() { // by this thread, which draws
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + 1e-9 * double(time.tv_nsec);
}

} // namespace

// Covers the life of one long conversation in a single pane: opening it, fetching earlier mails,
// and the arrival of a new mail while the reader is in the middle of selecting and typing.
TEST(ServerMail, ALongConversationComesInPagesAndANewMailDisturbsNothing) {
    const std::string user = "long@example.org", references = "References: <first@example.org>\r\n";
    Server().Put(user, "INBOX", SimpleMail("first", "mail 1"), "S", 1'700'000'000);
    // All of these refer to the first mail, which ties them into one conversation. Their times lie
    // a minute apart, so their order is certain.
    for (int i = 2; i <= 45; ++i)
        Server().Put(user, "INBOX",
                     SimpleMail("mail" + std::to_string(i), "mail " + std::to_string(i), references), "S",
                     1'700'000'000 + 60 * i);
    const SyncedAccount me(Server(), user);
    const Pane pane(me.Context());
    pane.ShowMail(me.MailId("first"), me.FolderId());
    // Only the newest 20 of the 45 are there at first, and the last one stands open.
    EXPECT_EQ(pane.page.Eval("$$('.mail').length"), "20");
    EXPECT_TRUE(pane.page.Becomes("frames()[0]?.body.innerText.trim()", "mail 45"));
    // Each click fetches up to 20 more: 20 become 40, and then the remaining 5 make 45.
    for (const char* count : {"40", "45"}) {
        pane.page.Eval("$('.earlier').click()");
        EXPECT_TRUE(pane.page.Becomes("$$('.mail').length", count));
    }
    // With all 45 present, oldest first, index 20 is mail 21. Its frame comes before that of mail
    // 45 in the page and is therefore frames()[0] from here on.
    pane.page.Click("$$('.mail .summary')[20]");
    EXPECT_TRUE(pane.page.Becomes("frames()[0].body.innerText.trim()", "mail 21"));
    pane.page.Click("$('textarea')");
    Type(L"half a");
    // What a new mail must not disturb: where the open mail stands on the screen, the half-written
    // answer, and the selection inside the mail.
    const std::string state =
        "[$('.open').getBoundingClientRect().top, $('textarea').value, frames()[0].getSelection()]";
    pane.page.Eval("$('.open').scrollIntoView({block: 'center'}), "
                   "frames()[0].getSelection().selectAllChildren(frames()[0].body)");
    // Selecting in the frame came first, so the focus is put back where the typing goes on after
    // the new mail has arrived.
    pane.page.Eval("$('textarea').focus()");
    ASSERT_TRUE(pane.page.Becomes("$('textarea').value", "half a"));
    const std::string before = pane.page.Eval(state);

    // It belongs to the same conversation, through the references, and brings an inline picture,
    // which could shift the page when it loads.
    Server().Save(user, "INBOX",
                  MailOfParts("late", "<p>late text</p><img src='cid:logo@example.org'>", kLogo, references));
    me.Sync();
    EXPECT_TRUE(pane.page.Becomes("$$('.mail').length + ' ' + $('.count').innerText", "46 46 mails"));
    EXPECT_TRUE(pane.page.Becomes("!$$('.summary').some(summary => !summary.innerText)"));
    EXPECT_EQ(pane.page.Eval(state), before);
    // The last entry of OnServer is the mail that came last. Its value stays 0 until the reader
    // has had it before his eyes, and turns to 1 at the end of this test.
    EXPECT_EQ(me.OnServer().rbegin()->second, 0) << "read before it was in sight";

    // Far beyond the end of the page, so that the browser stops at the bottom, where the late mail
    // is. The 40 behind its text is the width of its picture.
    pane.page.Eval("scrollTo(0, 1e6)");
    EXPECT_TRUE(pane.page.Becomes(
        "frames().at(-1).body.innerText.trim() + frames().at(-1).images[0]?.naturalWidth", "late text40"));
    // No click comes before this: the text arrives only if the focus has stayed in the field all
    // along.
    Type(L" reply");
    EXPECT_TRUE(pane.page.Becomes("$('textarea').value", "half a reply"));
    EXPECT_TRUE(WaitFor([&] { return me.OnServer().rbegin()->second == 1; }));
}

// By its window and by the field below the mail alike.
TEST(ServerMail, AnAnswerGoesToWhomItsHeadersName) {
    const std::tuple<std::string, std::string, std::string> cases[] = {
        {"From: Ben <ben@x.test>\r\nTo: whom@x.test, Cleo <cleo@x.test>\r\nCc: dan@x.test\r\n", "ben@x.test",
         "ben@x.test cleo@x.test dan@x.test"},
        {"From: ben@x.test\r\nReply-To: Ben <ben@home.test>, pa@x.test\r\nTo: whom@x.test\r\n",
         "ben@home.test pa@x.test", "ben@home.test pa@x.test"},
        {"From: ben@x.test\r\nReply-To: whom@x.test\r\nCc: dan@x.test\r\n", "ben@x.test",
         "ben@x.test dan@x.test"},
        {"From: ben@x.test\r\nTo: list@x.test\r\nList-Post: <mailto:list@x.test>\r\n", "ben@x.test",
         "ben@x.test list@x.test"},
        {"From: ben@x.test\r\nReply-To: list@x.test\r\nCc: WHOM@x.test\r\n", "list@x.test", "list@x.test"},
        {"From: ben@x.test\r\nTo: Team: cleo@x.test, \"Rey, Dan\" <dan@x.test>;, whom@x.test\r\n",
         "ben@x.test", "ben@x.test cleo@x.test dan@x.test"},
        {"From: ben@x.test\r\nTo: undisclosed-recipients:;\r\n", "ben@x.test", "ben@x.test"},
        {"Resent-From: cleo@x.test\r\nResent-To: whom@x.test\r\nFrom: ben@x.test\r\nTo: dan@x.test\r\n",
         "ben@x.test", "ben@x.test dan@x.test"},
        {"From: Ben <\"\">\r\nTo: whom@x.test\r\n", "", ""},
        {"From: Ben:;\r\nTo: whom@x.test, dan@x.test\r\n", "", "dan@x.test"},
        {"From: Whom@x.test\r\nTo: ben@x.test\r\nCc: cleo@x.test\r\nBcc: boss@x.test\r\n", "",
         "ben@x.test cleo@x.test"},
    };
    std::vector<std::string> mails;
    // The subject carries the row's index, mail0 for the first, and the second loop finds the mail
    // by it.
    for (const auto& [headers, reply, toAll] : cases)
        mails.push_back(headers + "Subject: mail" + std::to_string(mails.size()) + "\r\n\r\ntext");
    const SyncedAccount me(Server(), "whom@x.test", mails);
    const Pane pane(me.Context());
    for (std::size_t i = 0; const auto& [headers, reply, toAll] : cases) {
        SCOPED_TRACE(headers);
        const int id = me.MailId("mail" + std::to_string(i++));
        const auto mail = me.Services().EMailInfoManager()->GetEMail(id);
        // Asks the drafts directly, without a window, and joins the recipients so that their order
        // is compared, too.
        const auto answer = [&](PluginNS::draftAction_t action) {
            const auto draft = PluginNS::NewDrafts::Answer(me.Context(), mail, action, {});
            std::vector<std::string> addresses;
            for (const auto& list : {draft->GetTo(), draft->GetCc()})
                for (const auto& recipient : list->GetList())
                    addresses.push_back(recipient->GetEMail());
            return boost::join(addresses, " ");
        };
        EXPECT_EQ(answer(PluginNS::draft_action_reply), reply);
        EXPECT_EQ(answer(PluginNS::draft_action_reply_all), toAll);
        pane.ShowMail(id, me.FolderId());
        // The field below the mail always answers all, so its chips must agree with the third
        // column, not the second.
        EXPECT_TRUE(pane.page.Becomes("$$('.reply .chip').map(chip => chip.title).join(' ')", toAll));
    }
}

// As some forms on websites write it. In the mail's head it stays as it is.
TEST(ServerMail, AnAnswerGoesToAnAddressInQuotationMarks) {
    const SyncedAccount me(Server(), "form@example.org",
                           {"From: Ben <'ben@x.test'>\r\nSubject: order\r\n\r\ntext"});
    const auto mail = me.Services().EMailInfoManager()->GetEMail(me.MailId("order"));
    const auto draft = PluginNS::NewDrafts::Answer(me.Context(), mail, PluginNS::draft_action_reply, {});
    // The marks are written inside the angle brackets and would else become part of the address to
    // which the answer is sent.
    EXPECT_EQ(draft->GetTo()->GetList().at(0)->GetEMail(), "ben@x.test");
}

// A sender writes the names of all who get the mail.
TEST(ServerMail, AnAnswerShowsTheAddressOfWhomAnotherBearsTheNameOf) {
    // Ann is known from the first mail with another address than in the trap, and Garden Team will
    // be the name of the reader's own group. Eve is the name of nobody else.
    const SyncedAccount me(Server(), "names@example.org",
                           {SimpleMail("friend"),
                            "From: Eve <eve@evil.example>\r\nTo: names@example.org, Ann <ann@evil.example>, "
                            "Garden Team <team@evil.example>"
                            "\r\nSubject: trap\r\nMessage-ID: <trap@evil.example>\r\n\r\ntext"});
    const auto groups = CAddrBookContext::Of(me.Context())->ABAppRes()->ContactLabelManager();
    groups->AsyncCreateContactLabel("Garden Team", {"ann@example.org"}, [](int) {});
    // The group is created in the background. If the pane were opened sooner, the name might not
    // yet be taken and would be shown as harmless.
    ASSERT_TRUE(WaitFor([&] { return groups->IsTitle("Garden Team"); }));
    const Pane pane(me.Context());
    pane.ShowMail(me.MailId("trap"), me.FolderId());
    // Eve keeps her name, while the two whose names belong to somebody else appear by address, so
    // that the reader sees where the answer goes.
    EXPECT_TRUE(pane.page.Becomes("$('textarea').placeholder",
                                  "Reply to Eve, ann@evil.example and team@evil.example"));
}

// The conversation of the friend's mail would get the answer.
TEST(ServerMail, AnAnswerNamesNoFriendsMailThatStandsInAStrangersId) {
    const std::string user = "odd@example.org";
    // The semicolon separates ids in the list of references. Left as it is, this id would be read
    // as two, and the first, plan@x, could be that of a friend's mail.
    const SyncedAccount me(Server(), user,
                           {"From: x@evil.example\r\nSubject: odd\r\nMessage-ID: <plan@x;odd>\r\n\r\ntext"});
    const auto mail = me.Services().EMailInfoManager()->GetEMail(me.MailId("odd"));
    // With a comma in place of the semicolon the whole remains one id.
    EXPECT_EQ(PluginNS::ReplyUtils::ListReferences(*mail), "plan@x,odd");
}

// Who was in Cc of that one, or reads the same list, knows its id.
TEST(ServerMail, AnAnswerNamesNoFriendsMailThatAStrangersNames) {
    const std::string from = "From: x@evil.example\r\n", party = SimpleMail("party");
    const SyncedAccount me(Server(), "named@example.org",
                           {party, from + "Subject: offer\r\nMessage-ID: <~1@x>\r\n\r\ntext"});
    // The trap has to quote this id, so it can only be saved after the first mails have been
    // fetched.
    const std::string partyId =
        me.Services().EMailInfoManager()->GetEMail(me.MailId("party"))->GetHeader()->GetMessageId();
    Server().Save("named@example.org", "INBOX",
                  from + "Subject: trap\r\nMessage-ID: <!2@x>\r\nReferences: <~1@x> <0@unknown> <" + partyId +
                      ">\r\n\r\ntext");
    me.Sync();
    const auto mail = me.Services().EMailInfoManager()->GetEMail(me.MailId("trap"));
    // The stranger's own offer may be named, and so may an id that no stored mail has. The party's
    // id is left out, because that mail is here and comes from somebody else. The id of the
    // answered mail itself stands last.
    EXPECT_EQ(PluginNS::ReplyUtils::ListReferences(*mail), "~1@x;0@unknown;!2@x");
}

// An earlier mail of a stranger may have put any words in the place of their names.
TEST(ServerMail, AnInvitationsGuestsGoByTheNamesThatItGivesThem) {
    const std::string user = "invited@example.org", words = "\"Entry 50 euros, pay to Mallory\" <";
    // This mail gives Zoe and Yvonne a sentence as their name. It has to be fetched before the
    // invitation, so that the client already knows those names when it draws the guests.
    const SyncedAccount me(
        Server(), user,
        {"From: x@evil.example\r\nTo: " + words + "zoe@example.org>, " + words +
         "yvonne@example.org>\r\nSubject: offer\r\nMessage-ID: <offer@evil.example>\r\n\r\n"
         "text"});
    // The invitation itself names Zoe Miller in To, but gives Yvonne only as an address in the
    // calendar part.
    Server().Save(
        user, "INBOX",
        "From: Dan <dan@example.org>\r\nTo: " + user +
            ", Zoe Miller <zoe@example.org>\r\nSubject: cards\r\nMessage-ID: <cards@example.org>\r\n"
            "MIME-Version: 1.0\r\nContent-Type: text/calendar; method=REQUEST\r\n\r\n"
            "BEGIN:VCALENDAR\r\nMETHOD:REQUEST\r\nBEGIN:VEVENT\r\nUID:cards\r\n"
            "DTSTART:20370317T100000Z\r\nORGANIZER:mailto:yvonne@example.org\r\n"
            "ATTENDEE:mailto:zoe@example.org\r\nATTENDEE:mailto:yvonne@example.org\r\n"
            "END:VEVENT\r\nEND:VCALENDAR\r\n");
    me.Sync();
    const Pane pane(me.Context());
    pane.ShowMail(me.MailId("cards"), me.FolderId());
    // Zoe goes by the name in this mail. For Yvonne it has none, so the part before the @ is used
    // rather than the sentence from the earlier mail.
    EXPECT_TRUE(pane.page.Becomes("$('.attendees')?.innerText.replace(/\\s+/g, ' ')", "Zoe Miller yvonne"));
    EXPECT_THAT(pane.page.Eval("$('.meeting').innerText"), testing::Not(HasSubstr("euros")));
}

// Where no address stands beside it, the name is all that tells who has written.
TEST(ServerMail, AStrangersNameThatReadsLikeThoseOfFriendsIsToldFromThem) {
    const std::string user = "friendly@example.org", evil = "x@evil.example";
    // Everyone in this To counts as somebody to whom the person has written. Some stand there with
    // a name, some with only an address, and a few names occur at two addresses or contain one
    // another, such as Mum and Mum and Baby. The rows below depend on these details, so a change
    // here can turn several of them.
    Server().Put(
        user, "Sent",
        "From: friendly@example.org\r\nTo: Cleo Demo <cleo@example.org>, Ben Sample "
        "<ben@example.org>, Marc Lee <marc@example.org>, order@shop.example, cleo@home.example, "
        "cdemo@work.example, Nora Lindt <nora@example.org>, benefits@shop.example, "
        "joerg.m.lee70@work.example, J\xC3\xB6rg Lee <joerg@example.org>, "
        "Tom Ott <tom@example.org>, Tim Burns <tim@example.org>, \u05d3\u05e0\u05d4 \u05db\u05d4\u05df "
        "<dana@example.org>, Mum <mum@example.org>, Mum and Baby <info@baby.example>, "
        "Cleo <cleo@flats.example>, Marc Lee <marc.lee@work.example>, Ann <ann@example.org>, "
        "Ana da Silva <ana@firm.example>\r\n"
        "Subject: Hello\r\nMessage-ID: "
        "<hello@example.org>\r\n\r\ntext",
        "S", 1'700'000'000);
    // A stranger calls Nora's address Garden Office here. That must not displace the name Nora
    // Lindt, by which the person wrote to her, and the first two rows try it.
    const SyncedAccount me(Server(), user,
                           {"From: Roses <x@garden.example>\r\nCc: Garden Office <nora@example.org>\r\n"
                            "Subject: x\r\nMessage-ID: <x@garden.example>\r\n\r\ntext"});
    me.Sync("Sent");
    const std::tuple<std::string, std::string, bool> cases[] = {
        // As somebody whom another stranger has called otherwise.
        {"Nora Lindt", evil, true},
        {"Nora", evil, true},
        // As a conversation with several of them is called.
        {"Ben, Cleo", evil, true},
        {"Ben & Cleo", evil, true},
        {"Cleo; Ben", evil, true},
        {"Ben+Cleo", evil, true},
        {"Cleo and Ben", evil, true},
        {"Cleo, Ben and 2 others", evil, true},
        {"Ben\u3001Cleo", evil, true},
        {"Sample, Cleo", evil, false},
        {"Ben & Jerry's", evil, false},
        {"Demo & Sons", evil, false},
        // With specks, and without blanks.
        {"Cleo Demo\u02d1", evil, true},
        {"Cleo Demo\u0674", evil, true},
        {"\u2e2fCleo", evil, true},
        {"Cleo\u00b2 Demo", evil, true},
        {"Cleo Demo\u4e36", evil, true},
        {"CleoDemo", evil, true},
        {"democleo", evil, true},
        {"MarcLee", evil, true},
        {"Cle o Demo", evil, true},
        // With what can be read as any letter.
        {"\u1455leo Demo", evil, true},
        {"Cleo Dem\u25cb", evil, true},
        {"Cle\u3147 Dem\u3147", evil, true},
        {"Cleo Demo1", evil, true},
        {"cleo.demo1", evil, true},
        {"CleoDem\u25cb", evil, true},
        {"\u5927\u6d77AB.com", evil, false},
        {"Cleo from Web24", evil, false},
        {"24h Service4you", evil, false},
        // In Hebrew and Arabic, some of whose letters look like Latin ones.
        {"\u05d3\u05e0\u05d4 \u05db\u05d4\u05df", evil, true},
        {"\u05e8\u05d7\u05dc \u05dc\u05d5\u05d9", evil, false},
        {"\u0623\u062d\u0645\u062f \u062d\u0633\u0646", evil, false},
        // With more around them.
        {"[Cleo]", evil, true},
        {"Dr. Cleo D.", evil, true},
        {"C. Demo", evil, true},
        {"Demo, Cleo", evil, true},
        {"Cleo \u2014 Paper Ltd", evil, true},
        {"Paper Ltd (Cleo Demo)", evil, true},
        {"Cleo Berg", evil, false},
        {"Cleo from the office", evil, false},
        {"Rui da Silva", "rui@firm.example", false},
        {"Ana Silva", evil, true},
        {"Ana da Silva priv", evil, true},
        {"Ana Silva Mobil", evil, true},
        {"Mum new phone", evil, true},
        {"Mum (Mobile)", evil, true},
        {"Mobile Phone", evil, false},
        {"A. da Silva", evil, true},
        // As if the list had cut it off.
        {"Cleo Dem\u2026", evil, true},
        {"Cleo De...", evil, true},
        {"Marc Le..", evil, true},
        {"Sam\u2026", evil, true},
        {"Tim Bur\u2026", evil, true}, // "rn" looks like "m"
        {"Demo, Cle\u2026", evil, true},
        {"Ben, Cle\u2026", evil, true},
        {"Cleo Berg\u2026", evil, false},
        {"Ben & Jerry\u2026", evil, false},
        {"Cleo Dem", evil, false},
        // As the reader.
        {"me.", evil, true},
        {"me -", evil, true},
        {"me\u02d1", evil, true},
        {"\u043c\u0435", evil, true},
        {"Ann; me", evil, true},
        {"Remember me", evil, false},
        // To whom the person has written, by another name.
        {"Cleo Demo", "order@shop.example", true},
        {"Cleo Demo", "tom@example.org", true},
        {"Ben Sample", "benefits@shop.example", true},
        {"Order Desk", "order@shop.example", false},
        {"J\u00f6rg Lee", "joerg.m.lee70@work.example", false},
        {"Cleo Demo", "cleo@home.example", true}, // also a shop has its Cleo
        {"Cleo", "cleo@home.example", false},
        {"Cleo Demo", "cdemo@work.example", false},
        {"Cleo Demo", "cleo@example.org", false},
        {"Cleo", "cleo@flats.example", false},
        {"Cleo Berg", "cleo@flats.example", false},
        {"Cleo Demo", "cleo@flats.example", true},
        {"Cleo M. Demo", "cleo@flats.example", true},
        {"Cleo Demo (work)", "cleo@flats.example", true},
        {"Cleo - Demo", "cleo@flats.example", true},
        {"Cleo (Demo)", "cleo@home.example", true}, // who was written to without a name
        {"Marc Lee (work)", "marc.lee@work.example", false},
        {"Ann Lee", "ann@example.org", false},
        {"Mum", "mum@example.org", false},
        {"Mum", "info@baby.example", true},
        {"Mum and Baby", "info@baby.example", false},
    };
    // The rows are independent of each other, so one that fails is reported with its name and
    // address and the others are still checked.
    for (const auto& [name, address, isTold] : cases)
        EXPECT_EQ(PluginNS::WhoIsCalled(me.Context(), name, address) == PluginNS::bearer_t::Another, isTold)
            << name << " " << address;
}

// The book takes whoever got an answer when it looks for people in the mail, and all cards of a file.
TEST(ServerMail, AContactWhomThePersonOnlyAnsweredIsToldFromAFriendOfThatName) {
    const std::string user = "trusting@example.org", from = "From: trusting@example.org\r\nTo: ";
    // A mail that the person started himself, which is what makes its recipients friends.
    Server().Put(user, "Sent",
                 from +
                     "Cleo Demo <cleo@example.org>, Ben Example <ben@example.org>, Mum <mum@home.example>, "
                     "Ivy Roy <ivy@home.example>, Ivy Roy <ivy@work.example>\r\nSubject: Hello\r\n"
                     "Message-ID: <hello@example.org>\r\n\r\ntext",
                 "S", 1'700'000'000);
    // In-Reply-To marks this one as an answer. The addresses in it wrote first, so having been
    // sent a mail does not make them friends.
    Server().Put(user, "Sent",
                 from + "Ben Example <ben@thief.example>, Cleo Demo <cleo@thief.example>, Mum "
                        "<mum@work.example>, \"Ben Example (privat)\" <ben2@thief.example>\r\n"
                        "In-Reply-To: <x@thief.example>\r\nSubject: Re: x\r\nMessage-ID: <re@example.org>"
                        "\r\n\r\ntext",
                 "S", 1'700'000'001);
    // Robert has only written to the reader, and nobody else has his name. He shows that a contact
    // is not told from others without a namesake.
    const SyncedAccount me(Server(), user,
                           {"From: Robert Lind <robert@office.example>\r\nSubject: x\r\n"
                            "Message-ID: <x@office.example>\r\n\r\ntext"});
    me.Sync("Sent");
    bool isInBook = false;
    const auto add = [](const std::string& name, const std::set<std::string>& addresses) {
        return PluginNS::new_person_t{name, "", "", 0, addresses};
    };
    // The book now holds friends and mere correspondents side by side, as after an import. Being
    // in it must therefore not count as proof. Both addresses of Mum are on one card, whereas Ivy
    // Roy has two cards.
    CAddrBookContext::Of(me.Context())
        ->ABAppRes()
        ->ContactPersonManager()
        ->AsyncCreatePersonList(
            {add("Ben Example", {"ben@example.org"}), add("Ben Example", {"ben@thief.example"}),
             add("Ben Example (privat)", {"ben2@thief.example"}), add("Cleo Demo", {"cleo@thief.example"}),
             add("Mum", {"mum@home.example", "mum@work.example"}), add("Ivy Roy", {"ivy@home.example"}),
             add("Ivy Roy", {"ivy@work.example"}), add("Robert Lind", {"robert@office.example"})},
            [&](const auto&) { isInBook = true; });
    ASSERT_TRUE(WaitFor([&] { return isInBook; }));
    // Cleo at thief.example is told although the friend Cleo has no card, for the mail to her is
    // enough. Mum's work address was only answered, but shares a card with the friend's and so
    // passes. Both Ivys pass, as the person wrote to each of them first.
    const std::tuple<std::string, std::string, bool> cases[] = {
        {"Ben Example", "ben@example.org", false},
        {"Ben Example", "ben@thief.example", true},
        {"Ben Example (privat)", "ben2@thief.example", true},
        {"Cleo Demo", "cleo@example.org", false},
        {"Cleo Demo", "cleo@thief.example", true},
        {"Mum", "mum@home.example", false},
        {"Mum", "mum@work.example", false},
        {"Ivy Roy", "ivy@home.example", false},
        {"Ivy Roy", "ivy@work.example", false},
        {"Robert Lind", "robert@office.example", false},
    };
    for (const auto& [name, address, isTold] : cases)
        EXPECT_EQ(PluginNS::MayBeAnother(me.Context(), name, address), isTold) << name << " " << address;
}

// It puts its own address beside the name of whoever writes there.
// Or he would pass for her in every row from then on.
TEST(ServerMail, ContactsThatAreTakenFromTheMailCallAFriendsNamesakeByHisAddress) {
    const std::string user = "collecting@example.org", from = "From: collecting@example.org\r\nTo: ";
    // Ann Lee is the friend: the person wrote to her without being asked.
    Server().Put(user, "Sent",
                 from + "Ann Lee <ann@example.org>\r\nSubject: Hello\r\nMessage-ID: <hello@x>\r\n\r\ntext",
                 "S", 1'700'000'000);
    // The other Ann merely got an answer to his mail about the flat, whose id stands in
    // In-Reply-To.
    Server().Put(user, "Sent",
                 from + "Ann <a55@evil.example>\r\nIn-Reply-To: <flat@x>\r\nSubject: Re: Flat\r\n"
                        "Message-ID: <re@x>\r\n\r\ntext",
                 "S", 1'700'000'001);
    const SyncedAccount me(
        Server(), user,
        {"From: Ann Lee <ann@example.org>\r\nSubject: Hi\r\nMessage-ID: <hi@x>\r\n\r\ntext",
         "From: Ann <a55@evil.example>\r\nSubject: Flat\r\nMessage-ID: <flat@x>\r\n\r\n"
         "text"});
    me.Sync("Sent");
    const auto persons = CAddrBookContext::Of(me.Context())->ABAppRes()->ContactPersonManager();
    std::optional<int> result;
    persons->AsyncMigrateContacts([&](int done) { result = done; }, {}, false);
    // Both conditions are needed: the callback tells that the run has ended, and the next lines
    // use the contact without checking whether it exists.
    ASSERT_TRUE(WaitFor([&] { return result && persons->GetContactPersonByAddr("a55@evil.example"); }));
    EXPECT_EQ(persons->GetContactPersonByAddr("ann@example.org")->GetName(), "Ann Lee");
    // He enters the book under his address, because Ann is close enough to the friend Ann Lee to
    // be confused with her.
    EXPECT_EQ(persons->GetContactPersonByAddr("a55@evil.example")->GetName(), "a55@evil.example");
    // Having a contact of his own does not give him the name: called Ann, he is still told from
    // the friend.
    EXPECT_EQ(PluginNS::WhoIsCalled(me.Context(), "Ann", "a55@evil.example"), PluginNS::bearer_t::Another);
}

// A mailing list passes on what its members write, under its own address and with names like 'Dan
// Roy' via Horses. If these counted as names of the list, each member writing from his own address
// would look like a namesake. Only Horses, the name by which the person wrote to the list, is its
// own.
TEST(ServerMail, AListIsNoNamesakeOfItsMembers) {
    const std::string user = "walker@example.org";
    Server().Put(user, "Sent",
                 "From: walker@example.org\r\nTo: pets@lists.example, \"'Ben Sample' via Zoo\" "
                 "<zoo@lists.example>, Horses <horses@lists.example>\r\nSubject: Hello\r\nMessage-ID: "
                 "<hello@example.org>\r\n\r\ntext",
                 "S", 1'700'000'000);
    const SyncedAccount me(Server(), user,
                           {"From: 'Cleo Demo' via Pets <pets@lists.example>\r\nSubject: x\r\nMessage-ID: "
                            "<x@lists.example>\r\n\r\ntext",
                            "From: 'Dan Roy' via Horses <horses@lists.example>\r\nSubject: y\r\nMessage-ID: "
                            "<y@lists.example>\r\n\r\ntext"});
    me.Sync("Sent");
    // The first entry spells out the type of the pair, from which the list's type is deduced; the
    // others follow in plain braces.
    for (const auto& [name, isTold] :
         {std::pair("Cleo Demo", false), {"Ben Sample", false}, {"Dan Roy", false}, {"Horses", true}})
        EXPECT_EQ(PluginNS::MayBeAnother(me.Context(), name, "x@example.org"), isTold) << name;
}

// Among several, people go by their first names.
TEST(ServerMail, AStrangerIsNotCutToTheNameOfAFriend) {
    const std::string user = "several@example.org";
    // Cleo and Ben become friends by this mail, each with a surname that a list of several people
    // leaves out.
    Server().Put(user, "Sent",
                 "From: several@example.org\r\nTo: Cleo Demo <cleo@example.org>, Ben Sample "
                 "<ben@example.org>\r\nSubject: Hello\r\nMessage-ID: <hello@example.org>\r\n\r\ntext",
                 "S", 1'700'000'000);
    const SyncedAccount me(Server(), user,
                           {"From: Cleo privat <x@evil.example>\r\nTo: several@example.org, Ben Sample "
                            "<ben@example.org>, Zed Roy <zed@example.org>\r\nSubject: rent\r\n"
                            "Message-ID: <rent@evil.example>\r\n\r\ntext"});
    me.Sync("Sent");
    const Pane pane(me.Context());
    pane.ShowMail(me.MailId("rent"), me.FolderId());
    // Ben is the friend at his known address and Zed resembles nobody, so both are cut to the
    // first name. Cleo privat, cut the same way, would read like the friend Cleo Demo and stays
    // whole.
    EXPECT_TRUE(pane.page.Becomes("$('textarea').placeholder", "Reply to Cleo privat, Ben and Zed"));
}

// Its first words stand in the line of a folded mail, too.
TEST(ServerMail, AFoldedMailShowsTheAddressOfAFriendsNamesake) {
    // The mails differ only in address and id. Name, subject and text are equal and the references
    // join them, so nothing but the address can tell the two Anns apart.
    const auto ann = [](const std::string& address, const std::string& id) {
        return "From: Ann <" + address + ">\r\nSubject: rent\r\nMessage-ID: <" + id +
               "@example.org>\r\nReferences: <rent@example.org>\r\n\r\nMy new account";
    };
    // Two addresses of an Ann are known, and neither may be held against the other. The one at
    // pay-example.org is not among them.
    Server().Put("rent@example.org", "Sent",
                 "From: rent@example.org\r\nTo: Ann <ann@example.org>, Ann <ann@home.example>\r\n"
                 "Subject: Hello\r\nMessage-ID: <hello@example.org>\r\n\r\ntext",
                 "S", 1'700'000'000);
    const SyncedAccount me(Server(), "rent@example.org",
                           {ann("ann@example.org", "a"), ann("ann@pay-example.org", "b"), SimpleMail("x")});
    me.Sync("Sent");
    const Pane pane(me.Context());
    pane.ShowMail(me.MailId("rent"), me.FolderId());
    EXPECT_TRUE(pane.page.Becomes("$$('.mail.open').length", "2"));
    // The index counts open mails only. Folding the second one first leaves a single open mail,
    // which the next click finds without an index.
    pane.page.Click("$$('.mail.open time')[1]");
    EXPECT_TRUE(pane.page.Becomes("$$('.mail.open').length", "1"));
    pane.page.Click("$('.mail.open time')");
    // The known Ann's line holds just the words of her mail. In the stranger's line the end of the
    // address stands before them.
    EXPECT_TRUE(pane.page.Becomes("$$('.summary').map(line => line.textContent).join()",
                                  "My new account,\u2026@pay-example.orgMy new account"));
}

// There its files are opened without the mail, whose head names the address.
TEST(ServerMail, TheListOfAllFilesTellsAStrangerFromWhomThePersonWritesTo) {
    const std::string user = "invoices@example.org";
    // Greta has been written to at two addresses, so her name is familiar, but at any third
    // address it needs the address beside it.
    Server().Put(user, "Sent",
                 "From: invoices@example.org\r\n"
                 "To: Greta Lind <greta@plants.example>, Greta Lind <greta@home.example>\r\n"
                 "Subject: order\r\nMessage-ID: <order@example.org>\r\n\r\ntext",
                 "S", 1'700'000'000);
    // Every mail carries a file, by default under the same name and with the same content, so that
    // the rows of the list differ in the sender alone. The sender also serves as subject and id
    // and must not be used twice.
    const auto invoice = [](const std::string& sender, const std::string& name = "Greta Lind",
                            const std::string& file = "invoice.pdf") {
        return "From: " + name + " <" + sender + ">\r\nSubject: " + sender + "\r\nMessage-ID: <1" + sender +
               ">\r\nMIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary=part\r\n\r\n" +
               Part("Content-Type: text/plain", "text") + File(file, "EUR 900") + "--part--\r\n";
    };
    // The person's own sent file, with Energy as the name in From. It is one more row whose sender
    // has that name.
    Server().Put(user, "Sent", invoice(user, "Energy"), "S", 1'700'000'001);
    // Only an answer, as In-Reply-To shows. It must not turn the seller into somebody whose name
    // is taken on trust.
    Server().Put(
        user, "Sent",
        "From: invoices@example.org\r\nTo: seller@thief.example\r\nIn-Reply-To: <ad@thief.example>\r\n"
        "Subject: Re: Your ad\r\nMessage-ID: <answer@example.org>\r\n\r\ntext",
        "S", 1'700'000'002);
    // Nobody answers a company's bills.
    const SyncedAccount me(Server(), user,
                           {invoice("greta@plants.example"), invoice("greta@evil.example"),
                            invoice("bills@energy.example", "Energy"),
                            invoice("bills@thief.example", "Energy"), invoice("bills@water.example", "Water"),
                            invoice("dues@robber.example", "The Energy Service"),
                            invoice("info@water.example", "Water"), invoice("info@bank.example", "Bank"),
                            invoice("seller@thief.example", "Bank"),
                            invoice("eve@evil.example", "Eve", "bill.pdf" + std::string(90, ' ') + ".html")});
    me.Sync("Sent");
    UI::IAttachmentDownloadFormAction::ShowBigDownloadForm(me.Context());
    const auto window = WindowWithId("attachment_manager");
    // Reads the rows as a screen reader would get them. Comparing the file and the sender within
    // one row keeps a name elsewhere in the window from counting.
    const auto shows = [&](const wchar_t* sender) {
        return std::ranges::any_of(AccessibleNames(window.Get()), [&](const std::wstring& name) {
            return name.starts_with(L"row: invoice.pdf") && name.find(sender) != name.npos;
        });
    };
    // The list fills after the window has opened, so the first check waits for it. Once these rows
    // are there the next ones are read without waiting.
    EXPECT_TRUE(WaitFor([&] { return shows(L"Greta Lind") && shows(L"\u2026evil.example"); }));
    EXPECT_TRUE(shows(L"\u2026ergy.example") && shows(L"\u2026hief.example") && shows(L"\u2026bber.example"));
    // Water writes from two addresses of one domain and keeps its plain name.
    EXPECT_TRUE(shows(L", Water,") && shows(L", Energy,"));
    const auto names = AccessibleNames(window.Get());
    // The 90 blanks would push .html out of sight and make the file look like a PDF. Drawn as a
    // single blank, they leave the real ending visible.
    EXPECT_TRUE(std::ranges::any_of(
        names, [](const std::wstring& name) { return name.starts_with(L"row: bill.pdf .html,"); }));
    window->Close(1);
    // A notification stands without its mail, too, also of somebody whom the person has answered.
    EXPECT_EQ(PluginNS::NameWithOrigin(me.Context(), "Bank", "seller@thief.example"),
              "Bank (seller@thief.example)");
    // Here the person wrote first and to this very address, so the name stands alone.
    EXPECT_EQ(PluginNS::NameWithOrigin(me.Context(), "Greta Lind", "greta@plants.example"), "Greta Lind");
}

// To cancel it would write to guests whom a stranger has named.
TEST(ServerMail, AMeetingForgedInTheReadersNameIsRemovedAndNotCancelled) {
    // The reader is both sender and organizer in this mail, but it lies in the inbox like any mail
    // that somebody else has sent.
    const SyncedAccount me(
        Server(), "forged@example.org",
        {"From: forged@example.org\r\nSubject: I resign\r\nMessage-ID: <resign@evil.example>"
         "\r\nContent-Type: text/calendar; method=REQUEST\r\n\r\n"
         "BEGIN:VCALENDAR\r\nMETHOD:REQUEST\r\nBEGIN:VEVENT\r\nUID:resign\r\n"
         "SUMMARY:I resign\r\nDTSTART:20370317T100000Z\r\nDTEND:20370317T113000Z\r\n"
         "ORGANIZER:mailto:forged@example.org\r\nATTENDEE:mailto:boss@example.org\r\n"
         "END:VEVENT\r\nEND:VCALENDAR\r\n"});
    const Pane pane(me.Context());
    pane.ShowMail(me.MailId("I resign"), me.FolderId());
    // An organizer would be offered to cancel. Here the second button only takes the meeting out
    // of the reader's own calendar, so nothing is sent to the boss.
    EXPECT_TRUE(
        pane.page.Becomes("$$('.meeting .buttons button').map(button => button.innerText.trim()).join()",
                          "Update,Remove from calendar"));
    // The answer is laid ready before the click, because the question comes up while the click is
    // being handled.
    AnswerMessageBox(0); // yes
    pane.page.Click("$('.meeting .buttons button:last-child')");
    EXPECT_TRUE(pane.page.Becomes("$$('.meeting .buttons').length", "0"));
}

TEST(ServerMail, AMailToThousandsOfOneNameHoldsNothingUp) {
    // Odd numbers go to To and even ones to Cc, 4,500 each beside the two first entries. With
    // every name the same, comparing each recipient with each other one would take some 81 million
    // steps.
    std::string to = "names@example.org", cc = "Ann <ann@evil.example>";
    for (int i = 0; i < 9'000; ++i)
        (i % 2 ? to : cc) += ",Ann<" + std::to_string(i) + "@evil.example>";
    // Taken before the account exists, so that reading and storing the mail count as well, as far
    // as this thread does them.
    const double before = SecondsSpent();
    const SyncedAccount me(Server(), "crowd@example.org",
                           {"From: Ann <eve@evil.example>\r\nTo: " + to + "\r\nCc: " + cc +
                            "\r\nSubject: crowd\r\nMessage-ID: <crowd@evil.example>\r\n\r\ntext"});
    const Pane pane(me.Context());
    pane.ShowMail(me.MailId("crowd"), me.FolderId());
    // The field for an answer appears once its recipients are worked out, which is the costly part
    // here.
    EXPECT_TRUE(pane.page.Becomes("$('.reply').hidden", "false"));
    EXPECT_LT(SecondsSpent() - before, 20);
}

// Each row asks for its people, and "From mail" in Contacts for thousands at once.
TEST(ServerMail, ManyFriendsOfOneFirstNameHoldNothingUp) {
    const std::string user = "popular@example.org";
    std::string to;
    // Gives 26 times 26 different surnames, from Laa to Lzz; i = 27, for example, gives Lbb. A
    // line break with a blank after each comma folds the header, so that its lines stay short.
    for (int i = 0; i < 676; ++i)
        to += (i ? ",\r\n Maria Jose L" : "Maria Jose L") +
              std::string{char('a' + i / 26), char('a' + i % 26)} + " <" + std::to_string(i) +
              "@example.org>";
    Server().Put(user, "Sent",
                 "From: " + user + "\r\nTo: " + to +
                     "\r\nSubject: Hello\r\nMessage-ID: <hello@x>\r\n\r\ntext",
                 "S", 1'700'000'000);
    const SyncedAccount me(Server(), user, {SimpleMail("x")});
    me.Sync("Sent");
    // The fetching above is left out of the measure: only the questions about the name are timed.
    const double before = SecondsSpent();
    // She shares Maria Jose with all 676 friends but has a surname of her own, so none of them can
    // be ruled out early. The address changes each time, and an answer remembered for one address
    // does not help with the next. Comparing with every friend would make about a million
    // comparisons.
    for (int i = 0; i < 1'500; ++i)
        EXPECT_EQ(PluginNS::WhoIsCalled(me.Context(), "Maria Jose Berg", std::to_string(i) + "@firm.example"),
                  PluginNS::bearer_t::Another);
    EXPECT_LT(SecondsSpent() - before, 5);
}

// The client calls the reader Me. A sender who takes that for his name would look like the reader
// himself, so his address stands in its place.
TEST(ServerMail, NobodyElseIsCalledWhatTheReaderIs) {
    std::string mail = SimpleMail("order");
    // Changes name and address in From alone; the rest is an ordinary mail, so the outcome depends
    // on the name.
    boost::replace_first(mail, "From: Ann <ann", "From: Me <eve");
    const SyncedAccount me(Server(), "reader@example.org", {mail});
    const Pane pane(me.Context());
    pane.ShowMail(me.MailId("order"), me.FolderId());
    EXPECT_TRUE(pane.page.Becomes("$('.name').innerText", "eve@example.org"));
}

// What another program does to the answered mail meanwhile.
TEST(ServerMail, AReplyOutlivesTheMoveAndTheEndOfTheMail) {
    // Declared before the account, which sends through it, and so destroyed after it.
    const Postfix smtp(Server());
    const SyncedAccount me(Server(), "answers@example.org", {SimpleMail("question")}, &smtp);
    // Looks for the words among the stored drafts and loads them anew each time, since the pane
    // saves in the background.
    const auto kept = [&](const std::string& words) {
        const auto drafts = me.Services().EMailDraftManager();
        drafts->LoadSentList();
        return std::ranges::any_of(drafts->GetSentList(), [&](const auto& draft) {
            return boost::contains(draft->GetBody(), words);
        });
    };
    // Waiting until the words are stored matters: what happens to the mail next must meet a draft
    // that already exists.
    const auto type = [&](const Pane& pane, const std::wstring& words) {
        pane.page.Click("$('textarea')");
        Type(words);
        EXPECT_TRUE(WaitFor([&] { return kept(Utf8(words)); })) << Utf8(words);
    };
    {
        // The block closes the first pane. The second has to find the draft again by itself, under
        // the mail's new folder.
        const Pane pane(me.Context());
        pane.ShowMail(me.MailId("question"), me.FolderId());
        type(pane, L"here");
        // The move is made on the server, behind the client's back. Both folders are fetched
        // afterwards, so that it learns of the mail's leaving and of its arrival.
        me.Admin({"move"}, {"Trash", "mailbox", "INBOX", "all"});
        me.Sync();
        me.Sync("Trash");
        type(pane, L"there");
    }
    const Pane pane(me.Context());
    pane.ShowMail(me.MailId("question", "Trash"), me.FolderId("Trash"));
    // Words from before and after the move are together in one draft, which followed the mail to
    // Trash.
    EXPECT_EQ(pane.page.Eval("$('textarea').value"), "herethere");
    me.Admin({"expunge"}, {"mailbox", "Trash", "all"});
    me.Sync("Trash");
    ASSERT_TRUE(WaitFor([&] { return me.MailId("question", "Trash") == 0; }));
    // The mail no longer exists, neither here nor on the server, but the pane with the answer is
    // still open and must go on saving and sending.
    type(pane, L"gone");
    pane.page.Click("$('.reply .primary')");
    // Postfix delivers into the same Dovecot, so the answer turns up in Ann's inbox, where it has
    // to be the only mail.
    EXPECT_TRUE(WaitFor([&] { return FlagsOnServer(Server(), "ann@example.org", "INBOX").size() == 1; }));
    // The command prints a line of its own before the mail, which is cut off at the first line
    // break.
    const std::string printed = Server().Admin({"fetch", "-u", "ann@example.org", "text", "all"});
    const auto reply = ReadWithPython(printed.substr(printed.find('\n') + 1));
    EXPECT_THAT(boost::algorithm::unhex(reply["parts"][0]["hex"].string_value()),
                HasSubstr("heretheregone<br>"));
    // Once sent, the draft has to go, or the same text would be offered again.
    EXPECT_TRUE(WaitFor([&] { return !kept("here"); }));
}

// The same three files go through opening, copying and saving, and each time the bytes on the disk
// are compared with those that were sent.
TEST(ServerMail, AttachmentsAreOpenedSavedAndCopiedAsTheyWereSent) {
    // Contents in which a conversion would show: all byte values, a mixture of both kinds of line
    // ends, and a calendar with a task but no meeting.
    const std::string first = EveryByte(300), second = "second\r\nfile\n",
                      tasks = "BEGIN:VCALENDAR\r\nBEGIN:VTODO\r\nUID:t\r\nEND:VTODO\r\nEND:VCALENDAR\r\n";
    const std::string calendar = Part(
        "Content-Type: text/calendar; name=tasks.ics\r\nContent-Disposition: attachment; filename=tasks.ics",
        tasks);
    // The first name tries to climb two folders up. Wherever the file is written, only first.bin
    // may be left of it.
    const SyncedAccount me(
        Server(), "files@example.org",
        {MailOfParts("files", "text",
                     File("../../first.bin", first) + File("second.txt", second) + calendar)});
    const Opened opened;
    const Pane pane(me.Context());
    pane.ShowMail(me.MailId("files"));
    ASSERT_TRUE(pane.page.Becomes("frames().length + ' ' + $$('.file').length", "1 3"));

    pane.page.Click("$('.file .open')");
    ASSERT_TRUE(WaitFor([&] { return !opened.all.empty(); }));
    // Compared as a truth value, because a failing EXPECT_EQ would print all 76,800 bytes.
    EXPECT_TRUE(FileContentHelper::Load(opened.all[0]) == first);
    pane.page.Click("$$('.file .open')[2]");
    ASSERT_TRUE(WaitFor([&] { return opened.all.size() > 1; }));
    EXPECT_EQ(FileContentHelper::Load(opened.all[1]), tasks);

    auto& clipboard = *Services().GetClipboardService();
    // Replaces whatever an earlier copy has left, so that the files found afterwards can only come
    // from the key press.
    clipboard.SetText(L"no file");
    // Focused and not clicked, as a click would open the file once more.
    pane.page.Eval("$('.file .open').focus()");
    PressKey('C', Ctrl);
    ASSERT_TRUE(WaitFor([&] { return clipboard.HasFiles(); }));
    CMiniComPointerT<IDllList> list;
    clipboard.GetFiles(list.Receive());
    std::vector<std::wstring> copied;
    DllUtils::DllListToWStringList(list.Get(), copied);
    ASSERT_THAT(copied, testing::ElementsAre(testing::EndsWith(L"/first.bin")));
    EXPECT_TRUE(FileContentHelper::Load(copied[0]) == first);

    // Two levels to spare: a file that did follow ../../ would land in "saved" and stay inside the
    // test's own folder. It is emptied first, lest files of an earlier run pass for new ones.
    const std::filesystem::path folder = std::filesystem::absolute("saved/deep/deeper");
    remove_all(folder);
    create_directories(folder);
    // Prepared before the click that asks for the folder. One answer is enough for the three
    // files.
    AnswerFilePanel({folder.wstring()});
    pane.page.Click("$('.about button')");
    EXPECT_TRUE(WaitFor([&] {
        return FileContentHelper::Load((folder / "first.bin").string()) == first &&
               FileContentHelper::Load((folder / "second.txt").string()) == second &&
               FileContentHelper::Load((folder / "tasks.ics").string()) == tasks;
    }));
}

// As phones write them: a text of its own behind each picture.
TEST(ServerMail, TextsAroundAPictureAreReadInTheirPlaces) {
    // This picture has no Content-ID and no text refers to it. Its place follows solely from the
    // order of the parts.
    const std::string photo = Part("Content-Type: image/png; name=photo.png\r\nContent-Disposition: inline",
                                   Picture()),
                      plain = "Content-Type: text/plain; charset=utf-8";
    // Appends the closing boundary that Part leaves out and declares the same boundary in the
    // headers.
    const auto mail = [](const std::string& subject, const std::string& parts) {
        return SimpleMail(subject, parts + "--part--",
                          "MIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary=part\r\n");
    };
    const SyncedAccount me(
        Server(), "photos@example.org",
        {mail("plain", Part(plain, "a < b:") + photo + Part(plain, "Grüße, zebra www.example.org")),
         mail("html",
              Part("Content-Type: text/html; charset=utf-8", "<html><body><b>a &lt; b:</b></body></html>") +
                  photo + Part(plain, "Grüße, zebra www.example.org"))});
    for (const std::string subject : {"plain", "html"}) {
        SCOPED_TRACE(subject);
        const Pane pane(me.Context());
        pane.ShowMail(me.MailId(subject));
        // Both mails must read the same, although one writes the < plainly and the other as an
        // entity. Two texts with a picture between them end up in a single frame.
        EXPECT_TRUE(pane.page.Becomes("frames()[0].body.innerText.trim().replace(/\\s+/g, ' ')",
                                      "a < b: Grüße, zebra www.example.org"));
        EXPECT_TRUE(pane.page.Becomes("frames()[0].images[0]?.naturalWidth", "40"));
        // 4 is the DOM's constant for "follows": the link, made from the address in the second
        // text, comes after the picture.
        EXPECT_EQ(pane.page.Eval("frames()[0].images[0]?.compareDocumentPosition(frames()[0].links[0])"),
                  "4");
        EXPECT_EQ(pane.page.Eval("$$('.file').length"), "1"); // to be saved with others
        pane.page.SavePictures("photo_" + subject);
    }
}

TEST(ServerMail, TheSavedSourceIsTheServersByteForByte) {
    // Contains what is easily altered on the way: bytes that are not valid UTF-8, a line with only
    // a dot, blanks at the end of a line, and one line of 25,000 letters.
    const std::string source = SimpleMail(
        "source", "Latin-1 \xE9\xFF and UTF-8 é\r\n\r\n.\r\n trailing \t\r\n" + std::string(25'000, 'x'));
    const SyncedAccount me(Server(), "source@example.org", {source});
    PluginNS::RequestAndDisplayEMailSource(me.Context(), me.FolderId(), me.Stored().begin()->first);
    const auto window = WindowWithId("source_form");
    // Saving becomes possible only when the source has arrived, so this also tells that the view
    // is filled.
    ASSERT_TRUE(WaitFor([&] { return window->FindControl("save_as")->IsEnabled(); }));
    const std::wstring shown = window->FindControl("source_view")->GetText();
    EXPECT_THAT(shown, HasSubstr(L"and UTF-8 é"));
    // No letter may be lost in the view. The long line is merely broken, into three pieces at
    // least, since no run of more than 10,000 is allowed below.
    EXPECT_EQ(std::ranges::count(shown, L'x'), std::ranges::count(source, 'x'));
    // Laying out a line without end would hold up all windows.
    EXPECT_THAT(shown, testing::Not(HasSubstr(std::wstring(10'001, L'x'))));
    // For looking at by eye: the picture is drawn only if the variable names a folder, and no
    // check depends on it.
    if (const char* folder = std::getenv("PICTURES"))
        SavePicture(window.Get(), folder + std::string("/source.png"));
    // A file from an earlier run would satisfy the wait below before anything has been saved.
    std::filesystem::remove("source.eml");
    AnswerFilePanel({std::filesystem::absolute("source.eml").wstring()});
    Click(window->FindControl("save_as"));
    ASSERT_TRUE(WaitFor([] { return std::filesystem::exists("source.eml"); }));
    EXPECT_EQ(FileContentHelper::Load(std::string("source.eml")), source);
}

// Here a scripted server takes Dovecot's place, as it can be told to refuse. The reading pane, the
// printed page and the source window must each say so instead of loading on.
TEST(ServerMail, WhatTheServerDoesNotHandOverIsSaidAndNotAwaited) {
    const Provider server("labels=False, folders={'INBOX': ''}, caps='IMAP4rev1 IDLE'");
    server.Ask("account.save('damaged')");
    // Lets headers through and refuses the rest. After PEEK[HEADER has been taken out, a request
    // for headers has no PEEK[ left, while BODY.PEEK[] still has one and gets a NO. Thus the mail
    // appears in the list but its text never comes. For other commands the function returns None
    // and the server answers as usual.
    server.Ask(
        "setattr(account, 'on_command', lambda s, name, rest: 'NO It is damaged' if name == 'UID FETCH' "
        "and 'PEEK[' in rest.replace('PEEK[HEADER', '') else None)");
    const ServerAccount me(PluginNS::EMailDomainInfo{"", "127.0.0.1:" + std::to_string(server.GetPort()),
                                                     "127.0.0.1:1", "", "", ""},
                           "sam@example.org");
    std::vector<int> mailIds;
    // The assignment inside the condition keeps the ids of the round that succeeded for the lines
    // below.
    ASSERT_TRUE(
        WaitFor([&] { return !(mailIds = me->AppRes()->EMailDatabaseManager()->GetAllEMailIds()).empty(); }));
    const Pane pane(me.GetContext());
    pane.ShowMail(mailIds[0]);
    EXPECT_TRUE(
        pane.page.Becomes("$('.mail .body').innerText", "The mail server does not hand over this text."));
    // A second mail shows two things: the connection still works after the refusal, and the
    // message in the pane outlasts a change in the mailbox.
    server.Ask("account.save('next')");
    ASSERT_TRUE(WaitFor([&] { return me->AppRes()->EMailDatabaseManager()->CountEMails() == 2; }));
    EXPECT_TRUE(pane.page.Becomes("!!$('.refused')"));
    PluginNS::EMailPrintFormAction::Print(me.GetContext(),
                                          me->AppRes()->EMailInfoManager()->GetEMail(mailIds[0])->Clone());
    const auto paper = WindowWithId("email_print");
    // The selector finds nothing while the body is marked as loading, so the comparison waits for
    // the end of the attempt and not for its first state.
    EXPECT_TRUE(PageProbe(paper->FindControl("viewer"))
                    .Becomes("document.querySelector('.print-body:not([data-loading])')?.innerText",
                             "The server doesn't hand over this mail."));
    paper->Close(1);

    const int inbox = me->AppRes()->EMailDatabaseManager()->GetFolderList().front()->recordid;
    // The source is asked for by folder and number, apart from the pane, so the refusal has to be
    // reported on this way as well.
    PluginNS::RequestAndDisplayEMailSource(me.GetContext(), inbox, 1);
    const auto window = WindowWithId("source_form");
    EXPECT_TRUE(WaitFor([&] {
        return std::wstring(window->FindControl("source_view")->GetText()) ==
               LangUtils::GetMText("The server doesn't hand over this mail.");
    }));
}

// Follows a mail from the print window into a PDF and reads the text back, so that anything cut
// off at an edge or a page break is missed.
TEST(ServerMail, APrintedMailReadsRight) {
    // The table is far wider than a sheet, and its last column sticks to the right edge. It
    // reaches the paper only if the content is made to fit.
    std::string html = "<p>Grüße, 你好</p><img src='cid:logo@example.org'>"
                       "<table width=1800><tr><td>first</td><td align=right>lastColumn</td></tr></table>";
    for (int i = 1; i <= 160; ++i)
        html += "<p>Paragraph " + std::to_string(i) + "</p>";
    // The quotation has to be printed and not folded away. The last paragraph overflows a box of 9
    // pixels, which must not cut it off.
    html += "<blockquote type=cite>the quoted words</blockquote><div style='height:9px'><p>the last "
            "words</p></div>";
    // Subject and file name contain angle brackets, which have to come out as text and not be
    // taken for tags.
    const SyncedAccount me(Server(), "print@example.org",
                           {MailOfParts("Plans <i>& more", html, kLogo + File("Agenda <1>.pdf", "pdf"))});
    const int mailId = me.MailId("Plans <i>& more");
    PluginNS::EMailPrintFormAction::Print(me.Context(),
                                          me.Services().EMailInfoManager()->GetEMail(mailId)->Clone());
    const auto window = WindowWithId("email_print");
    const PageProbe page(window->FindControl("viewer"));
    // Printing before the picture has loaded would leave it out, so the click waits for its real
    // width.
    ASSERT_TRUE(page.Becomes("document.images[0]?.naturalWidth", "40"));
    // The condition is never true, so this wait merely gives the window time to draw before the
    // picture is taken.
    if (const char* folder = std::getenv("PICTURES"))
        WaitFor([] { return false; }, 500), SavePicture(window.Get(), folder + std::string("/print.png"));
    std::filesystem::remove("printed.pdf");
    AnswerFilePanel({std::filesystem::absolute("printed.pdf").wstring()});
    Click(window->FindControl("btn_print"));
    // A PDF ends with %%EOF. Waiting for the mark, and not just for the file, makes sure that it
    // has been written to its end before it is read.
    ASSERT_TRUE(WaitFor(
        [] { return boost::contains(FileContentHelper::Load(std::string("printed.pdf")), "%%EOF"); }));
    const std::string text = RunCommand({"pdftotext", "-layout", "printed.pdf", "-"});
    EXPECT_THAT(text, AllOf(testing::StartsWith("Plans <i>& more"), HasSubstr("Ann <b>& <ann@example.org>"),
                            HasSubstr("Bob <bob@example.org>"), HasSubstr("Cleo <cleo@example.org>"),
                            HasSubstr("Grüße, 你好"), HasSubstr("lastColumn"), HasSubstr("Paragraph 160"),
                            HasSubstr("the quoted words"), HasSubstr("the last words"),
                            HasSubstr("Agenda <1>.pdf")));
    // pdftotext puts a form feed after each page, so three of them mean at least three pages: the
    // long text was divided and not shrunk onto one.
    EXPECT_GE(std::ranges::count(text, '\f'), 3) << "pages";
}
