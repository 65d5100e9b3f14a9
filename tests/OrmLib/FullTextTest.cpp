/*
 * Tests the tokenizer icu with the locale zh_CN, and the search that rests on it. The first two
 * tests read the words straight from an fts3tokenize table, which gives a row for each word of its
 * input. The last one stores, changes, finds and deletes mails in an fts4 table through an
 * ordinary bean. Stored texts and search texts pass through the same tokenizer, so the foldings
 * seen in the first test decide what the last can find.
 */
#include "Beans.h"

#include <ctime>

using namespace OrmTest;
using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

struct TokenBean {
    std::string token;
    int start = 0, end = 0;
    void TableMetaInfo(IColumnVisitor& visitor) {
        visitor& OrmFieldT("token", token) & OrmFieldT("start", start) & OrmFieldT("end", end);
    }
};

struct SearchBean {
    std::string mailId, subject, content;
    static const char* GetClassName() { return "searchBean_t"; }
    void TableMetaInfo(IColumnVisitor& visitor) {
        visitor& OrmFieldT("mailid", mailId, kPrimaryKey) & OrmFieldT("subject", subject) &
            OrmFieldT("content", content);
    }
};

TEST_F(DatabaseTest, SplitsTextsIntoFoldedWords) {
    // In the temp schema the table belongs to this connection and never enters the file.
    database.ExecuteSql("create virtual table temp.tokens using fts3tokenize('icu', 'zh_CN')");
    // Folding goes further than lower case: Straße becomes strasse and so equals STRASSE, and the
    // last sigma becomes σ, not ς. An apostrophe vanishes within a word, @ separates words, a dot
    // inside 3.14 does not, and the cut-off character \xE4\xBC acts as a gap.
    const struct {
        const char* text;
        std::vector<const char*> words;
    } cases[] = {
        {"我们明天在北京开会,讨论季度报告", {"我们", "明天", "在", "北京", "开会", "讨论", "季度", "报告"}},
        {"ประชุมวันพรุ่งนี้", {"ประชุม", "วัน", "พรุ่ง", "นี้"}},
        {"STRASSE Straße ΣΊΣΥΦΟΣ Привет", {"strasse", "strasse", "σίσυφοσ", "привет"}},
        {"<ann.miller@Example.com> -- it's 3.14!", {"ann.miller", "example.com", "its", "3.14"}},
        {"@bob, carl@ and @ O’Neil", {"bob", "carl", "and", "oneil"}},
        {"cut \xE4\xBC off", {"cut", "off"}},
        {" \n", {}},
    };
    for (const auto& [text, words] : cases) {
        std::vector<BeanPointerT<TokenBean>> found;
        database.PrepareQuery<TokenBean>()
            ->SimpleSet("select * from tokens where input={text}")
            .Bind("text", text)
            .Query(found);
        std::vector<std::string> tokens;
        for (const auto& token : found)
            tokens.push_back(token->token);
        EXPECT_THAT(tokens, ElementsAreArray(words)) << text;
    }
    const auto second = database.PrepareQuery<TokenBean>()
                            ->SimpleSet("select * from tokens where input='在北京' and position=1")
                            .QueryOne();
    // Offsets count bytes of UTF-8. The first word takes bytes 0 to 2 and the second has two
    // characters of three bytes, so it starts at 3 and ends before 9.
    EXPECT_EQ(second->start, 3);
    EXPECT_EQ(second->end, 9);
}

// Letters joined by apostrophes are one word, however many there are.
TEST_F(DatabaseTest, SplitsAHostileTextInNoTime) {
    database.ExecuteSql("create virtual table temp.tokens using fts3tokenize('icu', 'zh_CN')");
    std::string text;
    // Makes 4 MB of text, as the apostrophe takes three bytes. Work that grew with the square of
    // the length would miss the time limit by far.
    for (int i = 0; i < 1000000; ++i)
        text += "a’";
    const std::clock_t start = std::clock();
    const auto token = database.PrepareQuery<TokenBean>()
                           ->SimpleSet("select * from tokens where input={text}")
                           .Bind("text", text)
                           .QueryOne();
    // Compared inside EXPECT_TRUE so that a failure doesn't print a million letters.
    EXPECT_TRUE(token->token == std::string(1000000, 'a'));
    // std::clock counts processor time, so other load on the machine matters little.
    EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC);
}

TEST_F(DatabaseTest, FindsMailsInAFullTextTable) {
    // CreateModel doesn't write fts4 tables like this one, so the test creates it before the bean
    // is registered.
    database.ExecuteSql(
        "CREATE VIRTUAL TABLE IF NOT EXISTS searchBean_t USING fts4(mailid varchar(40) PRIMARY KEY,"
        "subject TEXT,content TEXT,tokenize=icu zh_CN,notindexed=mailid);");
    database.RegisterBeanClass<SearchBean>();
    database.CopyBean(SearchBean{"1", "会议记录", "我们明天在北京开会"});
    database.CopyBean(SearchBean{"2", "Q3 REPORT for carl@x.org, @bob", "北京"});
    auto changed = database.QueryForId<SearchBean>(std::to_string(2));
    changed->content = "Grüße aus Köln";
    changed.Update();
    // An empty mail means no hit. 会议记* is split into 会议 and the prefix 记*, which finds 记录, and
    // carl@x* needs carl followed by a word such as x.org. A column name before the colon limits
    // the search, so content:记录* finds nothing.
    const struct {
        const char* match;
        const char* mail;
    } cases[] = {
        {" 北京* ", "1"},    {" subject:记录* ", "1"}, {" content:记录* ", ""},
        {" repo* ", "2"},    {" KÖLN* ", "2"},         {" 会议记* ", "1"},
        {"carl@x.org", "2"}, {"carl@x*", "2"},         {"subject:carl@x.org*", "2"},
        {"bob*", "2"},       {"carl@y*", ""},
    };
    for (const auto& [match, mail] : cases) {
        const auto found = database.PrepareQuery<SearchBean>()
                               ->Set("where searchBean_t match {match}")
                               .Bind("match", match)
                               .QueryOne();
        EXPECT_EQ(found.IsValid() ? found->mailId : "", mail) << match;
    }
    database.PrepareQuery<SearchBean>()
        ->SimpleSet("delete from searchBean_t where mailid in (select value from json_each({ids}))")
        .Bind("ids", std::vector<std::string>{"2", "3"})
        .Execute();
    EXPECT_EQ(database.Get<std::string>("select group_concat(mailid) value from searchBean_t"), "1");
    // This special insert stores no row. It makes fts4 compare its index with the rows and fails
    // if they differ, as when words of the changed or deleted mail were left behind.
    database.ExecuteSql("insert into searchBean_t(searchBean_t) values('integrity-check')");
}

} // namespace
