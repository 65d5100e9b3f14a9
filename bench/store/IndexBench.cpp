/*
 * Fills a full-text index with made-up mails and searches it, once through the program's own index
 * and once through a bare SQLite table. Ours and Plain offer the same three methods, AddHeaders,
 * AddBodies and Search, and FullText runs them in that order on either class. Both get equal
 * texts, as these depend only on the mail's number. The hits are checked too, so a fast search
 * that finds the wrong number of mails ends the benchmark with an exception.
 */
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/store/EMailDatabase.h"
#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"
#include "Postwerk/email/store/query/Queries.h"
#include "bench/store/Paths.h"
#include "bench/support/Stopwatch.h"
#include "platform/sqlite-icu/IcuTokenizer.h"

#include <benchmark/benchmark.h>
#include <boost/make_shared.hpp>
#include <sqlite3.h>

#include <future>
#include <random>
#include <thread>

// Indexing and searching 5,000 and 50,000 mails, beside plain FTS4 with 200 rows in a transaction.
namespace {

using namespace Varnu;
using namespace Varnu::PluginNS;
using Index = CEMailFullTextSearchDatabase;

// Few words are common and many are rare, as in real mail.
std::string Words(int seed, int count) {
    // The upper bound is a power of two from 1 to 32768, each equally likely. Each bound can give
    // w0, which makes up about one word in eight, while w20000 can come only from the largest. The
    // same seed gives the same text.
    std::minstd_rand dice(seed);
    std::string text;
    for (int i = 0; i < count; ++i)
        text += "w" + std::to_string(dice() % (1 << dice() % 16)) + " ";
    return text;
}

// All mails have the word "every", twelve the word "dozen".
struct Mails {
    explicit Mails(int count) {
        for (int id = 1; id <= count; ++id) {
            // For 5,000 mails the step is 5000 / 12 = 416, and the twelfth multiple is 4992 while
            // the thirteenth, 5408, is too high. For 50,000 the step is 4166 and the twelfth
            // multiple 49992. A count below 12 would make the step zero and the remainder
            // undefined.
            const std::string subject = "every " + Words(id, 5) + (id % (count / 12) == 0 ? "dozen" : "");
            const std::string sender = "sender" + std::to_string(id % 3000);
            headers.push_back(
                boost::make_shared<FullTextContext_t>(FullTextContext_t{subject,
                                                                        sender,
                                                                        sender + "@example.org",
                                                                        "me@example.org\nMe",
                                                                        "",
                                                                        {},
                                                                        std::uint64_t(id) << 32}));
            bodies.push_back(Words(id, 200));
        }
    }

    // Entry i in both lists belongs to the mail with the id i + 1.
    std::vector<boost::shared_ptr<FullTextContext_t>> headers;
    std::vector<std::string> bodies;
};

class Ours {
public:
    Ours() {
        InstallOnlyPaths();
        m_context->DoInit("");
        // Search blocks until the answer has come, so the index has already handled a query when
        // its file is opened a second time below.
        Search("opens");
        m_file.OpenPrivateFile("ft.db");
    }
    ~Ours() {
        // The index was made from the context, so it is stopped while the context is still
        // running.
        m_index->Stop();
        m_context->ContinueStop();
    }

    void AddHeaders(const Mails& mails) {
        for (std::size_t i = 0; i < mails.headers.size(); ++i)
            m_index->AddItemSubject(std::to_string(i + 1), mails.headers[i]);
        // The marker lies above the mails' ids, which end at 50,000. AddBodies uses another one,
        // as its wait would otherwise end at once on the marker that is already in the file.
        WaitUntilWritten(1'000'001);
    }

    void AddBodies(const Mails& mails) {
        for (std::size_t i = 0; i < mails.bodies.size(); ++i)
            m_index->AddItem(std::to_string(i + 1), mails.bodies[i]);
        WaitUntilWritten(1'000'002);
    }

    std::size_t Search(const std::string& word) {
        // The callback shares the promise with this method, because get() may return here while
        // set_value is still finishing on the other side.
        const auto hits = std::make_shared<std::promise<std::size_t>>();
        m_index->Query({{"keyword", word}}, 100, [hits](const auto& ids) { hits->set_value(ids.size()); });
        return hits->get_future().get();
    }

private:
    // Looks into the file, as searches would hold the writing up.
    void WaitUntilWritten(int lastId) {
        // An empty item added last serves as the marker. Its row tells that the rest is written,
        // which relies on the index writing items in the order in which they were added.
        m_index->AddItem(std::to_string(lastId), "");
        while (EMailNS::Count(m_file, "from emailSearchOrder_t where id={id}", lastId) == 0)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }

    // The index and the file are built from the context, so it has to be declared before them.
    const boost::shared_ptr<CEMailContext> m_context = boost::make_shared<CEMailContext>(0);
    const boost::shared_ptr<Index> m_index = Index::CreateOne(m_context);
    EMailNS::CEMailDatabase m_file{m_context};
};

// It sorts its hits by a column of the full-text table itself.
class Plain {
public:
    Plain() {
        // The explicit std::string picks the overload that creates the folder and returns a path.
        // The one for std::wstring returns an empty string.
        sqlite3_open(std::filesystem::path(m_paths.GetFileInPrivateFolder(std::string("plain.db"))).c_str(),
                     &m_file);
        // The table below names the icu tokenizer, so this connection has to know it first.
        RegisterIcuTokenizer(m_file);
        Run("pragma journal_mode=wal; pragma synchronous=normal; create virtual table t using fts4(emailid, "
            "priority, "
            "fromName, fromMail, toMail, ccMail, attList, subject, content, tokenize=icu zh_CN, "
            "notindexed=emailid, "
            "notindexed=priority)");
    }
    // The file is closed here, before the destructor of m_paths deletes the folder around it.
    ~Plain() { sqlite3_close(m_file); }

    void AddHeaders(const Mails& mails) {
        Write("insert into t(docid, emailid, priority, fromName, fromMail, toMail, subject) "
              "values(?1, ?1, ?1 << 32, ?2, ?3, ?4, ?5)",
              mails.headers.size(), [&](int i) {
                  // Only pointers are passed on. The strings stay in mails, which outlives the
                  // statement's use of them, and their order has to match ?2 to ?5.
                  const FullTextContext_t& header = *mails.headers[i];
                  return std::vector{&header.fromName, &header.fromMail, &header.toMail, &header.subject};
              });
    }

    void AddBodies(const Mails& mails) {
        Write("update t set content=?2 where docid=?1", mails.bodies.size(),
              [&](int i) { return std::vector{&mails.bodies[i]}; });
    }

    std::size_t Search(const std::string& word) {
        // The star makes it a prefix search. The limit is the same 100 that Ours passes to Query.
        return Run("select emailid from t where t match '" + word + "*' order by priority desc limit 100");
    }

private:
    std::size_t Run(const std::string& sql) {
        std::size_t rows = 0;
        // SQLite calls this for each row of the result. The comma operator adds the row and then
        // returns 0, as another value would break off the query.
        const auto count = [](void* rows, int, char**, char**) {
            return ++*static_cast<std::size_t*>(rows), 0;
        };
        if (sqlite3_exec(m_file, sql.c_str(), count, &rows, nullptr) != SQLITE_OK)
            throw std::runtime_error(sqlite3_errmsg(m_file));
        return rows;
    }

    // Runs one prepared statement for each row. ?1 is the mail's id, counted from 1, and the texts
    // that textsOf gives for the row follow from ?2 on.
    void Write(const char* sql, int rows, const auto& textsOf) {
        sqlite3_stmt* statement = nullptr;
        sqlite3_prepare_v2(m_file, sql, -1, &statement, nullptr);
        Run("begin");
        for (int row = 0; row < rows; ++row) {
            sqlite3_bind_int(statement, 1, row + 1);
            for (int place = 2; const std::string* text : textsOf(row))
                sqlite3_bind_text(statement, place++, text->data(), text->size(), SQLITE_STATIC);
            if (sqlite3_step(statement) != SQLITE_DONE)
                throw std::runtime_error(sqlite3_errmsg(m_file));
            // A statement that has been stepped takes new values only after a reset.
            sqlite3_reset(statement);
            // Rows 0 to 199 form the first transaction. With 5,000 rows the last one, 4999,
            // commits and opens an empty transaction, which the commit after the loop closes.
            if (row % 200 == 199)
                Run("commit; begin");
        }
        Run("commit");
        sqlite3_finalize(statement);
    }

    Paths m_paths;
    sqlite3* m_file = nullptr;
};

double MicrosecondsEach(int count, const auto& work) {
    // Two seconds for 5,000 mails are 2000 ms, so 1000 * 2000 / 5000 gives 400 microseconds each.
    return 1000 * Milliseconds(work) / count;
}

// Filling takes long, so one run gives all figures, as counters in microseconds.
template <class File>
void FullText(benchmark::State& state) {
    const int count = state.range();
    const Mails mails(count);
    for (auto _ : state) {
        File file;
        state.counters["header"] = MicrosecondsEach(count, [&] { file.AddHeaders(mails); });
        state.counters["body"] = MicrosecondsEach(count, [&] { file.AddBodies(mails); });
        // Twelve mails have "dozen". All have "every", but the limit of the searches cuts that
        // down to 100.
        for (const auto& [word, hits] : {std::pair{"dozen", 12u}, {"every", 100u}}) {
            state.counters[word] = MicrosecondsEach(20, [&] {
                for (int i = 0; i < 20; ++i) {
                    if (file.Search(word) != hits)
                        throw std::runtime_error("the search has missed");
                }
            });
        }
    }
}
BENCHMARK(FullText<Ours>)->Arg(5000)->Arg(50000)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK(FullText<Plain>)->Arg(5000)->Arg(50000)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
