/*
 * Builds a mailbox of a given size straight in SQL and then times single reads and writes of the
 * store on it. Mailbox owns the context, the reader and the writer, and each benchmark makes its
 * own before its timed loop. Reads call the reader directly and report how many rows came back,
 * while writes go through the write loop and are waited for. The mails are numbered from 1
 * upwards, and the benchmarks count on that to pick their ids.
 */
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/store/EMailDatabaseManager.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/store/listener/EMailDatabaseListener.h"
#include "bench/store/Paths.h"

#include <benchmark/benchmark.h>

// What the windows ask of the store, and what a click writes into it, in mailboxes of 5,000 and 50,000 mails.
// Both have equally many unread and starred ones, so that the larger should take at most twice as long.
namespace {

using namespace Varnu;
using namespace Varnu::PluginNS;
using namespace Varnu::PluginNS::EMailNS;
using Store = CEMailDatabaseManager;

// The folders' ids follow the order in which kFill inserts them, so that statement and these
// numbers have to change together.
constexpr int kInbox = 1, kSent = 2, kOld = 3, kPage = 30;

// A conversation has three mails. The first 500 mails lie in an old folder, each tenth of the others in Sent.
constexpr char kFill[] = R"(
    insert into emailFolderBean_t(m_folderType) values(1), (2), (0);
    insert into emailContactGroupBean_t(groupType) values(1), (2);
    insert into emailPureAddressBean_t(addressid, m_address, m_type)
        select i, i || '@example.org', (i <= 20) + 2 * (i % 10 = 1 and i > 20) from n where i <= 3000;
    insert into emailGroupBean_t(groupid, display_priority) select i / 3, i << 32 from n where i % 3 = 0;
    insert into emailContentBean_t(contentid, groupid, uniqueId, m_readed, m_starred, m_createDate, m_date, serverdate,
                                   display_priority, fromaddressId, m_subject, m_summary, m_from)
        select i, (i + 2) / 3, i, i % (total / 500) <> 1, i % (total / 100) = 2, i, i, i, i << 32,
               (i % 10 <> 0) * (1 + i * 7 % 2999), hex(zeroblob(20)), hex(zeroblob(50)), zeroblob(60) from n;
    update emailContentBean_t set m_flags = m_readed + 4 * m_starred;
    insert into emailFolderLinkBean_t(emailRecordId, folderId, emailUID)
        select i, iif(i <= 500, 3, 1 + (i % 10 = 0)), i from n;
    insert into emailAddressLinkBean_t(contentid, addressid, linktype)
        select i, 1 + i * 7 % 2999, i % 10 = 0 from n union all select i, 3000, 1 from n;
    insert into emailRefIdBean_t select i, (i + 2) / 3 from n;
    insert into emailTextPartBean_t(m_key, contentid, m_text) select i, i, hex(zeroblob(500)) from n;
    insert into emailAttachmentPartBean_t(m_key, contentid, m_fileName, beantype, m_inline)
        select i || '_2', i, 'a.pdf', 0, 0 from n where i % 5 = 0;
)";

// A filled store with a connection for reading and another for writing. The members' order
// matters, as reader is constructed from context.
class Mailbox {
public:
    explicit Mailbox(int mails) : mails(mails), reader(context) {
        UILoop::Stop();
        // This comes first, since it sets the factories to null, and the two that the store needs
        // are put in afterwards.
        InstallOnlyPaths();
        auto& services = CAccountServices::Table();
        services[AccountService::EMailDatabaseWriteManager].create = CAccountServices::Construct<Store>;
        services[AccountService::EMailDatabaseListener].create =
            CAccountServices::Construct<IEMailDatabaseListener>;
        context->DoInit("");
        writer = context->AppRes()->EMailDatabaseWriteManager();
        writer->Init();
        reader.InitForRead();
        loop.Check();

        // A connection for the filling alone, closed at the end of the constructor. kFill creates
        // no tables, so the store has to be set up before it runs.
        CEMailDatabase plain(context);
        plain.OpenPrivateFile("emails.db");
        // Rounds up to whole conversations of three: 5000 / 3 * 3 + 3 = 5001 mails in 1,667
        // conversations, and 50,001 for the larger mailbox.
        const std::string total = std::to_string(mails / 3 * 3 + 3);
        // The temporary table n holds the numbers 1 to total for kFill. With 5,001 mails each
        // tenth is unread and each fiftieth starred, with 50,001 each hundredth and each
        // five-hundredth. That makes 501 unread and 100 starred mails in both. The checkpoint
        // empties the write-ahead log, so that the measured reads don't have to go through the
        // whole filling there.
        plain.ExecuteSql("begin; create temp table n as with recursive r(i) as (select 1 union all select i "
                         "+ 1 from r where i < " +
                         total + ") select i, " + total + " total from r;" + kFill +
                         "commit; pragma wal_checkpoint(truncate);");
    }
    ~Mailbox() {
        // Posted work uses the writer, so the loop is finished before the writer is closed.
        loop.Finish(std::chrono::minutes(1));
        reader.Close();
        writer->Close();
        context->ContinueStop();
    }

    // With the listeners' batches.
    void Write(const std::function<void(Store&)>& work) {
        // Turns true only when Atomically has returned, so work that was left early or didn't run
        // at all is reported as a failure too. The posted lambda refers to this variable and to
        // work, which is why the method waits for the loop.
        bool done = false;
        loop.SafePost([&] {
            writer->Atomically([&] { work(*writer); });
            done = true;
        });
        if (!loop.RunOut(std::chrono::minutes(10)) || !done)
            throw std::runtime_error("the write has failed");
    }

    // With 5,000 mails, Newest(30) gives the ids 4971 to 5000. The count must not exceed mails, or
    // the ids would fall to zero and below.
    id_set_t Newest(int count) const {
        id_set_t ids;
        for (int id = mails; id > mails - count; --id)
            ids.insert(id);
        return ids;
    }

    const int mails;
    const boost::shared_ptr<CEMailContext> context = boost::make_shared<CEMailContext>(0);
    IEMailDatabaseReadManager reader;
    boost::shared_ptr<Store> writer;
    CEMailWriteDatabaseLoop& loop = *CEMailWriteDatabaseLoop::GetInstance();
};

void Sizes(benchmark::internal::Benchmark* row) {
    // Real time also covers what other threads do for the benchmark, which the CPU time of the
    // calling thread would leave out.
    row->Arg(5000)->Arg(50000)->UseRealTime()->Unit(benchmark::kMicrosecond);
}

// Loads the parts of one conversation mail by mail. For 5,000 mails it is conversation 1666, with
// the mails 4996 to 4998. Each valid object counts as one row, each list with its length.
std::size_t OpenConversation(Mailbox& box) {
    std::size_t rows = 0;
    for (const int id : box.reader.GetEMailIdListByGroupId(box.mails / 3))
        rows += box.reader.GetEMailContent(id).IsValid() + box.reader.GetEMailLinkList(id).size() +
                box.reader.QueryEMailPartList(id).size() + box.reader.GetEMailTextPart(id).IsValid();
    return rows;
}

// A query gives the number of rows that it has found.
void Read(benchmark::State& state, std::size_t (*query)(Mailbox&)) {
    Mailbox box(state.range());
    for (auto _ : state)
        state.counters["rows"] = query(box);
}

// The expression becomes the body of a lambda without captures, which converts to the function
// pointer that Read takes. The variable arguments let it contain commas.
#define READ(name, ...)                                                                                      \
    BENCHMARK_CAPTURE(Read, name, [](Mailbox& box) -> std::size_t { return __VA_ARGS__; })                   \
        ->Apply(Sizes)                                                                                       \
        ->Iterations(200)

READ(InboxPage, box.reader.QueryGroupListForFolder(kInbox, kPage).size());
READ(OldFolderPage, box.reader.QueryGroupListForFolder(kOld, kPage).size());
READ(SentPage, box.reader.QueryGroupListForFolder(kSent, kPage).size());
READ(UnreadOfVips, box.reader.QueryGroupListForVIPUnread(kInbox, 0).size());
READ(UnreadList, box.reader.GetUnseenGroupList(kInbox, kPage).size());
READ(UnreadCount, box.reader.GetFolderUnseenCount(kInbox));
READ(StarredList, box.reader.QueryEMailFavList(kPage).size());
READ(CategoryList, box.reader.GetContactGroupThreadList(2, kPage).size());
READ(SearchHints, box.reader.QueryLatestNInboxList(10).size() + box.reader.QueryLatestNDraftList(10).size());
READ(OpenConversation, OpenConversation(box));
// These conversations exist in both sizes and hold nine mails: 1 to 3, 298 to 300 and 2998 to
// 3000.
READ(MailsOfAPage, box.reader.GetEMailListByGroupIdList({1, 100, 1000}).size());
READ(PreloadTexts, box.reader.GetBatchEMailTextPart(box.Newest(kPage)).size());
READ(LinksOf1000, box.reader.GetEMailLinkListByEmailIdList(box.Newest(1000)).size());
READ(AttachmentPage, box.reader.QueryPartListForShow(kPage, {}).size());
// These grow with the correspondent's mails, and with the folder.
READ(Correspondent, box.reader.QueryEMailConversation({8, 15}, kPage).size());
// The smaller mailbox has 4,051 links to this folder, namely the mails 501 to 5001 without the 450
// multiples of ten. The larger one has 44,551.
READ(FolderSize, box.reader.GetEMailLinkCountByFolder(kInbox));

void MarkRead(benchmark::State& state, int count) {
    Mailbox box(state.range());
    for (auto _ : state)
        box.Write([&](Store& store) {
            for (auto& mail : store.GetEMailContentList(box.Newest(count))) {
                // Flipping the state, instead of setting it, gives each iteration a real change to
                // write.
                mail->SetReaded(!mail->IsReaded());
                mail.Update();
            }
        });
}
BENCHMARK_CAPTURE(MarkRead, One, 1)->Apply(Sizes)->Iterations(200);
BENCHMARK_CAPTURE(MarkRead, Thousand, 1000)->Apply(Sizes)->Iterations(10);

void Delete1000(benchmark::State& state) {
    Mailbox box(state.range());
    for (auto _ : state)
        box.Write([&](Store& store) {
            for (auto& mail : store.GetEMailContentList(box.Newest(1000)))
                if (mail->RemoveLink(mail->GetLinks().front()))
                    mail.Delete();
        });
}
// One iteration only, because a second would ask for the same thousand ids, which are gone by
// then.
BENCHMARK(Delete1000)->Apply(Sizes)->Iterations(1);

void SaveBody(benchmark::State& state) {
    Mailbox box(state.range());
    int id = box.mails;
    for (auto _ : state)
        box.Write([&](Store& store) {
            // The id is lowered before use, so 200 iterations on 5,000 mails write the bodies of
            // 4999 down to 4800, each once. kFill has given them texts of 1,000 characters, which
            // 20,000 replace.
            auto text = store.GetOrCreateEMailTextPart(--id);
            text->m_text.assign(20000, 'x');
            text.Update();
            store.GetEMailContent(id).Update();
        });
}
BENCHMARK(SaveBody)->Apply(Sizes)->Iterations(200);

} // namespace
