/*
 * Checks the full text index that an account keeps in ft.db: what a search finds, how changes to a
 * mail are merged, and how the index recovers what it lacks from the store. Additions are queued,
 * so a test adds headers and texts, calls Restart() to have them written, and then searches.
 * CatchUp() works in the background, so tests that use it wait until a word is found. Some tests
 * open ft.db with a handle of their own to count rows or to put the file into a state that an
 * earlier run could have left.
 */
#include "tests/Postwerk/model/ModelTest.h"

#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"
#include "Postwerk/email/store/query/Queries.h"
#include "platform/viewkit/Testing.h"

#include <fstream>
#include <future>

namespace Varnu::PluginNS {
namespace {

using Index = CEMailFullTextSearchDatabase;
using Ids = std::vector<std::string>;

// Each test has indexes of its own over the account's file, as one run after another has.
struct FullTextTest : ModelTest {
    // The account's services have an index over the same file. It is stopped so that it doesn't
    // write beside the one under test, which the member initializer has already made when this
    // body runs.
    FullTextTest() { Services().EMailFullTextSearchDatabase()->Stop(); }
    // Runs before the base class takes the account down, so the index still has its account while
    // it writes what waits.
    ~FullTextTest() override { index->Stop(); }

    // Stop() has to come first: it writes what is still queued, so the new index finds everything
    // that was added before.
    void Restart() {
        index->Stop();
        index = Index::CreateOne(account.Context());
    }

    // Turns the callback into a return value by waiting for it. A query that gets no answer, such
    // as one without conditions or on a stopped index, would block here for good; tests of those
    // call Query() themselves.
    Ids Search(const Index::conditions_t& conditions, const Index::names_t& names = {}) const {
        const auto found = std::make_shared<std::promise<Ids>>();
        index->Query(
            conditions, 1, [found](const Ids& ids) { found->set_value(ids); }, names);
        return found->get_future().get();
    }

    // The fields of a header are given by position: subject, sender's name and address,
    // recipients, copy recipients, attachment names, and a number by which hits are sorted,
    // highest first. Recipients are lines that alternate between address and name, either of which
    // may be empty.
    void AddHeader(const std::string& id, const FullTextContext_t& header) const {
        index->AddItemSubject(id, boost::make_shared<FullTextContext_t>(header));
    }

    // Searches overtake what waits to be written.
    void WaitUntilFound(const std::string& word) const {
        // A failed ASSERT leaves this helper but not the test that called it, whose later checks
        // still run.
        ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return !Search({{"keyword", word}}).empty(); })) << word;
    }

    // The text goes into the statement as it is, so callers can add a where clause to the table.
    int CountRows(const std::string& table) const {
        EMailNS::CEMailDatabase file(account.Context());
        file.OpenPrivateFile("ft.db");
        return EMailNS::Count(file, "from " + table);
    }

    boost::shared_ptr<Index> index = Index::CreateOne(account.Context());
};

TEST_F(FullTextTest, FindsByWordChineseWordAndAddress) {
    AddHeader("1",
              {"Q3 report", "Ann O'Neil", "ann@example.org", "carl@x.org\nCarl", "", {"budget.xlsx"}, 30});
    AddHeader("2", {"Lunch",
                    "Ann O'Neil",
                    "ann@example.org",
                    "carl@y.org\n\nbob@x.org",
                    "dora@z.org",
                    {"bill_März.pdf"},
                    10});
    AddHeader("3", {"季度报告", "李雷", "li@example.cn", "ann@example.org", "", {}, 20});
    index->AddItem("2", "It's done: ask @erik (or not)");
    index->AddItem("3", "我们明天在北京开会. The REPORT is in Köln.");
    Restart();
    // A word is found by its beginning, so "repo" hits and "port" does not. All words must occur,
    // and for a named field within that field: 季度北京 fails because 北京 is in the text and not in the
    // subject. Copy recipients count as "to". Hits are ordered by the numbers 30, 20 and 10, which
    // puts mail 3 before mail 2.
    const std::pair<Index::conditions_t, Ids> cases[] = {
        {{{"keyword", "repo"}}, {"1", "3"}},
        {{{"keyword", "köln  Report"}}, {"3"}},
        {{{"keyword", "port"}}, {}},
        {{{"keyword", "北京"}}, {"3"}},
        {{{"keyword", "北京开会"}, {"subject", "报告"}, {"from", "李雷"}}, {"3"}},
        {{{"subject", "季度北京"}}, {}},
        {{{"keyword", "carl@x.org"}}, {"1"}},
        {{{"keyword", "<carl@x"}}, {"1"}},
        {{{"keyword", "carl@"}}, {"1", "2"}},
        {{{"keyword", "@x.org"}}, {"1", "2"}},
        {{{"keyword", "erik"}}, {"2"}},
        {{{"to", "carl@y.org"}}, {"2"}},
        {{{"to", "dora bob"}}, {"2"}},
        {{{"to", "ann@example.org"}}, {"3"}},
        {{{"from", "ann@example.org"}}, {"1", "2"}},
        {{{"from", "o'neil"}, {"keyword", "report"}}, {"1"}},
        {{{"subject", "report"}}, {"1"}},
        {{{"attachment", "budget"}}, {"1"}},
        {{{"attachment", "märz pdf"}}, {"2"}},
        {{{"keyword", "bill_märz.pdf"}}, {"2"}},
        // Nothing that is typed is syntax.
        {{{"keyword", " \"it's\" — {done} ( OR NOT *"}}, {"2"}},
        {{{"keyword", "lunch OR report"}}, {}},
        {{{"keyword", "'; drop table emailSearchBean_t; --"}}, {}},
        {{{"from", "\"'"}, {"other", "report"}}, {}},
    };
    for (const auto& [conditions, ids] : cases)
        EXPECT_EQ(Search(conditions), ids) << testing::PrintToString(conditions);
}

TEST_F(FullTextTest, FindsMailsByWhatThePersonCallsSomebody) {
    AddHeader("1", {"Train", "Felix", "felix.amari@x.org", "me@x.org", "", {}, 40});
    AddHeader("2", {"Plan", "", "me@x.org", "ann@x.org", "felix.amari@x.org", {}, 30});
    AddHeader("3", {"Uncle", "Uncle Bob", "bob@x.org", "me@x.org", "", {}, 20});
    AddHeader("4", {"Train", "Amari", "amari@x.org", "me@x.org", "", {}, 10});
    Restart();
    const std::pair<Index::conditions_t, Ids> cases[] = {
        {{{"keyword", "uncle"}}, {"1", "2", "3"}},
        {{{"keyword", "UNCLE train"}}, {"1"}},
        {{{"keyword", "felix uncle"}}, {"1", "2"}},
        {{{"keyword", "ncle"}}, {}},
        {{{"from", "uncle"}}, {"1", "3"}},
        {{{"from", "阿马里"}, {"subject", "train"}}, {"1"}},
        {{{"to", "阿马"}}, {"2"}},
        {{{"subject", "uncle"}}, {"3"}},
        {{{"keyword", "св"}}, {"3"}},
        {{{"keyword", "лана"}}, {}},
        {{{"keyword", "elod"}}, {"3"}},
    };
    for (const auto& [conditions, ids] : cases)
        EXPECT_EQ(Search(conditions,
                         {{"阿马里Felix Uncle", "felix.amari@x.org"}, {"Светлана Élodie", "bob@x.org"}}),
                  ids)
            << testing::PrintToString(conditions);
}

TEST_F(FullTextTest, FindsWhatIsTypedInAnotherWayThanItIsWritten) {
    // The attachment names hold letters split into base and combining mark, while the searches use
    // whole ones. Underscores, and a full stop without a space after it, must also part words, as
    // in _wichtig_.Danach.
    AddHeader("1", {"Angebot_Halle_Nord",
                    "",
                    "",
                    "",
                    "",
                    {"U\u0308bersicht.pdf", "\u1107\u1169\u1100\u1169\u1109\u1165.pdf"},
                    30});
    index->AddItem("1", "Das ist _wichtig_.Danach folgt www.firma-nord.example am 20.12.2026.");
    AddHeader("2", {"Счёт", "", "", "", "", {"Русскии\u0306.pdf"}, 20});
    Restart();
    for (const char* word : {"halle", "übersicht", "보고서", "wichtig", "danach", "firma-nord", "2026"})
        EXPECT_EQ(Search({{"keyword", word}}), Ids{"1"}) << word;
    for (const char* word : {"счет", "счёт", "русский", "русскии\u0306"})
        EXPECT_EQ(Search({{"keyword", word}}), Ids{"2"}) << word;
    EXPECT_EQ(Search({{"subject", "halle"}, {"attachment", "übersicht pdf"}}), Ids{"1"});

    // Accents and letter case must not matter in either direction: "réunion" finds REUNION and
    // "cafe" finds café. The same holds for the dotted İ, the Polish Ł, Greek accents and the
    // Arabic hamza.
    AddHeader("3", {"İzmir'de toplantı", "José Müller", "", "\nŁukasz", "", {}, 10});
    index->AddItem("3", "REUNION au café. ΠΡΟΣΦΟΡΑ يوم الأحد");
    Restart();
    for (const char* word :
         {"izmir", "jose muller", "josé müller", "lukasz", "réunion", "cafe", "café", "προσφορά", "الاحد"})
        EXPECT_EQ(Search({{"keyword", word}}), Ids{"3"}) << word;
    EXPECT_EQ(Search({{"from", "muller"}, {"to", "łukasz"}, {"subject", "Toplanti"}}), Ids{"3"});

    // Full-width digits and letters must be found by ordinary ones and the other way round.
    AddHeader("4", {"２０２７年度 Ｗｅｂ会議", "", "", "", "", {}, 5});
    Restart();
    for (const char* word : {"2027", "２０２７", "web", "会議"})
        EXPECT_EQ(Search({{"keyword", word}}), Ids{"4"}) << word;

    // Parts of an address are words too, whether a dot, a hyphen or an underscore parts them, and
    // longer pieces such as stadtwerke-nord still match as typed.
    AddHeader("5", {"",
                    "",
                    "news@mail.stadtwerke-nord.example",
                    "anna.huber@example.org\n\n",
                    "petra_kranz@example.org\nDr.Weber\n",
                    {},
                    1});
    Restart();
    for (const char* word : {"stadtwerke", "stadtwerke-nord", "huber", "anna.huber", "kranz", "weber"})
        EXPECT_EQ(Search({{"keyword", word}}), Ids{"5"}) << word;
    EXPECT_EQ(Search({{"from", "stadtwerke"}, {"to", "huber"}}), Ids{"5"});
}

TEST_F(FullTextTest, FindsChineseWordsWithinLongerOnes) {
    AddHeader("1", {"您的火车票", "清华大学", "", "\n腾讯科技有限公司", "", {"副总经理签字.pdf"}, 30});
    index->AddItem("1", "请从高速公路出发");
    Restart();
    // Words may overlap: 火车票 must be found by 火车 as well as by 车票.
    for (const char* word : {"火车", "车票", "火车票", "大学", "公司", "经理", "公路", "高速公路"})
        EXPECT_EQ(Search({{"keyword", word}}), Ids{"1"}) << word;
    // 汽车 and 学院 each share one character with the indexed text, which must not be enough for a
    // hit.
    for (const char* word : {"汽车", "飞机", "学院"})
        EXPECT_THAT(Search({{"keyword", word}}), IsEmpty()) << word;
}

// Whether the changes share a transaction or not.
TEST_F(FullTextTest, LaterChangesOfAMailKeepWhatTheyDoNotName) {
    // In the first round the changes are queued together, in the second each is written by a run
    // of its own.
    for (const bool apart : {false, true}) {
        const std::function<void()> changes[] = {
            [&] {
                // Clears what the round before has left; in the first round there is nothing to
                // delete, which must do no harm.
                index->DeleteItem({"1", "2", "3"});
            },
            [&] { index->AddItem("1", "common early"); },
            [&] {
                AddHeader("1", {"first", "", "", "", "", {"plan.pdf"}, 9});
            },
            [&] {
                AddHeader("1", {"second", "", "", "", "", {}, 9});
            },
            [&] {
                AddHeader("2", {"common", "", "", "", "", {}, 5});
            },
            [&] {
                AddHeader("3", {"common secret", "", "", "", "", {}, 7});
            },
            [&] { index->DeleteItem({"3"}); },
        };
        for (const auto& change : changes) {
            change();
            if (apart)
                Restart();
        }
        Restart();
        EXPECT_EQ(Search({{"keyword", "common"}}), (Ids{"1", "2"}));
        // The text was added before either header and must outlast both. The second header
        // replaces the subject but names no attachment, so plan.pdf from the first one stays.
        EXPECT_EQ(Search({{"keyword", "early second plan"}}), Ids{"1"});
        EXPECT_THAT(Search({{"keyword", "first"}}), IsEmpty());
        // Counted in the table where FTS keeps its rows, so a deleted or replaced version that
        // stayed behind would show.
        EXPECT_EQ(CountRows("emailSearchBean_t_content"), 2);
    }
}

TEST_F(FullTextTest, StopWritesWhatWaitsAndTheNewestHundredAreFound) {
    // The smallest id gets the highest number. The shift leaves the low 32 bits at zero, so the
    // order is lost if the number is cut to 32 bits anywhere.
    for (int id = 1; id <= 450; ++id)
        AddHeader(std::to_string(id), {"word", "", "", "", "", {}, std::uint64_t(1000 - id) << 32});
    // Keeps the former index alive past Restart(). Once stopped it must neither write nor answer,
    // so 999 is missing from the 450 rows below and the callback fails the test if it is called.
    const auto stopped = index;
    Restart();
    stopped->AddItem("999", "late");
    stopped->Query({{"keyword", "word"}}, 1, [](auto&) { ADD_FAILURE(); });
    // A query without conditions gets no answer either, not even an empty one.
    index->Query({}, 1, [](auto&) { ADD_FAILURE(); });
    const Ids ids = Search({{"keyword", "word"}});
    ASSERT_EQ(ids.size(), 100u);
    EXPECT_EQ(ids.front() + " " + ids.back(), "1 100");
    EXPECT_EQ(CountRows("emailSearchBean_t"), 450);
}

TEST_F(FullTextTest, CatchesUpWithTheStore) {
    const int oldest = account.AddMail({inbox, "oldest"});
    const int noText = account.AddMail({.folderId = inbox, .text = "<p>Hel<b>lo</b> &amp; bye</p>"});
    ChangeMail(noText, [](auto& row) { row.m_summary = "Hello"; });
    const int whole = account.AddMail({inbox, "stored", "bob@example.org"});
    AddPart(whole, "2", [](auto& part) { part.m_fileName = "budget.xlsx"; });
    account.Write([&](Store& store) {
        for (int i = 0; i < 120; ++i)
            account.AddMail(store, {inbox});
    });
    // This mail is indexed with its header but without its text, so catching up has to add the
    // text and keep the word "indexed". Mail 999 is not in the store and has to go.
    AddHeader(std::to_string(noText), {"indexed", "", "", "", "", {}, 1});
    AddHeader("999", {"deleted", "", "", "", "", {}, 1});
    Restart();

    index->CatchUp();
    // The checks that follow do not wait, so they rely on the oldest mail being indexed last.
    WaitUntilFound("oldest");
    EXPECT_EQ(Search({{"keyword", "oldest"}}), Ids{std::to_string(oldest)});
    EXPECT_EQ(Search({{"keyword", "hello indexed"}}), Ids{std::to_string(noText)});
    EXPECT_EQ(
        Search({{"subject", "stored"}, {"from", "bob@example.org"}, {"to", "me@"}, {"attachment", "budget"}}),
        Ids{std::to_string(whole)});
    // Three mails made one by one and 120 in the loop; a leftover row of 999 would make it 124.
    EXPECT_EQ(CountRows("emailSearchBean_t"), 123);
}

TEST_F(FullTextTest, WhatWasLeftCompleteIsNotComparedAgain) {
    const int mail = account.AddMail({inbox, "stored"});
    // The word "stored" is in each subject that this test uses, so waiting for it works at every
    // stage. The table emailSearchComplete_t marks a file that was left complete, and must be gone
    // once an index is at work, or a crash later would go unnoticed.
    const auto start = [&] {
        index->CatchUp();
        WaitUntilFound("stored");
        // The search may have come first.
        EXPECT_TRUE(ZQ::Testing::WaitFor(
            [&] { return CountRows("sqlite_master where name='emailSearchComplete_t'") == 0; }));
    };
    const auto changeBehind = [&](const std::string& subject) {
        EMailNS::CEMailDatabase file(account.Context());
        file.OpenPrivateFile("ft.db");
        file.ExecuteSql(
            "update emailSearchOrder_t set contents = contents & ~1"); // as if the header were missing
        ChangeMail(mail, [&](auto& row) { row.m_subject = subject; });
    };
    start();
    // Stop() marks the file as complete, so the next start trusts it and overlooks the change made
    // behind its back.
    Restart();
    changeBehind("stored unseen");
    start();
    EXPECT_THAT(Search({{"keyword", "unseen"}}), IsEmpty());

    // The former index is dropped without Stop(), so the file carries no mark. The next start
    // compares again, sees that the header is missing and reads the new subject. "seen" can't be
    // met by the earlier "unseen", as words match from their beginning.
    index = Index::CreateOne(account.Context()); // the former one crashed
    changeBehind("stored seen");
    start();
    WaitUntilFound("seen");
}

TEST_F(FullTextTest, MailThatWasIndexedByOlderRulesIsFoundByThoseOfToday) {
    // The store calls both mails "ignored", while the index gets other words. Finding those later
    // shows that rows are renewed from what the index holds and not from the store.
    const int mail = account.AddMail({inbox, "ignored"}), plain = account.AddMail({inbox, "ignored"});
    AddHeader(std::to_string(mail),
              {"您的火车票", "清华大学", "ann.lee@example.org", "", "", {"副总经理.pdf"}, 2});
    index->AddItem(std::to_string(mail), "請 Réunion\nreunion\n２０２７年度");
    AddHeader(std::to_string(plain), {"plain_words", "", "", "", "", {}, 1});
    index->CatchUp();
    Restart(); // leaves the file complete
    {
        EMailNS::CEMailDatabase file(account.Context());
        file.OpenPrivateFile("ft.db");
        file.ExecuteSql("update emailSearchOrder_t set contents = contents & 3;"
                        "update emailSearchBean_t set subject = substr(subject, 1, 5),"
                        " fromName = substr(fromName, 1, 4), fromMail = substr(fromMail, 1, 19), attList = "
                        "substr(attList, 1, 8),"
                        " content = substr(content, 1, 25) where docid = " +
                        std::to_string(mail));
    }
    // Proves that the cut worked, since otherwise the wait below would succeed without any
    // renewal.
    ASSERT_THAT(Search({{"keyword", "火车"}}), IsEmpty());
    index->CatchUp();
    WaitUntilFound("火车");
    for (const char* word : {"大学", "经理", "2027", "reunion", "lee"})
        EXPECT_EQ(Search({{"keyword", word}}), Ids{std::to_string(mail)}) << word;
    Restart();
    // 11 is 8 + 2 + 1 and 9 is 8 + 1. The masking with 3 took the 8 away, so its return shows that
    // a row was renewed; the 2 is missing in the mail that has no text.
    EXPECT_EQ(CountRows("emailSearchOrder_t where contents = 11"), 1);
    EXPECT_EQ(CountRows("emailSearchOrder_t where contents = 9"), 1);
    // This row kept its further form when it was made to look older, so renewing it must not
    // append "plain words" a second time.
    EXPECT_EQ(CountRows("emailSearchBean_t where subject = 'plain_words' || char(10) || 'plain words'"), 1);
}

TEST_F(FullTextTest, FileWithRowsNumberedOtherwiseIsIndexedAnew) {
    const int mail = account.AddMail({inbox, "current"});
    // The file is exchanged before the index gets its first task, so the index meets the older
    // layout when it starts to work.
    std::filesystem::remove(account.Folder() / "ft.db");
    {
        EMailNS::CEMailDatabase file(account.Context());
        file.OpenPrivateFile("ft.db");
        // Here the mail's id is a column of its own and rows are numbered as they were inserted,
        // while elsewhere docid is the mail's id. Such rows can't be matched to mails, so they
        // must all go, leaving the one mail of the store.
        file.ExecuteSql(
            "create virtual table emailSearchBean_t using fts4(emailid, display_priority, fromName, "
            "fromMail, toMail, ccMail, attList, subject, content, tokenize=icu zh_CN);"
            "insert into emailSearchBean_t(emailid, subject) values('77', 'deleted'), ('1', 'current')");
    }
    index->CatchUp();
    WaitUntilFound("current");
    EXPECT_EQ(Search({{"keyword", "current"}}), Ids{std::to_string(mail)});
    EXPECT_EQ(CountRows("emailSearchBean_t"), 1);
}

TEST_F(FullTextTest, DamagedFileIsMadeAnew) {
    const int mail = account.AddMail({inbox, "current"});
    std::filesystem::remove(account.Folder() / "ft.db");
    // SQLite doesn't accept this content as a database. The temporary stream is closed at the end
    // of the statement, before the index looks at the file.
    std::ofstream(account.Folder() / "ft.db") << std::string(9000, 'x');
    index->CatchUp();
    WaitUntilFound("current");
    EXPECT_EQ(Search({{"keyword", "current"}}), Ids{std::to_string(mail)});
}

TEST_F(FullTextTest, FileThatCannotBeOpenedHarmsNoCallerAndIsTriedAgain) {
    std::filesystem::remove(account.Folder() / "ft.db");
    // A directory under the file's name makes opening fail. The search must still answer, with
    // nothing, or Search() would wait without end.
    std::filesystem::create_directory(account.Folder() / "ft.db");
    index->AddItem("1", "lost");
    EXPECT_THAT(Search({{"keyword", "lost"}}), IsEmpty());
    std::filesystem::remove(account.Folder() / "ft.db");
    // With the directory gone, the next task must open the file anew without a new index being
    // made.
    index->AddItem("2", "kept");
    WaitUntilFound("kept");
}

TEST(FullText, StartingAccountIndexesItsMailAndDeletedMailLeaves) {
    StoreAccount earlier("earlier@example.org");
    const int mail = earlier.AddMail({earlier.AddFolder("INBOX"), "unindexed"});
    // The new account must find a filled store when it starts, so the callback puts one into its
    // folder beforehand. "vacuum into" writes a complete copy even while the earlier account has
    // the database open.
    const StoreAccount account("me@example.org", [&](const std::filesystem::path& folder) {
        EMailNS::CEMailDatabase file(earlier.Context());
        file.OpenPrivateFile("emails.db");
        EMailNS::Execute(file, "vacuum into {path}", (folder / "emails.db").string());
    });
    const auto hits = [&] {
        const auto count = std::make_shared<std::promise<std::size_t>>();
        account.Services().EMailFullTextSearchDatabase()->Query(
            {{"keyword", "unindexed"}}, 1, [count](const Ids& ids) { count->set_value(ids.size()); });
        return count->get_future().get();
    };
    // Nobody calls CatchUp() here: starting the account has to do it. Likewise the deletion below
    // is made in the store alone, and the index has to learn of it from there.
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return hits() == 1; }));
    account.Write([&](auto& store) { store.GetEMailContent(mail).Delete(); });
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return hits() == 0; }));
}

} // namespace
} // namespace Varnu::PluginNS
