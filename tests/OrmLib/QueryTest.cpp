/*
 * Tests how a prepared query treats its text, its bound values and its results. Set accepts either
 * the end of a select over the bean's table, which goes by the alias me, or a whole select;
 * SimpleSet is given whole statements. Names in braces become parameters that Bind fills in any
 * order, and a container becomes one JSON value that the SQL unfolds with json_each. Query appends
 * to the caller's vector, while QueryOne gives a single bean or an invalid pointer.
 */
#include "Beans.h"

#include <set>
#include <unordered_set>

using namespace OrmTest;
using testing::ElementsAre;

namespace {

std::vector<std::string> Names(const std::vector<BeanPointerT<FolderBean>>& folders) {
    std::vector<std::string> names;
    for (const auto& folder : folders)
        names.push_back(folder->name);
    return names;
}

TEST_F(DatabaseTest, QueriesByConditionOrByAWholeText) {
    for (const char* name : {"Inbox", "Sent", "Inbox"})
        AddFolder(name);
    std::vector<BeanPointerT<FolderBean>> found;
    database.PrepareQuery<FolderBean>()->Set("").Query(found);
    EXPECT_THAT(Names(found), ElementsAre("Inbox", "Sent", "Inbox"));
    // Two folders are called Inbox, with the numbers 1 and 3. Only the second is above 1, so the
    // vector grows from three to four.
    database.PrepareQuery<FolderBean>()
        ->Set("where m_name={name} and me.recordid>{id} order by recordid")
        .Bind("id", 1)
        .Bind("name", std::string("Inbox"))
        .Query(found);
    EXPECT_EQ(found.size(), 4u); // appended
    EXPECT_EQ(found.back()->recordId, 3);

    // Columns that the text doesn't name keep the bean's own value.
    const auto sent = database.PrepareQuery<FolderBean>()
                          ->Set("SELECT m_name, 5 other from folderBean_t where recordid={id}")
                          .Bind("id", 2)
                          .QueryOne();
    // The row found is number 2, yet recordId stays 0 because the text doesn't select it. The
    // column other has no field and is passed over.
    EXPECT_EQ(sent->name, "Sent");
    EXPECT_EQ(sent->recordId, 0);
    EXPECT_FALSE(database.PrepareQuery<FolderBean>()->Set("where m_name=''").QueryOne().IsValid());
}

TEST_F(DatabaseTest, EqualRowsOnceWhenAsked) {
    AddFolder("Inbox");
    // A join without a condition pairs the folder with both rows. The selected columns are those
    // of the folder alone, so the two results are equal and distinct makes them one.
    const std::string doubled = "inner join (select 1 union all select 2)";
    // The second false shows that the setting of one query doesn't pass to the next.
    for (const bool distinct : {false, true, false}) {
        std::vector<BeanPointerT<FolderBean>> found;
        const auto query = database.PrepareQuery<FolderBean>();
        query->m_distinct = distinct;
        query->Set(doubled).Query(found);
        EXPECT_EQ(found.size(), distinct ? 1u : 2u);
    }
}

TEST_F(DatabaseTest, ReplacesNamesInBraces) {
    // Here {x_2} is a name, but {x-y}, { } and {} stay as they are. Quotes don't protect a name:
    // in '{{x}}' the inner part becomes a question mark within the literal. All cases get the same
    // values, so binding a name that the text lacks must do no harm.
    const struct {
        const char* sql;
        const char* value;
    } cases[] = {
        {"select {x}||{y}||{x} value", ""}, // the second x has no value, and NULL swallows the rest
        {"select ifnull({x}||{y}||{x},'none') value", "none"},
        {"select {y}||{x} value", "ba"},
        {"select '{x-y}{ }{}{'||{x_2} value", "{x-y}{ }{}{c"},
        {"select '{{x}}' value", "{?}"},
        {"select {x} other, {y} value, {x_2} value", "c"}, // the later of two columns counts
    };
    for (const auto& [sql, value] : cases)
        EXPECT_EQ(database.PrepareQuery<ValueBean<std::string>>()
                      ->SimpleSet(sql)
                      .Bind("x", "a")
                      .Bind("y", "b")
                      .Bind("x_2", "c")
                      .Bind("unknown", "d")
                      .QueryOne()
                      ->value,
                  value)
            << sql;
}

// Sends a value through SQLite and reads it back as X, which need not be the type that was bound.
template <class X, class V>
X Echo(CDatabase& database, const V& value) {
    const auto query = database.PrepareQuery<ValueBean<X>>();
    query->SimpleSet("select {v} value");
    query->Bind("v", value);
    return query->QueryOne()->value;
}

TEST_F(DatabaseTest, BindsWhatCallersHaveAtHand) {
    enum class Kind : short { Last = -3 };
    EXPECT_EQ(Echo<int>(database, Kind::Last), -3);
    EXPECT_EQ(Echo<int>(database, true), 1);
    // Five thousand million doesn't fit into 32 bits; cut down to them it would come back as
    // 705032704.
    EXPECT_EQ(Echo<std::string>(database, -5000000000l), "-5000000000");
    EXPECT_EQ(Echo<unsigned long long>(database, std::size_t(5000000000)), 5000000000u);
    EXPECT_EQ(Echo<std::string>(database, 2.5f), "2.5");
    // Wide text is bound as UTF-8. The last character lies beyond 16 bits and takes four bytes.
    EXPECT_EQ(Echo<std::string>(database, L"\u4f1a\u8bae \U0001F600"),
              "\xE4\xBC\x9A\xE8\xAE\xAE \xF0\x9F\x98\x80");
    // The zero in the middle shows that the length counts and not a terminator.
    const std::vector<unsigned char> bytes{1, 0, 2};
    EXPECT_EQ(Echo<std::vector<unsigned char>>(database, bytes), bytes);
}

TEST_F(DatabaseTest, AListKeepsAllBitsOfLargeNumbers) {
    AddFolder("Inbox");
    // At about 7.3e18 neighbouring doubles are 1024 apart, so first and first + 1 would become
    // equal if the list went through floating point. The other number has its top bit set and is
    // negative in a signed column, so the list must hold it in the same form.
    const unsigned long long first = 1700000000ULL << 32, negative = 0xF000000000000001;
    unsigned int uid = 0;
    // The comma lets CopyBean finish before uid is raised, so the mails get 0 to 3 and the
    // expected ones are 1 and 3.
    for (const unsigned long long priority : {first, first + 1, first + 2, negative})
        database.CopyBean(MailBean{std::to_string(uid), 1, uid, priority}), ++uid;
    const auto query = database.PrepareQuery<ValueBean<std::string>>();
    query->SimpleSet("select group_concat(uid) value from mailBean_t"
                     " where display_priority in (select value from json_each({list}))");
    EXPECT_EQ(query->Bind("list", std::vector{first + 1, negative}).QueryOne()->value, "1,3");
}

TEST_F(DatabaseTest, BindsLists) {
    const auto find = [this](const char* column, const auto& values) {
        std::vector<BeanPointerT<FolderBean>> found;
        database.PrepareQuery<FolderBean>()
            ->Set("where " + std::string(column) +
                  " in (select value from json_each({values})) order by recordid")
            .Bind("values", values)
            .Query(found);
        return Names(found);
    };
    // Holds braces, both quotes, a backslash, a line break and a byte that is not valid UTF-8. It
    // must come through the JSON unchanged, and its {a} must not be taken for a name.
    const std::string strange = "<{a}@'b'\"\\\n\xFF>";
    for (const std::string& name : {std::string("Inbox"), strange, std::string("Sent")})
        AddFolder(name);
    EXPECT_THAT(find("m_name", std::set<std::string>{"Inbox", strange, "x"}), ElementsAre("Inbox", strange));
    EXPECT_THAT(find("recordid", std::unordered_set<int>{3, 1, 77}), ElementsAre("Inbox", "Sent"));
    // The folder is number 2, so the column gives -2. The value 4294967294 matches because
    // unsigned int is bound by its bits, as a signed 32-bit number.
    EXPECT_THAT(find("-recordid", std::vector<unsigned int>{0xFFFFFFFE}), ElementsAre(strange));
    // An empty list is valid SQL and matches nothing.
    EXPECT_THAT(find("recordid", std::vector<int>()), ElementsAre());
}

TEST_F(DatabaseTest, AQueryCanBeBoundAndRunAgain) {
    AddFolder("Inbox");
    AddFolder("Sent");
    const auto query = database.PrepareQuery<FolderBean>();
    query->Set("where recordid={id}").Bind("id", 1);
    EXPECT_EQ(query->QueryOne()->name, "Inbox");
    // Only the value is bound anew; the text from Set is still in force after the first run.
    EXPECT_EQ(query->Bind("id", 2).QueryOne()->name, "Sent");
}

TEST_F(DatabaseTest, AFaultyTextLeavesTheResultAlone) {
    AddFolder("Inbox");
    std::vector<BeanPointerT<FolderBean>> found;
    database.QueryAllBean(found);
    EXPECT_EQ(ErrorOf([&] { database.PrepareQuery<FolderBean>()->Set("were x").Query(found); }),
              "database error: near \"were\": syntax error");
    // For record 1 the sum is the smallest 64-bit integer, which has no positive counterpart.
    // Unlike the syntax error above, this one arises only while rows are being read.
    EXPECT_EQ(ErrorOf([&] {
                  database.PrepareQuery<FolderBean>()
                      ->Set("select recordid, abs(-9223372036854775807-recordid) from folderBean_t")
                      .Query(found);
              }),
              "database error: integer overflow");
    EXPECT_EQ(found.size(), 1u);
}

} // namespace
