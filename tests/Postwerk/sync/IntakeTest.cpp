/*
 * Checks how mail records become rows for mails, folder links, correspondents, conversations,
 * texts and files. A test builds Mail values and passes them to Store as a server would list them,
 * or to StoreAsSent as mail the person has just sent. It then reads the tables with plain SQL and
 * compares rows whose columns are joined by '|'. The fixture's account is the shared state, so the
 * order of the calls decides the row numbers that some expectations name, such as contentid 1 for
 * the first mail stored. Some tests repeat a case in several reading orders, because the
 * conversations must not depend on them.
 */
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/part/EMailAttachmentSystemManager.h"
#include "Postwerk/email/protocol/EMailRecords.h"
#include "Postwerk/email/sync/intake/EMailDllHandler.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/mailwire/record/DllJsonData.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/sync/WriterFixture.h"
#include "tests/support/ProcessorTime.h"
#include "tests/support/Repeat.h"

#include <numeric>
#include <random>

namespace {

using namespace Varnu::PluginNS;
using json11::Json;
using testing::ElementsAre;
using testing::IsEmpty;

class Intake : public WriterFixture {
protected:
    // These fields belong in Mail's record, beside "header" and "body", not in the header. With an
    // empty messageId the record still names a thread but no mail.
    static Json::object Gmail(const std::string& messageId, const std::string& threadId) {
        return {{"gmail", Json::object{{"x-gm-msgid", messageId}, {"x-gm-thrid", threadId}}}};
    }
    static Json::object File(const std::string& name) {
        return {{"content-disposition", Json::object{{"filename", name}}}};
    }

    // Goes past Store and calls the handler directly inside a write, which puts the mail into
    // m_sent with emailUID 0 until the server's copy is met. The localId becomes the mail's
    // uniqueId. Callers pass the same string that they put into "x-zorvan-guid", since that is
    // what links the later copy to this row.
    void StoreAsSent(const Mail& mail, const std::string& localId) {
        m_account.Write([&](auto&) {
            const CMiniComPointerT<IDllJsonData> record(new DllJsonData(mail.to_json()));
            EMailNS::BeanPointerT<EMailNS::CEMailContentBean> out;
            EXPECT_TRUE(CEMailDllHandler::CreateByDllEMailInfo(
                m_account.Context(), m_sent, boost::make_shared<IEMailContent>(record.Get()), out, localId));
        });
    }

    // Gives one row per groupid with the subjects of its mails. The inner select sorts the
    // subjects before they are joined and the outer one sorts the rows, so neither depends on the
    // order of storing. Mails b and a in one conversation and c in another give "a b" and "c". A
    // mail that was stored as two rows shows twice, as in "a a".
    Rows Conversations() const {
        return Sql(
            "select group_concat(m_subject, ' ') from (select * from emailContentBean_t order by m_subject) "
            "group by groupid order by 1");
    }
};

// The first two mails test how missing or odd values are replaced. The third has a null header and
// leaves no row, which is why two rows are expected.
TEST_F(Intake, FillsAMailsColumns) {
    Store(m_inbox, {{.uid = 7,
                     .subject = "id",
                     .flags = 6,
                     .references = {"a", "b"},
                     .header = {{"subject", " Two\r\n lines\t"},
                                {"date", -5},
                                {"from", Address(" Ann@Example.ORG", " 'Ann' ")}}},
                    {.uid = 8, .header = {{"date", 1000}}, .record = {{"serverdate", 0}}},
                    {.uid = 9, .record = {{"header", Json()}}}});
    // A mail without a server id gets folder and uid as its uniqueId, here "1.7". The line break
    // in the subject turns into one blank next to the one already there. A date of -5 gives way to
    // the server date, and a server date of 0 gives way to the date 1000. display_priority holds
    // the date in its upper 32 bits and ends in the uid. The second mail has no message id and
    // gets one of 32 characters.
    EXPECT_THAT(
        Sql("select uniqueId, m_subject, m_references, m_flags, m_readed, m_starred, serverdate, m_date, "
            "display_priority >> 32, display_priority & 255, length(m_messageID) from emailContentBean_t"),
        ElementsAre("1.7|Two  lines|a;b|6|0|1|1700000007|1700000007|1700000007|7|2",
                    "1.8|||0|0|0|1000|1000|1000|8|32"));
    // The address is trimmed and put in lower case, and the title loses its blanks and single
    // quotation marks. A missing Cc stays an empty column, not an empty list.
    EXPECT_THAT(Sql("select m_from, m_to, m_cc from emailContentBean_t limit 1"),
                ElementsAre(R"({"address": "ann@example.org", "title": "Ann"}|)"
                            R"([{"address": "me@example.org", "title": ""}]|)"));
}

// Without the first one, no answer can be sent there.
TEST_F(Intake, KeepsTheQuotationMarksThatBelongToAnAddress) {
    // In the first address the marks enclose just the part before the @ and must stay, because
    // that part contains a blank. In the second they enclose the whole address and are dropped.
    Store(m_inbox, {{.uid = 1, .header = {{"to", Json::array{Address("\"Ann Eve\"@example.org")}}}},
                    {.uid = 2, .header = {{"to", Json::array{Address("\"bob@example.org\"")}}}}});
    // The condition on m_recvcount leaves the recipients and drops Ann, who is in the table as the
    // sender of both mails.
    EXPECT_THAT(Sql("select m_address from emailPureAddressBean_t where m_recvcount > 0 order by 1"),
                ElementsAre("\"ann eve\"@example.org", "bob@example.org"));
}

// Only the server of the true address could tell that it is forged, and nobody asks that one for
// "example.org'".
TEST_F(Intake, TakesNoSenderForAnother) {
    // A sender's address is trimmed and lowered but keeps any quotation marks, unlike a
    // recipient's. Mails 2 and 3 therefore must not count as bob's, nor mail 4 as the person's
    // own. Mails 5 to 7 go through the ways in which an address can be empty.
    Store(m_inbox, {{.uid = 1, .header = {{"from", Address(" Bob@example.org ", "Bob")}}},
                    {.uid = 2, .header = {{"from", Address("'bob@example.org'", "Bob")}}},
                    {.uid = 3, .header = {{"from", Address("\"bob@example.org\"", "Bob")}}},
                    {.uid = 4, .header = {{"from", Address("\"me@example.org\"", "Me")}}},
                    {.uid = 5, .header = {{"from", Address("", "Bob")}}},
                    {.uid = 6, .header = {{"from", Address("\"\"", "Bob")}}},
                    {.uid = 7, .header = {{"from", Address("")}}}});
    // The two mails without a usable address share the row '""', which must gather no references,
    // or unrelated senders would look like one busy correspondent.
    EXPECT_THAT(Sql("select m_refcount from emailPureAddressBean_t where m_address = '\"\"'"),
                ElementsAre("0"));
    // The left join keeps mail 7, which has neither address nor name and so no address row. Mail 5
    // has at least a name and is stored under '""' like mail 6.
    EXPECT_THAT(Sql("select contentid, m_address, m_from ->> 'address' from emailContentBean_t left join "
                    "emailPureAddressBean_t on addressid = fromaddressId order by 1"),
                ElementsAre("1|bob@example.org|bob@example.org", "2|'bob@example.org'|'bob@example.org'",
                            "3|\"bob@example.org\"|\"bob@example.org\"",
                            "4|\"me@example.org\"|\"me@example.org\"", "5|\"\"|\"\"", "6|\"\"|\"\"", "7||"));
}

// It took minutes to find the category of such an address, while all that was to be sent waited, and half a
// minute to tell such names from those of friends.
TEST_F(Intake, CutsEndlessAddressesAndNames) {
    // Twelve characters a thousand times make 12000. The recipient's address differs from the
    // sender's in its last character alone, far behind the place where both are cut.
    const std::string endless = Repeat("_offer_promo", 1000);
    Store(m_inbox,
          {{.uid = 1,
            .header = {{"from", Address(endless, endless)}, {"to", Json::array{Address(endless + "1")}}}}});
    // Both columns are measured over all rows, so the bound holds for the sender's address and
    // name as well as for the recipient's address.
    EXPECT_THAT(Sql("select max(length(m_address)), max(length(m_name)) from emailPureAddressBean_t"),
                ElementsAre("321|251"));
}

// Follows the counters of two correspondents through four mails and checks that the account's own
// address gathers none, whether it is written "ME@" or "me@".
TEST_F(Intake, CountsAndLinksCorrespondentsButNotTheAccountItself) {
    const Json bob = Address("bob@example.org"), named = Address("Bob@example.org", "Bob");
    // Bob stands in both To and Cc, and Ann is the sender and the reply address under another
    // title. That title must not replace the name she gives herself.
    Store(m_inbox, {{.uid = 1,
                     .subject = "one",
                     .header = {{"to", Json::array{bob, Address("ME@example.org", "Me")}},
                                {"cc", Json::array{bob}},
                                {"replyto", Json::array{Address("ann@example.org", "Other")}}}}});
    // The batch is not in the order of its dates. "three" is stored first and gets contentid 2,
    // "two" gets 3, so a latest mail of 2 for Bob shows that the date decides and not the order of
    // storing.
    Store(m_inbox, {{.uid = 3, .subject = "three", .header = {{"from", named}}},
                    {.uid = 2, .subject = "two", .flags = 1, .header = {{"from", named}}},
                    {.uid = 4, .subject = "own", .header = {{"from", Address("me@example.org")}}}});
    // Ann's trashed mail still raises her m_sentcount to 2, but it is neither counted as unseen
    // nor taken as her latest mail, although it is unread and newer than the first.
    Store(m_trash, {{.uid = 9, .subject = "trashed"}});
    // m_refcount is the sum of the two counts before it. Bob has 2 as the sender of "three" and
    // "two", plus 2 for To and Cc of "one", which makes 4. His m_unseencount is 1 because "two"
    // came with flag 1, which means read.
    EXPECT_THAT(
        Sql("select m_address, m_name, m_sentcount, m_recvcount, m_refcount, m_unseencount, m_latestemailId "
            "from emailPureAddressBean_t order by 1"),
        ElementsAre("ann@example.org|Ann|2|1|3|1|1", "bob@example.org|Bob|2|2|4|1|2",
                    "me@example.org||0|0|0|0|0"));
    // Linktype 0 marks the sender and 1 the others that the mail names. Ann has both because she
    // is also the reply address. Bob is linked once although he was counted twice, and the
    // account's address has no link at all.
    EXPECT_THAT(Sql("select m_address, linktype from emailAddressLinkBean_t join emailPureAddressBean_t "
                    "using (addressid) where contentid = 1 order by 1, 2"),
                ElementsAre("ann@example.org|0", "ann@example.org|1", "bob@example.org|1"));
    // A mail from the account's own address keeps fromaddressId 0, so a query that joins on the
    // sender must allow for mails without one.
    EXPECT_THAT(Sql("select m_subject from emailContentBean_t where fromaddressId = 0"), ElementsAre("own"));
}

// One mail names 1200 recipients, and 1000 of them get a row. The 600 in Cc are all there, and To
// fills the 400 places that remain.
TEST_F(Intake, AMailToThousandsFillsNotTheAddresses) {
    const auto everybody = [](const std::string& host) {
        Json::array list;
        for (int i = 0; i < 600; ++i)
            list.push_back(Address(std::to_string(i) + "@" + host));
        return list;
    };
    // The pattern has no wildcard at its end, so '%@a.org' doesn't match addresses at
    // a.org.example and the two lists are counted apart.
    const auto count = [&](const std::string& host) {
        return Sql("select count(*) from emailPureAddressBean_t where m_address like '%@" + host + "'");
    };
    Store(m_inbox, {{.uid = 1, .header = {{"to", everybody("a.org")}, {"cc", everybody("a.org.example")}}}});
    EXPECT_THAT(count("a.org"), ElementsAre("400"));
    EXPECT_THAT(count("a.org.example"), ElementsAre("600"));
}

// A title in To or Cc is somebody else's word for a person. It serves until the person writes
// under a name of their own, which replaces it and is then kept against later titles of that kind.
TEST_F(Intake, NobodyNamesAnotherOnceThatOneHasWritten) {
    const auto name = [this] {
        return Sql("select m_name from emailPureAddressBean_t where m_address = 'bob@example.org'");
    };
    // Nobody has named Bob yet, so even this title is better than none.
    Store(m_inbox, {{.uid = 1, .header = {{"cc", Json::array{Address("bob@example.org", "Swindler")}}}}});
    EXPECT_THAT(name(), ElementsAre("Swindler"));
    Store(m_inbox, {{.uid = 2, .header = {{"from", Address("bob@example.org", "Bob")}}}});
    EXPECT_THAT(name(), ElementsAre("Bob"));
    Store(m_inbox, {{.uid = 3, .header = {{"cc", Json::array{Address("bob@example.org", "Swindler")}}}}});
    EXPECT_THAT(name(), ElementsAre("Bob"));
}

// The person's own mail to them would bear that name.
TEST_F(Intake, WhatLiesInJunkNamesNobody) {
    // The two addresses cover two cases: Bob has a name from the person's own sent mail before the
    // junk comes, while Ann is first met in junk and gets her name from the inbox afterwards.
    const int junk = m_account.AddFolder("Junk", folder_junk);
    const Json bob = Address("bob@example.org", "Bob"), ann = Address("ann@example.org", "Ann");
    Store(m_sent, {{.uid = 1, .header = {{"from", Address("me@example.org")}, {"to", Json::array{bob}}}}});
    // Junk names neither of them, although the title stands in "from", where it would otherwise
    // outrank what others have called the sender.
    for (const char* address : {"bob@example.org", "ann@example.org"})
        Store(junk, {{.uid = 1, .header = {{"from", Address(address, "You have won")}}}});
    Store(m_inbox, {{.uid = 1, .header = {{"from", ann}}}});
    EXPECT_THAT(Sql("select m_name from emailPureAddressBean_t where m_name <> '' order by 1"),
                ElementsAre("Ann", "Bob"));
}

// A forgery that the server has held back would stand as a friend's newest word.
TEST_F(Intake, WhatLiesInJunkIsNobodysLatestMail) {
    // Being junk is a matter of the folder and not of the mail, so the sender's latest mail and
    // unseen count must follow when a mail is moved in or out.
    const int junk = m_account.AddFolder("Junk", folder_junk);
    // The inner join gives a row just for an address that has a latest mail. Ann is the one sender
    // here, so one row is expected.
    const auto ann = [this] {
        return Sql("select m_subject, m_unseencount from emailPureAddressBean_t join emailContentBean_t "
                   "on contentid = m_latestemailId");
    };
    Store(m_inbox, {{1, "real", 0}});
    Store(junk, {{2, "forged", 0}});
    EXPECT_THAT(ann(), ElementsAre("real|1"));
    // The forged mail was stored last, so the highest recordId belongs to its link in both moves.
    const auto move = [this](int folder) {
        Writer().AsyncMoveLinks({std::stoi(Sql("select max(recordId) from emailFolderLinkBean_t").at(0))},
                                folder, {});
        Settle();
    };
    // In the inbox the mail counts like any other: it is the newer of the two and unread, which
    // makes "forged|2". The move back must undo both, so the former latest mail has to be found
    // again.
    move(m_inbox);
    EXPECT_THAT(ann(), ElementsAre("forged|2"));
    move(junk);
    EXPECT_THAT(ann(), ElementsAre("real|1"));
}

// The same folder and uid mean the same record, whether it comes in a second batch or twice within
// one.
TEST_F(Intake, StoresARecordOnceHoweverOftenItComes) {
    const std::vector<Mail> mails{{1, "a", 1}, {2, "b", 0}};
    Store(m_inbox, mails);
    // The read flag of a repeated record is combined with the stored one. "a" was read and comes
    // unread, "b" was unread and comes read, and both end as unread.
    Store(m_inbox, {{1, "a", 0}, {2, "b", 1}, {2, "b", 1}});
    EXPECT_THAT(Sql("select m_subject, m_readed from emailContentBean_t"), ElementsAre("a|0", "b|0"));
    // Without a server id or a marker the mails in a second folder are rows of their own. Their
    // message ids are the same, so each joins the conversation of its twin, which gives "a a" and
    // "b b".
    Store(m_sent, mails);
    EXPECT_THAT(Conversations(), ElementsAre("a a", "b b"));
}

// Reads the same five mails from two folders. A row must be shared where the server's id or the
// program's own kind of message id proves that it is one mail, and doubled where nothing proves
// it.
TEST_F(Intake, KnowsAMailInSeveralFoldersByTheServersIdOrItsOwn) {
    for (const int folder : {m_inbox, m_sent})
        Store(folder, {{.uid = 1, .subject = "a", .record = Gmail("11", "t1")},
                       {.uid = 2, .subject = "b", .references = {"a"}, .record = Gmail("12", "t2")},
                       {.uid = 3, .subject = "c", .record = Gmail("13", "t1")},
                       {.uid = 4, .subject = "no id", .record = Gmail("", "t1")},
                       {.uid = 5, .subject = "qzt_1@zorvan.local"}});
    // The server's thread outranks the references: "a" and "c" share t1, while "b" stays alone in
    // t2 although it names "a". The mail with an empty server id is stored twice, and its thread
    // t1 doesn't bring it to "a" and "c". The last mail stands once because of its message id
    // alone.
    EXPECT_THAT(Conversations(), ElementsAre("a c", "b", "no id no id", "qzt_1@zorvan.local"));
    // Five mails in two folders make ten links, however many of the mails share a row.
    EXPECT_THAT(Sql("select count(*) from emailFolderLinkBean_t"), ElementsAre("10"));
}

// The second batch closes gaps that the first one left. "start" takes in "reply", "lost" ties
// "start" to "other", and "late" follows "other". The empty references of "other" and "alone" must
// not count as a common ancestor, or "alone" would be drawn in too.
TEST_F(Intake, JoinsConversationsThatAMailShowsToBeOne) {
    Store(m_inbox, {{5, "reply", 1, {"start"}}, {6, "other", 4, {"", "lost"}}, {7, "alone", 1, {""}}});
    Store(m_inbox, {{1, "start", 1}, {2, "lost", 1, {"start"}}, {8, "late", 1, {"other"}}});
    EXPECT_THAT(Conversations(), ElementsAre("alone", "late lost other reply start"));
}

// Such as one from somebody who has stolen a mail and answers it.
TEST_F(Intake, JunkJoinsNoConversation) {
    // A mail in junk is kept out of existing conversations both when it names their ids and when
    // it bears one of them, as the second "plan" does. An answer in the inbox may still join the
    // junk mail that it names.
    const int junk = m_account.AddFolder("Junk", folder_junk);
    Store(m_inbox, {{1, "plan", 1}, {2, "party", 1}});
    Store(junk, {{1, "stranger", 1, {"plan", "party"}},
                 {.uid = 2, .subject = "plan", .header = {{"from", Address("thief@example.org")}}}});
    Store(m_inbox, {{3, "answer to the stranger", 1, {"stranger"}}});
    EXPECT_THAT(Conversations(), ElementsAre("answer to the stranger stranger", "party", "plan", "plan"));
}

// Another program's filter has put it there.
TEST_F(Intake, SpamInASecondFolderJoinsNoConversationAndIsNobodysLatestMail) {
    // These folders are known by their names alone. One lies below the inbox and one below a junk
    // folder, so any part of the path may decide.
    auto ids = ListFolders({"INBOX/Spam", "Junk/Old", "Deleted Items"});
    Store(m_inbox, {{1, "plan"}});
    // The uids 2 and 3 make both mails newer than "plan". They would become Ann's latest mail if
    // their folders were taken for ordinary ones.
    for (unsigned uid = 2; const char* name : {"INBOX/Spam", "Junk/Old"})
        Store(ids[name], {{uid++, name, 0, {"plan"}}});
    EXPECT_THAT(Conversations(), ElementsAre("INBOX/Spam", "Junk/Old", "plan"));
    // Mail in a folder of deleted mail is no candidate for the latest mail either, even as the
    // newest of all.
    Store(ids["Deleted Items"], {{4, "old"}});
    const auto latest = [this] {
        return Sql("select m_subject, m_unseencount from emailPureAddressBean_t join emailContentBean_t "
                   "on contentid = m_latestemailId");
    };
    EXPECT_THAT(latest(), ElementsAre("plan|1"));
    // When "later" goes, Ann's latest mail has to be searched for among all that remain. The
    // search must pass over the three special folders just as the intake did, and so come back to
    // "plan" with one unseen mail.
    Store(m_inbox, {{5, "later"}});
    Writer().AsyncMailsGone(m_inbox, 0, {5}, {}); // its sender is counted anew
    EXPECT_THAT(latest(), ElementsAre("plan|1"));
}

// A folder that is renamed elsewhere keeps its mail.
TEST_F(Intake, AFolderIsSpamOnlyAsLongAsItIsCalledSo) {
    // Lists one folder under the given name, stores a mail there that answers "plan", and counts
    // the mails in conversation 1, which is that of "plan" as the first mail stored.
    const auto isJoined = [this](const std::string& name, unsigned uid) {
        Store(ListFolders({name})[name], {{uid, std::to_string(uid), 1, {"plan"}}});
        return Sql("select count(*) from emailContentBean_t where groupid = 1").at(0);
    };
    Store(m_inbox, {{1, "plan"}});
    EXPECT_EQ(isJoined("Spam", 2), "1");
    // The mail that came while the folder was called Spam is not joined afterwards, so the count
    // is 2 and not 3. The next name has "Junk" in its path and shuts the folder out again.
    EXPECT_EQ(isJoined("Club", 3), "2");
    EXPECT_EQ(isJoined("Junk/Club", 4), "2");
}

// Whoever shares a folder can put forged mail into it, while a team's mailbox holds half of a conversation. A
// new device reads the folders in any order.
TEST_F(Intake, MailInFoldersOfOthersJoinsTheAnswersOfThePersonButNothingThatBeganWithThem) {
    // Both folders belong to somebody else and count as one scope, as the first case shows.
    const int team = AddFolderOfOthers("Team"), teamSent = AddFolderOfOthers("Team/Sent");
    struct told_t {
        int folder;
        std::string name; // in the order of their dates
        std::vector<std::string> references = {};
    };
    // Each case has a label, the mails in the order of their dates, and the conversations
    // expected. Mail in a folder of others joins mail of the same scope and the person's answers
    // to that mail. It joins nothing that began in the person's own folders. So "thanks" belongs
    // to the "reply" that answers the team's "ask", while "forged" stays alone when the answered
    // "ask" lay in the inbox or was sent by the person.
    const std::tuple<const char*, std::vector<told_t>, Rows> cases[] = {
        {"one scope", {{team, "ask"}, {teamSent, "reply", {"ask"}}}, {"ask reply"}},
        {"the person's answer, and what comes later",
         {{team, "ask"}, {m_sent, "reply", {"ask"}}, {team, "thanks", {"reply"}}},
         {"ask reply thanks"}},
        {"thanks to the person",
         {{team, "ask"}, {m_sent, "reply", {"ask"}}, {m_inbox, "thanks", {"ask", "reply"}}},
         {"ask reply thanks"}},
        {"forged answers to mail that was received",
         {{m_inbox, "ask"}, {m_sent, "reply", {"ask"}}, {team, "forged", {"reply"}}},
         {"ask reply", "forged"}},
        {"and to mail that was sent", {{m_sent, "ask"}, {team, "forged", {"ask"}}}, {"ask", "forged"}},
        {"a forged beginning",
         {{team, "forged"}, {m_inbox, "ask", {"forged"}}, {m_sent, "reply", {"forged", "ask"}}},
         {"ask reply", "forged"}},
        {"answers after a forged one",
         {{m_inbox, "ask"},
          {team, "forged", {"ask"}},
          {m_sent, "reply", {"ask", "forged"}},
          {m_sent, "sorry", {"ask", "forged", "reply"}}},
         {"ask reply sorry", "forged"}},
        {"a forged end",
         {{m_sent, "ask"},
          {m_sent, "again", {"ask"}},
          {m_sent, "hello", {"ask", "again"}},
          {team, "forged", {"ask", "again", "hello"}}},
         {"again ask hello", "forged"}},
    };
    unsigned uid = 0;
    for (const auto& [what, mails, expected] : cases) {
        // Every order of reading is tried, starting from the sorted one so that next_permutation
        // passes through them all: three mails give 6 runs, four give 24.
        std::vector<std::size_t> order(mails.size());
        std::iota(order.begin(), order.end(), 0);
        do {
            // All runs share one database. The number keeps them apart: the first run stores "10
            // ask" as uid 10 and "10 reply" as uid 11, the next one begins at 20.
            const std::string run = std::to_string(uid += 10) + " ";
            std::string read;
            for (const std::size_t index : order) {
                // The binding is a copy, so the prefix put before the references doesn't pile up
                // in the table of cases from run to run.
                auto [folder, name, references] = mails[index];
                for (std::string& reference : references)
                    reference.insert(0, run);
                // The index in the table, not the place in the reading order, sets the uid and
                // with it the date. The permutation changes when a mail is read and never how old
                // it is.
                Store(folder, {{uid + static_cast<unsigned>(index), run + name, 1, references}});
                read += " " + name;
            }
            // The pattern is bound to the start of the subject, and the blank after the number
            // keeps run 10 from matching run 100. The prefix is then cut out again, so the rows
            // can be compared with the bare names of the table.
            EXPECT_EQ(Sql("select replace(group_concat(m_subject, ' '), '" + run +
                          "', '') from (select * from emailContentBean_t where m_subject like '" + run +
                          "%' order by m_subject) group by groupid order by 1"),
                      expected)
                << what << ", read as" << read;
        } while (std::ranges::next_permutation(order).found);
    }
}

// Where a mail came from and where it lies now may differ in scope. Answers must find it on both
// ways.
TEST_F(Intake, WhatIsMovedBetweenThePersonsFoldersAndOthersStaysInItsConversation) {
    const int team = AddFolderOfOthers("Team");
    // Moves just the link that lies in the folder "from". It works on the mail itself inside a
    // write instead of going through the writer's queue.
    const auto move = [&](const std::string& name, int from, int to) {
        const int id = IdOf(name);
        m_account.Write([&](auto& database) {
            auto mail = database.GetEMailContent(id);
            for (auto& link : EMailNS::BeanListT<EMailNS::CEMailFolderLinkBean>(mail->GetLinks()))
                if (link->folderId == from)
                    mail->MoveLocalLink(link, to, 100);
        });
    };
    Store(team, {{1, "ask", 1}});
    Store(m_inbox, {{1, "plan", 1}});
    move("ask", team, m_inbox);
    move("plan", m_inbox, team);
    // Both answers arrive in the team's folder. "ask" has left it for the inbox and still belongs
    // to its old conversation, and "plan" has come into it from the inbox and can be joined there.
    Store(team, {{2, "more", 1, {"ask"}}, {3, "change", 1, {"plan"}}});
    EXPECT_THAT(Conversations(), ElementsAre("ask more", "change plan"));
}

// As a scanner sends them. The server doesn't say which place each has got.
TEST_F(Intake, MailsOfOneMessageIdKeepApartWhenTheyAreMovedTheLaterFirst) {
    // The mails agree in message id, subject, sender and date. The server date is all that tells
    // them apart.
    const auto scan = [](unsigned uid, int date) {
        return Mail{.uid = uid,
                    .subject = "scan",
                    .header = {{"date", 1000}},
                    .record = {{"serverdate", 1'700'000'000 + date}}};
    };
    Store(m_inbox, {scan(1, 1), scan(2, 2)});
    // The records 1 and 2 now lie in the trash without a known uid there, until the folder is
    // read.
    Writer().AsyncMoveLinks({1, 2}, m_trash, {});
    // The copies come in reverse order. If each took the first free place, record 1 would get uid
    // 24. The server date leads uid 24, with date 2, to record 2 and uid 25 to record 1.
    Store(m_trash, {scan(24, 2), scan(25, 1)});
    EXPECT_THAT(Sql("select emailRecordId, emailUID from emailFolderLinkBean_t order by 1"),
                ElementsAre("1|25", "2|24"));
}

// A new device reads the latest mails first.
TEST_F(Intake, ALongConversationIsReadFromItsEndInTimeAlsoBesideAFolderOfOthers) {
    // A folder of others makes the intake distinguish scopes, and its cost must stay small for a
    // long conversation even so.
    AddFolderOfOthers("Team");
    std::vector<Mail> talk;
    // Each mail is older than all stored before it and names the same missing mail, so the
    // beginning of the conversation changes with each one.
    for (unsigned i = 1000; i > 0; --i)
        talk.push_back({i, std::to_string(i), 1, {"first"}});
    const std::clock_t begin = std::clock(); // a busy machine takes longer
    Store(m_inbox, talk);
    EXPECT_LT(std::clock() - begin, ProcessorTime(3));
    // The single row shows that all thousand mails share one conversation and that its counter has
    // kept up.
    EXPECT_THAT(Sql("select m_num from emailGroupBean_t"), ElementsAre("1000"));
}

// They would be thrown away with the stranger's mail.
TEST_F(Intake, NoMailMakesOneOfAllConversationsThatItNames) {
    // The three conversations exist before a mail names them all. It may join one and must not
    // merge them. It goes to "plan", the first that it names.
    Store(m_inbox, {{1, "plan", 1}, {2, "party", 1}, {3, "trip", 1}});
    Store(m_inbox, {{4, "stranger", 1, {"plan", "trip", "party", "unknown"}}});
    EXPECT_THAT(Conversations(), ElementsAre("party", "plan stranger", "trip"));
}

// "party" is older than "offer", but the stranger's mail names "offer" first and goes there. So
// the order of the references decides and not the age of the mails. The answer names the
// stranger's mail as well and follows it, without drawing "party" in.
TEST_F(Intake, AnAnswerToAStrangerWhoNamesAFriendsMailStaysWithTheStranger) {
    const std::vector<std::string> named{"offer", "party", "stranger"};
    Store(m_inbox, {{1, "party", 1}, {2, "offer", 1}, {3, "stranger", 1, {"offer", "party"}}});
    Store(m_sent, {{9, "answer", 1, named}});
    EXPECT_THAT(Conversations(), ElementsAre("answer offer stranger", "party"));
}

// A list's archive tells the ids of those from before the person came.
TEST_F(Intake, NoMailMakesOneOfAllConversationsWhoseFirstMailsAreMissing) {
    // Here the conversations hang on ids of mails that were never stored. The rule is the same as
    // for mails that are present: a shared missing ancestor joins one conversation and doesn't tie
    // several together.
    Store(m_inbox, {{1, "plan", 1, {"lost"}}, {2, "party", 1, {"gone"}}, {3, "trip", 1, {"away"}}});
    Store(m_inbox, {{4, "stranger", 1, {"lost", "away", "gone"}}});
    EXPECT_THAT(Conversations(), ElementsAre("party", "plan stranger", "trip"));
}

TEST_F(Intake, NoTwoMailsOfOneIdMakeOneOfTheConversationsThatTheyName) {
    // Added to a uid, this keeps the server date the same, so the two strangers' mails agree in id
    // and time and differ in what they name.
    constexpr unsigned kSameSecond = 100'000;
    Store(m_inbox, {{1, "plan", 1}, {2, "party", 1}});
    Store(m_inbox, {{3, "stranger", 1, {"plan"}}, {3 + kSameSecond, "stranger", 1, {"party"}}});
    // The second of the two goes with its twin to "plan", and its reference to "party" has no
    // effect. Otherwise a pair of mails could do what a single one may not.
    EXPECT_THAT(Conversations(), ElementsAre("party", "plan stranger stranger"));
}

// A new device reads the folders in any order, and an answer mostly before what it answers.
TEST_F(Intake, ConversationsAreTheSameInWhicheverOrderTheirMailsAreRead) {
    // Static, because a local struct can't use an ordinary local variable of the function in its
    // default values.
    static const std::string kOwnName = "its own name";
    struct told_t {
        std::string name; // in the order of their dates
        std::vector<std::string> references = {};
        std::string subject = kOwnName;
        bool isAtOnce = false; // in the same second as the one before
    };
    // Each case gives the mails in the order of their dates and the number of conversations that
    // must result, whatever the reading order. When a stranger names a, b and c, his mail joins
    // one of them, which leaves 3. The later cases give mails dates that contradict the
    // references. There a common subject, read without marks such as "Re:" or "AW:", supports the
    // reference, while a different or an empty subject leaves the mails apart.
    const std::tuple<const char*, std::vector<told_t>, std::size_t> cases[] = {
        {"all ancestors are named", {{"a"}, {"b", {"a"}}, {"c", {"a", "b"}}, {"d", {"a", "b", "c"}}}, 1},
        {"only the answered mail is named", {{"a"}, {"b", {"a"}}, {"c", {"b"}}, {"d", {"c"}}}, 1},
        {"by some programs", {{"a"}, {"b", {"a"}}, {"c", {"b"}}, {"d", {"b", "c"}}}, 1},
        {"the first are cut off", {{"a"}, {"b", {"a"}}, {"c", {"a", "b"}}, {"d", {"b", "c"}}}, 1},
        {"those in the middle are cut out", {{"a"}, {"b", {"a"}}, {"c", {"a", "b"}}, {"d", {"a", "c"}}}, 1},
        {"branches", {{"a"}, {"b", {"a"}}, {"c", {"a"}}, {"d", {"a", "c"}}}, 1},
        {"the first mail is gone", {{"b", {"a"}}, {"c", {"a"}}, {"d", {"a", "c"}}, {"e", {"a", "b"}}}, 1},
        {"a later mail is gone", {{"a"}, {"b", {"a"}}, {"d", {"a", "b", "c"}}, {"e", {"a", "b", "c"}}}, 1},
        {"answers to an individual mail",
         {{"a", {"qzt_each.a"}}, {"b", {"a"}}, {"c", {"qzt_each.a", "a"}}, {"d", {"a", "b"}}},
         1},
        {"a stranger names all", {{"a"}, {"b"}, {"c"}, {"stranger", {"a", "b", "c"}}}, 3},
        {"and is answered", {{"a"}, {"b"}, {"stranger", {"a", "b"}}, {"d", {"a", "b", "stranger"}}}, 2},
        {"a stranger names what others have answered",
         {{"b", {"a"}}, {"d", {"c"}}, {"f", {"e"}}, {"stranger", {"a", "c", "e"}}},
         3},
        {"and what is here", {{"a"}, {"c", {"b"}}, {"stranger", {"b", "a"}}}, 2},
        {"all mails of a stranger name an invented one",
         {{"a"}, {"b"}, {"stranger", {"x"}}, {"he again", {"a", "x"}}, {"and again", {"b", "x"}}},
         3},
        {"a stranger's mail has the id of a missing one", {{"a"}, {"c", {"b"}}, {"b", {"a"}}}, 2},
        {"and of several", {{"c", {"b"}}, {"d", {"b"}}, {"f", {"e"}}, {"b", {"e"}}}, 2},
        {"or of one that is here", {{"a"}, {"b"}, {"a", {"b"}}}, 2},
        {"which is answered later", {{"a"}, {"b"}, {"a", {"b"}}, {"c", {"a"}}}, 2},
        {"or of an answer", {{"a"}, {"b", {"a"}}, {"b"}, {"c", {"b"}}}, 1},
        {"or missing, and answered again", {{"a"}, {"c", {"b"}}, {"b", {"a"}}, {"d", {"b"}}}, 2},
        {"a mail, its copy and a machine's answer come in the same second",
         {{"a"}, {"b", {"a"}}, {"b", {"a"}, kOwnName, true}, {"c", {"b"}, kOwnName, true}},
         1},
        {"a mail comes after its answers", {{"c", {"b"}}, {"d", {"b"}}, {"b"}}, 1},
        {"which name all ancestors", {{"a"}, {"c", {"a", "b"}}, {"d", {"a", "b", "c"}}, {"b", {"a"}}}, 1},
        {"or only the mail that they answer",
         {{"a", {}, "Plan"}, {"c", {"b"}, "AW: Re: Plan"}, {"b", {"a"}, "RE: plan"}},
         1},
        {"or mark themselves as others do",
         {{"c", {"b"}, "RE : Plan"}, {"a", {}, "Plan"}, {"b", {"a"}, "\u56de\u590d\uff1aPlan"}},
         1},
        {"and the first mail is gone",
         {{"d", {"a"}, "Re: Plan"}, {"c", {"b"}, "Re: Plan"}, {"b", {"a"}, "Re: Plan"}},
         1},
        {"a server gives moved mails new dates",
         {{"d", {"c"}, "[Club] Re: Plan"},
          {"b", {"a"}, "[Club] Re: Plan"},
          {"c", {"b"}, "Re: [Club] Plan"},
          {"a", {}, "[Club] Plan"}},
         1},
        {"or turns them round",
         {{"d", {"c"}, "Re: Plan"}, {"c", {"b"}, "Re: Plan"}, {"b", {"a"}, "Re: Plan"}, {"a", {}, "Plan"}},
         1},
        {"a stranger's late mail has the subject of one conversation",
         {{"a", {}, "Party"}, {"c", {"b"}, "Re: Plan"}, {"b", {"a"}, "Re: Plan"}},
         2},
        {"and he has answered the other one with it",
         {{"a", {}, "Party"}, {"x", {"a"}, "Re: Plan"}, {"c", {"b"}, "Re: Plan"}, {"b", {"x"}, "Re: Plan"}},
         2},
        {"no conversation has any", {{"a", {}, ""}, {"c", {"b"}, "Re:"}, {"b", {"a"}, "Re:"}}, 2},
    };
    // The runs below use up fewer than 20000 uids, so adding this number can't meet the uid of
    // another run.
    constexpr unsigned kSameSecond = 100'000;
    const int team = AddFolderOfOthers("Team");
    unsigned uid = 0;
    for (const auto& [what, mails, count] : cases) {
        std::vector<std::size_t> order(mails.size());
        std::iota(order.begin(), order.end(), 0);
        do {
            // Each order is read twice: from the inbox in one batch, and from a folder of others
            // with each mail stored alone. The results must not depend on where a batch ends.
            for (const int folder : {m_inbox, team}) {
                const std::string run = std::to_string(uid += 10) + " ";
                std::string read;
                std::vector<Mail> batch;
                for (const std::size_t index : order) {
                    auto [name, references, subject, isAtOnce] = mails[index];
                    for (std::string& reference : references)
                        reference.insert(0, run);
                    unsigned place = uid + static_cast<unsigned>(index);
                    // Steps back to the last mail with a second of its own. For the mail at index
                    // 3, with 2 and 3 marked, the result is uid + 3 + 2 * 99999, which is uid + 1
                    // + 200000. That has the second of index 1 and is still a uid of its own. The
                    // first mail of a case must not be marked, or the index would run below zero.
                    for (std::size_t i = index; mails[i].isAtOnce; --i)
                        place += kSameSecond - 1;
                    batch.push_back({place, run + name, 1, references});
                    // A subject of its own goes into the header and leaves the message id as it
                    // is, so the references still find the mail.
                    if (subject != kOwnName)
                        batch.back().header = {{"subject", subject}};
                    read += " " + name;
                    // The exchange leaves the batch empty, so nothing is left over for the Store
                    // after the loop.
                    if (folder == team) // one by one
                        Store(folder, std::exchange(batch, {}));
                }
                Store(folder, batch);
                // Selects by message id and not by subject, because the mails with their own
                // subject lack the run's number there.
                EXPECT_THAT(
                    Sql("select count(distinct groupid) from emailContentBean_t where m_messageID like '" +
                        run + "%'"),
                    ElementsAre(std::to_string(count)))
                    << what << ", read as" << read;
            }
        } while (std::ranges::next_permutation(order).found);
    }
}

// It may be open, and its page knows only the former number.
TEST_F(Intake, AConversationIsStillFoundOnceALaterMailHasSortedItAnew) {
    // Throws if no mail has the id, so a wrong id can't pass as group 0.
    const auto groupOf = [&](const std::string& id) {
        return std::stoi(
            Sql("select groupid from emailContentBean_t where m_messageID = '" + id + "'").at(0));
    };
    // Asks for a conversation by a number that is no longer in use and expects the one that now
    // holds the mail. The last check makes sure that the number has really changed, since the test
    // would prove nothing otherwise.
    const auto expectFound = [&](int former, const std::string& id) {
        const auto group = m_account.Services().EMailGroupManager()->GetGroup(former);
        ASSERT_TRUE(group) << id;
        EXPECT_EQ(group->GetGroupId(), groupOf(id));
        EXPECT_NE(group->GetGroupId(), former);
    };
    Store(m_inbox, {{3, "plan", 1, {"idea"}}});
    const int plan = groupOf("plan");
    // "quick answer" is dated before the mail that it answers, and "idea" is the missing
    // beginning. Each of them gives the conversation another number, and the first number must
    // lead to it through both changes.
    for (const Mail& later : {Mail{2, "quick answer", 1, {"plan"}}, Mail{1, "idea", 1}}) {
        Store(m_inbox, {later});
        expectFound(plan, "plan");
    }
    // A stranger has sent an unread one with the id of a mail that was answered elsewhere.
    Store(m_inbox, {{11, "party", 1}, {13, "forged", 0, {"party"}}});
    const int party = groupOf("party");
    // This answer is dated between "party" and "forged", so it can't have answered the mail that
    // came after it. Sorting the mails anew parts "forged" from "party", and the old number must
    // lead to the conversation of "party".
    Store(m_inbox, {{12, "its answer", 1, {"forged"}}});
    EXPECT_NE(groupOf("forged"), groupOf("party"));
    expectFound(party, "party");
}

// A program files what it has sent when all of it has gone out.
TEST_F(Intake, AMachinesAnswerBelongsToTheSentMailThatIsFiledAfterIt) {
    // The dates follow the filing: "absent" has 2 and the "reply" that it answers has 3. A
    // reference to a later mail must therefore still connect them.
    const Mail answer{2, "absent", 1, {"reply"}}, reply{3, "reply", 1, {"ask"}};
    Store(m_inbox, {{1, "ask", 1}});
    Store(m_inbox, {answer});
    Store(m_sent, {reply});
    EXPECT_THAT(Conversations(), ElementsAre("absent ask reply"));
    const Mail later{12, "away", 1, {"again"}}, again{13, "again", 1, {"ask"}};
    // The second round reads the folders the other way round, with the sent mail before the
    // machine's answer. All five mails end in one conversation.
    Store(m_sent, {again});
    Store(m_inbox, {later});
    EXPECT_THAT(Conversations(), ElementsAre("absent again ask away reply"));
}

TEST_F(Intake, AMailThatNamesAllOfALongConversationAndAnotherOneIsStoredInTime) {
    // The first batch has 999 mails: "other" alone, and 998 that belong to "first". The stranger's
    // mail is the thousandth and names them all.
    constexpr unsigned kCount = 1000;
    std::vector<Mail> talk{{1, "first", 1}, {2, "other", 1}};
    std::vector<std::string> references{"first"};
    for (unsigned i = 3; i < kCount; ++i) {
        talk.push_back({i, std::to_string(i), 1, {"first"}});
        references.push_back(std::to_string(i));
    }
    Store(m_inbox, talk);
    references.push_back("other");
    const std::clock_t begin = std::clock(); // a busy machine takes longer
    Store(m_inbox, {{kCount, "stranger", 1, references}});
    EXPECT_LT(std::clock() - begin, ProcessorTime(2));
    // "other" stays alone, and the long conversation has 998 mails and the stranger's, which makes
    // 999.
    EXPECT_THAT(Sql("select count(*) from emailContentBean_t group by groupid order by 1"),
                ElementsAre("1", std::to_string(kCount - 1)));
}

// Mails name only some of their ancestors, and come in any order and any batches.
TEST_F(Intake, ConversationsAreTheConnectedMailsOfARandomForest) {
    // Builds trees of mails whose right grouping is known beforehand, and compares it with what
    // the intake finds after reading them in random order.
    constexpr unsigned kCount = 600;
    // The fixed seed makes each run build the same forest, so a failure can be repeated.
    std::mt19937 random(14);
    std::vector<Mail> mails;
    std::vector<unsigned> root(kCount);
    for (unsigned i = 0; i < kCount; ++i) {
        Mail& mail = mails.emplace_back(Mail{i + 1, std::to_string(i), static_cast<int>(random() % 2 * 5)});
        // The first mail and about one in eight others begin a conversation. The rest answer an
        // earlier one, so a parent has a lower index than its children and an older date.
        const unsigned parent = i == 0 || random() % 8 == 0 ? i : random() % i;
        root[i] = parent == i ? i : root[parent];
        if (parent == i)
            continue;
        // A mail starts from what its parent names, which may already be cut, and adds the parent.
        // The erase then drops a random number from the front and keeps at least the last one.
        // With 3 references and a remainder of 1, one is dropped and two stay. The parent is never
        // lost, so the tree remains connected.
        mail.references = mails[parent].references;
        mail.references.push_back(std::to_string(parent));
        mail.references.erase(mail.references.begin(),
                              mail.references.end() - 1 - random() % mail.references.size());
    }
    // Must come after the loop above, which finds parents by their index in the vector.
    std::ranges::shuffle(mails, random);
    for (auto batch = mails.begin(); batch != mails.end(); batch += 100)
        Store(m_inbox, {batch, batch + 100});

    Rows expected;
    for (unsigned i = 0; i < kCount; ++i)
        expected.push_back(std::to_string(root[i]));
    // The root of a tree has its lowest number, so the smallest subject in a conversation names
    // the tree. Adding 0 compares the subjects as numbers, because as text "10" would come before
    // "9".
    EXPECT_EQ(Sql("select (select min(m_subject + 0) from emailContentBean_t where groupid = m.groupid) "
                  "from emailContentBean_t m order by m_subject + 0"),
              expected);
}

TEST_F(Intake, TellsAMailsTextFromItsFiles) {
    // The upper case in "TEXT/HTML" checks that types are compared without regard to case.
    const Json plain = Part("p", "text/plain"), html = Part("h", "TEXT/HTML"),
               picture = Part("i", "image/png"), more = Part("m", "text/plain");
    // Some mails give a file's name in the content type and not in the disposition. Both must mark
    // the part as a file.
    const Json typeWithName = Json::object{{"mime", "text/plain"}, {"name", "notes.txt"}};
    // A part that has a file name and is still marked to be shown in the mail. It must count as
    // text going on and not as an attachment.
    Json::object inlineFile = File("h.html");
    inlineFile.emplace("content-disposition.inline", 1);
    // In "1|i01,c10,f00,p41" the mail has one attachment. Part i is a file (0) shown inline (1), c
    // a calendar (1), f a plain file, and p another form of the chosen text (4). Type 3 stands for
    // a text that goes on in a further part, so "h331" is part h3 of type 3, inline. Inline
    // pictures and calendars without a file name don't raise the count.
    const std::tuple<Json, std::string, std::string> cases[] = {
        // The text's part; the count of attachments, and each other part with its type and inline flag.
        {plain, "p", "0|"},
        {Multipart("alternative", {plain, html}), "h", "0|p41"},
        {Multipart("alternative", {plain, Part("a", "text/x-amp-html"), html}), "h", "0|p41"},
        {Multipart("alternative", {plain, Part("a", "text/vnd.google.email-reaction+json"), html}), "h",
         "0|p41"},
        {Multipart("mixed", {plain, html}), "p", "0|h31"},
        {Multipart("mixed", {plain, Part("r", "text/html", File("report.html"))}), "p", "1|r00"},
        {Multipart("mixed", {Part("n", "text/plain", File("notes.txt"))}), "", "1|n00"},
        {Multipart("mixed", {Part("n", "text/plain", {{"content-type", typeWithName}})}), "n", "1|n00"},
        {Part("n", "text/plain", File("notes.txt")), "n", "1|n00"},
        // Any text can be read as it stands. One of a rare type stays a file for programs that know it.
        {Part("r", "text/markdown"), "r", "1|r00"},
        {Multipart("mixed", {Part("f", "application/pdf"), Part("r", "text/enriched")}), "r", "2|f00,r00"},
        {Multipart("mixed", {Part("r", "text/markdown"), more}), "m", "1|r00"},
        {Part("r", "text/csv", File("report.csv")), "", "1|r00"},
        {Part("c", "text/calendar"), "", "0|c10"},
        {Multipart("mixed", {plain, Part("c", "text/calendar", File("tasks.ics"))}), "p", "1|c10,c-file00"},
        {Multipart("mixed", {Multipart("alternative", {plain, Multipart("related", {html, picture}),
                                                       Part("c", "text/calendar")}),
                             Part("f", "application/pdf")}),
         "h", "1|i01,c10,f00,p41"},
        // Texts that go on in further parts.
        {Multipart("mixed", {plain, Part("i", "image/png", {{"content-disposition.inline", 1}}), more}), "p",
         "0|i01,m31"},
        {Multipart("mixed", {plain, Part("i", "image/heic", {{"content-disposition.inline", 1}}), more}), "p",
         "1|i00,m31"},
        {Multipart("mixed", {plain, Part("i", "image/svg+xml", {{"content-disposition.inline", 1}}), more}),
         "p", "1|i00,m31"},
        {Multipart("alternative",
                   {plain, Multipart("mixed", {html, Part("f", "application/pdf"), Part("m", "text/html")})}),
         "h", "1|f00,m31"},
        {Multipart("mixed", {Multipart("alternative", {plain, html}), more}), "h", "0|m31,p41"},
        {Multipart("mixed", {plain, Part("l", "text/plain", {{"length", 2'000'000}})}), "p", "1|l00"},
        // Of several forms the last one counts, but no file.
        {Multipart("alternative", {plain, html, Part("h2", "text/html")}), "h2", "1|h00"},
        {Multipart("alternative", {plain, more}), "m", "1|p00"},
        {Multipart("alternative", {plain, html, more}), "h", "1|m00"},
        {Multipart("alternative", {plain, html, Part("e", "text/html", {{"length", 2}})}), "h", "1|e00"},
        {Multipart("alternative", {plain, html, Part("r", "text/html", File("report.html"))}), "h", "1|r00"},
        {Multipart("alternative", {plain, Part("r", "text/html", File("report.html"))}), "r", "0|p41"},
        {Multipart("alternative", {plain, html,
                                   Multipart("mixed", {Part("h2", "text/html"), Part("f", "application/pdf"),
                                                       Part("h3", "text/html")})}),
         "h2", "1|f00,h331"},
        {Json(), "", "0|"},
        // A company's warning stands above whatever a stranger has sent.
        {Multipart("mixed",
                   {more, Multipart("alternative", {plain, Part("r", "text/html", File("r.html"))})}),
         "m", "0|r31"},
        {Multipart("mixed", {more, Multipart("related", {plain, Multipart("alternative", {picture, html})})}),
         "m", "0|p31,i01,h31"},
        {Multipart("mixed", {more, Multipart("related", {picture, html})}), "m", "0|i01,h31"},
        {Multipart("mixed", {more, Part("h", "text/html", inlineFile)}), "m", "0|h31"},
    };
    unsigned uid = 0;
    for (const auto& [body, text, parts] : cases) {
        SCOPED_TRACE(body.dump());
        Store(m_inbox, {{.uid = ++uid, .record = {{"body", body}}}});
        // Reads the mail with the highest contentid, which is the one just stored. A mail without
        // a text has m_hastext 0 and no text row, which gives an empty second column.
        EXPECT_THAT(
            Sql("select m_hastext, (select m_partId from emailTextPartBean_t where contentid = m.contentid), "
                "attach_count, (select group_concat(m_partId || beantype || m_inline) "
                "from emailAttachmentPartBean_t where contentid = m.contentid) "
                "from emailContentBean_t m order by contentid desc limit 1"),
            ElementsAre((text.empty() ? "0|" : "1|") + text + "|" + parts));
    }
}

TEST_F(Intake, FetchesTheRareTextThatAFormerReleaseTookForAFile) {
    // The markdown part is listed both as the mail's text and as a file. The PDF of the second
    // mail must not be taken for a text that is missing.
    Store(m_inbox, {{.uid = 1, .subject = "rare", .record = {{"body", Part("r", "text/markdown")}}},
                    {.uid = 2, .record = {{"body", Part("f", "application/pdf")}}}});
    const int mailId = IdOf("rare");
    // Brings the rows into the state in which the rare text is known as a file alone.
    Sql("delete from emailTextPartBean_t");
    Sql("update emailContentBean_t set m_hastext = 0");
    // Asked twice, because the text stays missing until it has been fetched. The second search
    // must name the mail again without adding another row.
    for (int i = 0; i < 2; ++i) {
        std::vector<int> missing;
        Writer().ASyncFindMissingTexts([&](const auto& ids) { missing = ids; });
        // The callback fills a local vector by reference, so it has to have run before the vector
        // is checked and destroyed.
        Settle();
        EXPECT_THAT(missing, ElementsAre(mailId));
    }
    // One row has been made anew from what is stored of the file, with its type and length.
    EXPECT_THAT(Sql("select m_partId, m_mimeType, m_len from emailTextPartBean_t"),
                ElementsAre("r|text/markdown|10"));
}

// A company's warnings may stand above and below them.
TEST_F(Intake, CountlessTextsOfAStrangerHideNoneAroundThem) {
    // The 250 numbered parts are more than the intake keeps as texts. Parts at the end must not
    // fall victim to that limit.
    Json::array parts{Part("above", "text/plain")};
    for (int i = 0; i < 250; ++i)
        parts.push_back(Part(std::to_string(i), "text/plain"));
    parts.push_back(Multipart("alternative", {Part("p", "text/plain"), Part("h", "text/html")}));
    parts.push_back(Part("below", "text/plain"));
    Store(m_inbox, {{.uid = 1, .record = {{"body", Multipart("mixed", parts)}}}});
    // The first text remains the mail's own text, and what follows is attached to it.
    EXPECT_THAT(Sql("select m_partId from emailTextPartBean_t"), ElementsAre("above"));
    // Compared as text, names such as "249" lie below '9999', so the query passes over the
    // numbered parts. "below" and "h" are kept as further texts of type 3. The plain form "p"
    // beside "h" has no row.
    EXPECT_THAT(
        Sql("select m_partId, beantype from emailAttachmentPartBean_t where m_partId > '9999' order by 1"),
        ElementsAre("below|3", "h|3"));
}

// Of 28 calendar parts the mail gets 10 as calendars, type 1. The other 18 are kept as ordinary
// files, type 0, so nothing is lost.
TEST_F(Intake, AMailFillsNoCalendar) {
    Json::array parts{Part("1", "text/plain")};
    for (int i = 2; i < 30; ++i)
        parts.push_back(Part(std::to_string(i), "text/calendar"));
    Store(m_inbox, {{.uid = 1, .record = {{"body", Multipart("mixed", parts)}}}});
    EXPECT_THAT(Sql("select beantype, count(*) from emailAttachmentPartBean_t group by 1 order by 1"),
                ElementsAre("0|18", "1|10"));
}

TEST_F(Intake, GivesEachFileAPlaceOfItsOwn) {
    // The name comes with quotation marks, which must not end up in the file's name.
    Json::object header = File("\"a.pdf\"");
    header.insert({{"content-id", "same"},
                   {"length", 1001},
                   {"content-transfer-encoding", Json::object{{"encoding", "BASE64"}}}});
    Store(m_inbox,
          {{.uid = 1,
            .record = {{"body", Multipart("mixed", {Part("1", "a/b", header), Part("2", "a/b", header)})}}}});
    // Both parts have the same content id, and the second path gets an ending so that one file
    // doesn't overwrite the other. The key is made of contentid and part id. Of 1001 characters in
    // Base64 three quarters are data, rounded down to 750.
    EXPECT_THAT(Sql("select m_key, m_fileName, m_len, localpath from emailAttachmentPartBean_t"),
                ElementsAre("1_1|a.pdf|750|1.same", "1_2|a.pdf|750|1.same.2"));
}

TEST_F(Intake, KeepsTheContentsOfASentMailAndMergesTheServersCopyIntoIt) {
    // Builds the same structure with or without contents. The local mail carries its text and
    // picture, while the server's listing names the parts without them.
    const auto body = [](const Json& text, const Json& picture, Json::object header) {
        header["content-id"] = "pic";
        return Json::object{{"body", Multipart("mixed", {Part("1", "text/html", {}, text),
                                                         Part("2", "image/png", header, picture)})}};
    };
    const Json::object marker{{"x-zorvan-guid", "guid"}, {"from", Address("me@example.org")}, {"date", 1000}};
    StoreAsSent(
        {.subject = "sent", .header = marker, .record = body("Hello <img src=\"cid:pic\">", "PNG", {})},
        "guid");
    // A sent mail is read from the start and has uid 0 while no server copy is known. The picture
    // that the text shows by its cid doesn't count as an attachment.
    EXPECT_THAT(Sql("select m_readed, trim(m_summary), attach_count, emailUID from emailContentBean_t, "
                    "emailFolderLinkBean_t"),
                ElementsAre("1|Hello|0|0"));
    std::string name;
    boost::shared_ptr<std::string> bytes;
    // The picture isn't at once there to be read, so the test waits for it. It was sent without a
    // name and gets one with the ending of its type.
    ASSERT_TRUE(ZQ::Testing::WaitFor(
        [&] { return m_account.Services().EMailAttachmentSystemManager()->Get("1.pic", name, bytes); }));
    EXPECT_EQ(name + ":" + *bytes, "noname.png:PNG");

    Mail copy{
        .uid = 40, .subject = "sent", .flags = 5, .header = marker, .record = body({}, {}, {{"length", 99}})};
    // merge adds the server's ids beside the body. It replaces no key that the record already has.
    copy.record.merge(Gmail("77", "thread"));
    Store(m_inbox, {copy});
    Store(m_sent, {copy});
    // The server's id takes the place of the local one, and flags, server date and thread come
    // from the copy as well. A single row shows that neither folder has made a second mail.
    EXPECT_THAT(Sql("select uniqueId, m_flags, serverdate, m_threadId from emailContentBean_t "
                    "join emailGroupBean_t using (groupid)"),
                ElementsAre("77|5|1700000040|thread"));
    // The link in Sent, which had uid 0, now has 40, and the inbox has a link of its own to the
    // same mail.
    EXPECT_THAT(Sql("select folderId, emailUID from emailFolderLinkBean_t order by 1"),
                ElementsAre("1|40", "2|40"));
    // The picture keeps its one row and takes over the length that the server gives.
    EXPECT_THAT(Sql("select m_len from emailAttachmentPartBean_t"), ElementsAre("99"));
}

// It may be open by then, and would be gone from sight.
TEST_F(Intake, ASentMailStaysInItsConversationWhenTheServerTellsItsOwn) {
    // Each mail uses its subject as its marker too, so it can be matched with the local mail of
    // that name.
    const auto onServer = [](unsigned uid, const std::string& subject, const std::string& thread) {
        Mail mail{.uid = uid, .subject = subject, .header = {{"x-zorvan-guid", subject}}};
        mail.record = Gmail(std::to_string(uid), thread);
        return mail;
    };
    const auto places = [this] {
        return Sql("select m_subject, groupid from emailContentBean_t order by 1");
    };
    Store(m_inbox, {onServer(1, "question", "asked")});
    // Both answers are placed by their reference, as no server thread is known for them yet.
    for (const char* answer : {"answer", "parted"})
        StoreAsSent({.subject = answer, .references = {"question"}, .header = {{"x-zorvan-guid", answer}}},
                    answer);
    StoreAsSent({.subject = "letter", .header = {{"x-zorvan-guid", "letter"}}}, "letter");
    EXPECT_THAT(Conversations(), ElementsAre("answer parted question", "letter"));

    const Rows before = places();
    // "answer" is confirmed in the thread that it already has, and "letter" gets a thread for the
    // first time. Neither may change its groupid, which is why the numbers are compared and not
    // just the grouping.
    Store(m_sent, {onServer(2, "answer", "asked"), onServer(3, "letter", "written")});
    EXPECT_EQ(places(), before);
    // Here the server contradicts the guess made from the reference, and its word counts: "parted"
    // leaves, and the counter of "asked" falls to 2.
    Store(m_sent, {onServer(4, "parted", "another")});
    EXPECT_THAT(Conversations(), ElementsAre("answer question", "letter", "parted"));
    EXPECT_THAT(Sql("select m_threadId, m_num from emailGroupBean_t order by 1"),
                ElementsAre("another|1", "asked|2", "written|1"));
}

// The reverse order of the merge above. The local mail finds the server's copy, keeps its uid 40
// and adds no second link with uid 0.
TEST_F(Intake, ASentMailStandsOnceAlsoWhenTheServersCopyComesFirst) {
    const Json::object marker{{"x-zorvan-guid", "guid"}};
    Store(m_sent, {{.uid = 40, .subject = "sent", .header = marker}});
    StoreAsSent({.subject = "sent", .header = marker}, "guid");
    EXPECT_THAT(Sql("select folderId, emailUID from emailFolderLinkBean_t"), ElementsAre("2|40"));
}

// The server may file what each recipient has got of a mail that was sent individually.
TEST_F(Intake, CopiesOfAnIndividualMailInSentAreOneMailToAll) {
    unsigned uid = 0;
    // The insert doesn't replace keys that the caller has given, so a test can set another "from".
    const auto copy = [&](const std::string& id, const std::string& to, Json::object header = {}) {
        header.insert({{"x-zorvan-guid", id},
                       {"from", Address("ME@example.org")},
                       {"to", Json::array{Address(to + "@example.org")}}});
        return Mail{.uid = ++uid, .subject = id, .header = header};
    };
    const Json::object withCc{{"cc", Json::array{Address("carl@example.org")}}};
    // Copies are recognised within a batch and across batches. Dan comes twice and is listed once.
    Store(m_sent, {copy("one", "bob"), copy("one", "dan")});
    Store(m_sent, {copy("one", "eva"), copy("one", "dan")});
    Store(m_inbox, {copy("one", "forged")});
    // The rest must add no recipients: a copy in the inbox, one from another sender, mails with a
    // Cc, which weren't sent individually, and a copy that names the recipient of a local mail
    // differently.
    Store(m_sent, {copy("two", "bob"), copy("two", "dan", {{"from", Address("ann@example.org")}})});
    Store(m_sent, {copy("three", "bob", withCc), copy("three", "dan", withCc)});
    StoreAsSent({.subject = "four", .header = copy("four", "bob").header}, "four");
    Store(m_sent, {copy("four", "bob.lee")}); // as the server calls him
    // The reference "qzt_each.one" appears just on the mail whose recipients were gathered from
    // several copies. The grouping by contentid gives one row per mail, so copies that became a
    // mail of their own would show.
    EXPECT_THAT(Sql("select m_subject, m_references, (select group_concat(json_extract(value, '$.address')) "
                    "from json_each(m_to)) from emailContentBean_t join emailFolderLinkBean_t on contentid = "
                    "emailRecordId where folderId = 2 group by contentid"),
                ElementsAre("one|qzt_each.one|bob@example.org,dan@example.org,eva@example.org",
                            "two||bob@example.org", "three||bob@example.org", "four||bob@example.org"));
}

// The mail has two links with flags of their own. It counts as read when both copies are read,
// while the bit 4 is taken over from Sent at once.
TEST_F(Intake, AMailToOneselfIsUnreadUntilTheCopyThatCameBackIsRead) {
    const Json::object marker{{"x-zorvan-guid", "guid"}, {"from", Address("me@example.org")}, {"date", 1000}};
    const auto copy = [&](unsigned uid, int flags) {
        return Mail{.uid = uid, .subject = "note", .flags = flags, .header = marker};
    };
    const auto sync = [this](int folder, int uid, int flags) {
        Writer().ASyncEMailFlags(folder, ListOf({Json::object{{"uid", uid}, {"flag", flags}}}), {});
        return Sql("select m_flags from emailContentBean_t");
    };
    StoreAsSent({.subject = "note", .header = marker}, "guid");
    Store(m_inbox, {copy(1, 0)});
    Store(m_sent, {copy(2, 1)});
    // Sent says read and the inbox doesn't, so the result is 0. Then 5 from Sent adds 4 and still
    // no read mark. Once the inbox says 5 as well, the result is 5.
    EXPECT_THAT(sync(m_sent, 2, 1), ElementsAre("0"));
    EXPECT_THAT(sync(m_sent, 2, 5), ElementsAre("4"));
    EXPECT_THAT(sync(m_inbox, 1, 5), ElementsAre("5"));

    sync(m_inbox, 1, 0);
    // With the unread copy gone, the one in Sent decides alone, and the mail is read again.
    Writer().AsyncMailsGone(m_inbox, 0, {1}, {}); // unread, by the phone
    EXPECT_THAT(Sql("select m_flags from emailContentBean_t"), ElementsAre("1"));
}

TEST_F(Intake, AMarkerThatWasCopiedOrMadeUpHidesNoMail) {
    const auto marked = [](const std::string& marker) {
        return Json::object{{"x-zorvan-guid", marker}, {"date", 1000}};
    };
    StoreAsSent({.subject = "sent", .header = marked("guid")}, "guid");
    // "bounce" carries the marker of the sent mail but has another id and subject. "hostile" uses
    // "1.3" as its marker, which is the uniqueId that the third mail gets from folder and uid. If
    // the marker were taken as it is, "next" would seem to be there already.
    Store(m_inbox, {{.uid = 1, .subject = "bounce", .header = marked("guid")},
                    {.uid = 2, .subject = "hostile", .header = marked(std::to_string(m_inbox) + ".3")},
                    {.uid = 3, .subject = "next"}});
    // A server may give the mail an id of its own, and a list another subject.
    Mail filed{.uid = 4, .subject = "sent", .header = marked("guid")}, listed = filed;
    // Each copy departs in one respect, the id or the subject, and agrees in the other. That is
    // enough for both to be taken for the sent mail.
    filed.header["message-id"] = "rewritten";
    listed.header["subject"] = "[list] sent";
    Store(m_sent, {filed});
    Store(m_inbox, {listed});
    EXPECT_THAT(Sql("select folderId, emailUID, m_subject from emailFolderLinkBean_t "
                    "join emailContentBean_t on contentid = emailRecordId order by 1, 2"),
                ElementsAre("1|1|bounce", "1|2|hostile", "1|3|next", "1|4|sent", "2|4|sent"));
}

// Who has got a mail can send it back with all its ids.
TEST_F(Intake, OnlyARealCopyIsTheMailThatWasSent) {
    const Json::object own{{"from", Address("me@example.org")}, {"date", 1000}};
    // The caller's "from" or "date" stays, because the insert skips keys that exist. This lets a
    // case change a single trait of a true copy.
    const auto with = [&](Json::object header, int length, const char* charset = "utf-8") {
        header.insert(own.begin(), own.end());
        const Json type = Json::object{{"mime", "text/plain"}, {"charset", charset}};
        const auto text = Part("1", "text/plain", {{"length", length}, {"content-type", type}});
        return Mail{.subject = "offer", .header = header, .record = {{"body", text}}};
    };
    // The number says how many mails the pair must make: one for a true copy, two as soon as
    // sender, date, length or charset differ.
    const std::pair<Mail, std::string> cases[] = {
        {with({}, 10), "1"}, // a mail to oneself
        {with({{"from", Address("mallory@example.org", "Me")}}, 10), "2"},
        {with({{"date", 1001}}, 10), "2"},
        {with({}, 11), "2"},
        {with({}, 10, "utf-16le"), "2"}, // in which the real words would be read
    };
    int uid = 0;
    for (const bool isSentFirst : {true, false}) {
        // Taken by value, because the loop gives the copy ids and a uid, and the table is needed
        // again for the second order.
        for (auto [copy, count] : cases) {
            SCOPED_TRACE(copy.to_json().dump());
            Mail sent = with({}, 10);
            const std::string id = std::to_string(uid);
            // Both mails get the same marker and message id, so nothing but the changed trait can
            // tell them apart. The uids differ and find the pair later.
            for (Mail* mail : {&copy, &sent}) {
                mail->uid = ++uid;
                mail->header["x-zorvan-guid"] = "guid" + id;
                mail->header["message-id"] = "qzt_" + id + "@zorvan.local";
            }
            Store(isSentFirst ? m_sent : m_inbox, {isSentFirst ? sent : copy});
            Store(isSentFirst ? m_inbox : m_sent, {isSentFirst ? copy : sent});
            // The two uids just used are the highest, so "greater than uid - 2" picks this pair
            // alone.
            EXPECT_THAT(
                Sql("select count(distinct emailRecordId) from emailFolderLinkBean_t where emailUID > " +
                    std::to_string(uid - 2)),
                ElementsAre(count));
            // Whichever came first, the mail in Sent must show the person's own address and date,
            // and never those of the other one.
            EXPECT_THAT(Sql("select m_date || m_from from emailFolderLinkBean_t join emailContentBean_t on "
                            "contentid = emailRecordId where folderId = " +
                            std::to_string(m_sent) + " order by emailUID desc limit 1"),
                        ElementsAre(R"(1000{"address": "me@example.org", "title": ""})"));
        }
    }
}

// It may have come back before the Sent folder was read, as on a second computer.
TEST_F(Intake, WhatThePersonHasSentIsTakenFromSentAlone) {
    const auto with = [](unsigned uid, const std::string& subject, const std::string& to, bool hasFile) {
        const auto text = Part("1", "text/plain", {{"length", 10}}),
                   file = Part("2", "application/pdf", {{"filename", "terms.pdf"}, {"length", 10}});
        // The uids 2 and 3 both give 1, so the mails of a pair share their marker and message id.
        const std::string id = std::to_string(uid / 2);
        return Mail{.uid = uid,
                    .subject = subject,
                    .header = {{"x-zorvan-guid", "guid" + id},
                               {"message-id", "qzt_" + id + "@zorvan.local"},
                               {"date", 1000},
                               {"to", Json::array{Address(to)}}},
                    .record = {{"body", hasFile ? Multipart("mixed", {text, file}) : text}}};
    };
    const std::tuple<const char*, const char*, bool, int> cases[] = {
        {"offer", "robin@example.org", false, 1},
        {"deal", "robin@example.org", false, 2},
        {"offer", "robin@evil.example", false, 2},
        {"offer", "robin@example.org", true, 1}};
    unsigned uid = 0;
    for (const auto& [subject, to, hasFile, count] : cases) {
        SCOPED_TRACE(std::string(subject) + to);
        uid += 2;
        Store(m_inbox, {with(uid, subject, to, hasFile)});
        Store(m_sent, {with(uid + 1, "offer", "robin@example.org", hasFile)});
        // Each pair has higher uids than those before it, so the condition leaves out the earlier
        // pairs.
        EXPECT_THAT(Sql("select count(distinct emailRecordId) from emailFolderLinkBean_t where emailUID >= " +
                        std::to_string(uid)),
                    ElementsAre(std::to_string(count)));
    }
}

// Who has got a mail, too, can send another text with its ids. The newest mail is read first.
TEST_F(Intake, AForgeryOfAReceivedMailHidesItNot) {
    // The mails agree in all but the uid and the server date that follows from it.
    const auto mail = [](unsigned uid) {
        return Mail{.uid = uid, .subject = "offer", .header = {{"x-zorvan-guid", "guid"}, {"date", 1000}}};
    };
    Store(m_inbox, {mail(2)});
    Store(m_inbox, {mail(1)});
    const int filed = m_account.AddFolder("Lists", folder_normal);
    Store(filed, {mail(1)}); // a copy keeps the time of its arrival
    constexpr unsigned kSameSecond = 100'000;
    // Has the second of uid 1 but lies in the same folder under another uid. Within one folder
    // that is a second mail and no copy, so it gets a row of its own.
    Store(m_inbox, {mail(1 + kSameSecond)});
    // The rows are in the order of storing: uid 2 has one link, uid 1 has two with its copy in
    // Lists, and the last one has a single link.
    EXPECT_THAT(Sql("select count(*) from emailFolderLinkBean_t group by emailRecordId"),
                ElementsAre("1", "2", "1"));
}

// On a server that doesn't say which place each has got.
TEST_F(Intake, AStrangersMailTakesNoPlaceOfOneThatIsOnItsWay) {
    const int filed = m_account.AddFolder("Projects", folder_normal);
    const auto from = [](unsigned uid, const std::string& sender) {
        return Mail{.uid = uid, .subject = "plan", .header = {{"from", Address(sender)}, {"date", 1000}}};
    };
    Store(m_inbox, {from(1, "eva@example.org")});
    // The link now waits in the new folder for its uid. The next mails read there are candidates
    // for it.
    Writer().AsyncMoveLinks({1}, filed, {});
    // The other sender's mail comes first and has the same id and date, but it must not take the
    // waiting place. It becomes a mail of its own, and uid 8 goes to Eva's moved mail.
    Store(filed, {from(7, "mallory@evil.example"), from(8, "eva@example.org")});
    EXPECT_THAT(Sql("select emailUID, json_extract(m_from, '$.address') from emailFolderLinkBean_t join "
                    "emailContentBean_t on contentid = emailRecordId order by 1"),
                ElementsAre("7|mallory@evil.example", "8|eva@example.org"));
}

// One of them lies in a second folder, too. The other was never seen.
TEST_F(Intake, AFolderThatIsNumberedAnewGivesNoMailThePlaceOfAnother) {
    const int filed = m_account.AddFolder("Projects", folder_normal);
    const Mail offer{.uid = 1, .subject = "offer", .header = {{"x-zorvan-guid", "guid"}, {"date", 1000}}};
    Store(filed, {offer});
    Store(m_inbox, {offer});
    // The second number differs from the first, which means that the uids known so far in this
    // folder are void.
    for (const unsigned validity : {1, 2})
        Writer().AsyncFolderValidity(filed, validity, {});
    // Uid 1 now stands for another mail. It must neither be skipped as known nor change "offer",
    // which lives on through its link in the inbox.
    Store(filed, {{.uid = 1, .subject = "school"}});
    EXPECT_THAT(Sql("select folderId = 1, m_subject from emailFolderLinkBean_t join emailContentBean_t on "
                    "contentid = emailRecordId order by 1"),
                ElementsAre("0|school", "1|offer"));
}

// The copy that the server will file is still awaited.
TEST_F(Intake, AForgeryTakesNoPlaceOfAMailThatWasJustSent) {
    const auto from = [](const std::string& sender) {
        return Json::object{{"x-zorvan-guid", "guid"}, {"from", Address(sender)}, {"date", 1000}};
    };
    StoreAsSent({.subject = "sent", .header = from("me@example.org")}, "guid");
    // Agrees with the sent mail in marker, id and date but not in the sender, so it becomes a mail
    // of its own with the uniqueId "1.1". The waiting link stays free for uid 2 from Sent.
    Store(m_inbox, {{.uid = 1, .subject = "sent", .header = from("mallory@example.org")}});
    Store(m_sent, {{.uid = 2, .subject = "sent", .header = from("me@example.org")}});
    EXPECT_THAT(Sql("select folderId, emailUID, uniqueId from emailFolderLinkBean_t join emailContentBean_t "
                    "on contentid = emailRecordId order by 1"),
                ElementsAre("1|1|1.1", "2|2|guid"));
}

// The text is stored as HTML, so "<" has to be escaped and each line break becomes a tag.
// Otherwise "< b" could be read as markup and the lines would run together.
TEST_F(Intake, APlainTextKeepsItsLines) {
    StoreAsSent({.record = {{"body", Part("1", "text/plain", {}, "a < b\r\nc")}}}, "id");
    EXPECT_THAT(Sql("select m_text from emailTextPartBean_t"), ElementsAre("a &lt; b<br>c"));
}

TEST_F(Intake, AMailThatTheDatabaseRefusesLeavesNothingAndCostsNoOther) {
    // The trigger makes the database refuse the second of three mails when its folder link is
    // written, after other rows for it may already exist.
    Sql("create trigger refuse before insert on emailFolderLinkBean_t when new.emailUID = 2 "
        "begin select raise(abort, 'refused'); end");
    // Store reports the failure, but the mail after the refused one is still stored and joined to
    // "a".
    EXPECT_FALSE(Store(m_inbox, {{1, "a"}, {2, "b", 0, {"a"}}, {3, "c", 0, {"a"}}}));
    EXPECT_THAT(Conversations(), ElementsAre("a c"));
    // Ann's count is 2 and not 3, so what the refused mail had added to her row was taken back
    // with it.
    EXPECT_THAT(Sql("select m_sentcount from emailPureAddressBean_t where m_name = 'Ann'"), ElementsAre("2"));
}

TEST_F(Intake, AnnouncesOnlyUnreadInboxMailThatIsNewerThanAllBefore) {
    std::vector<std::vector<int>> announced;
    // Declared after the vector that its handler fills, and therefore destroyed before it.
    const auto listening = G::GlobalNotificationManager()->onNewEMailArrived.Add(
        [&](const auto&, const std::vector<int>& ids) { announced.push_back(ids); });
    // A read mail is not announced but still sets the mark for what is new, so uid 9, which is
    // unread and older, stays silent too. The mail in Sent is neither announced nor raises that
    // mark, or uid 11 would be passed over below.
    Store(m_inbox, {{10, "read", 1}});
    Store(m_inbox, {{9, "late"}});
    Store(m_sent, {{20, "elsewhere"}});
    EXPECT_THAT(announced, IsEmpty());
    Store(m_inbox, {{11, "new"}, {12, "seen", 1}});
    // One announcement, which names the unread mail alone although a read one came in the same
    // batch.
    EXPECT_THAT(announced, ElementsAre(ElementsAre(IdOf("new"))));
}

TEST_F(Intake, AMailFromTheFutureSilencesNoneThatComesAfterIt) {
    int announced = 0;
    const auto listening = G::GlobalNotificationManager()->onNewEMailArrived.Add(
        [&](const auto&, const std::vector<int>&) { ++announced; });
    const int now = static_cast<int>(Varnu::TimeHelper::Now());
    // The date lies about 115 days ahead. If it became the mark for what is new, each mail until
    // then would arrive in silence.
    Store(m_inbox, {{.uid = 1, .subject = "misdated", .record = {{"serverdate", now + 10'000'000}}}});
    Store(m_inbox, {{.uid = 2, .subject = "new", .record = {{"serverdate", now}}}});
    // Both are announced, the misdated mail itself and the one after it, although the second has
    // the earlier date.
    EXPECT_EQ(announced, 2);
}

} // namespace
