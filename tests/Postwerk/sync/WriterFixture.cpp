/*
 * Builds the records that a server's answer would hold, passes them to the writer of a test
 * account and reads the outcome back with SQL. The writer works asynchronously, so the helpers
 * that post something settle before they return a result, and Sql settles before it reads. The
 * destructor settles once more and checks the tables, which makes that check a part of each test
 * that uses the fixture.
 */
#include "tests/Postwerk/sync/WriterFixture.h"

#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/folder/EMailSystemFolderBuilder.h"
#include "Postwerk/email/protocol/EMailDllFolderInfo.h"
#include "platform/mailwire/record/DllJsonData.h"

using namespace Varnu::PluginNS;
using json11::Json;

Json WriterFixture::Mail::to_json() const {
    // UID 7 gets 1700000007. The remainder keeps the sum within an int for high UIDs, so dates
    // follow the UIDs only within a block of 100000: 100007 has the date of 7 again.
    const int date = 1'700'000'000 + static_cast<int>(uid % 100'000);
    Json::object allHeaders = header, all = record;
    // insert leaves a key that is already there alone, so what a test has put into header wins
    // over these defaults. The same holds for record below, where a test's own body replaces the
    // plain text part.
    allHeaders.insert({{"message-id", subject},
                       {"subject", subject},
                       {"date", date - 5},
                       {"from", Address("ann@example.org", "Ann")},
                       {"to", Json::array{Address("me@example.org")}},
                       {"references", references}});
    all.insert({{"uid", static_cast<int>(uid)},
                {"serverdate", date},
                {"flag", flags},
                {"header", allHeaders},
                {"body", Part("1", "text/plain")}});
    return all;
}

Json WriterFixture::Address(const std::string& address, const std::string& name) {
    return Json::object{{"email", address}, {"name", name}};
}

Json WriterFixture::Part(const std::string& id, const std::string& type, Json::object header,
                         const Json& content) {
    // A header that brings its own content-type keeps it, and the type argument then has no
    // effect.
    header.insert({{"partid", id}, {"length", 10}, {"content-type", Json::object{{"mime", type}}}});
    return Json::object{{"header", header}, {"content", content}};
}

Json WriterFixture::Multipart(const std::string& subtype, const Json::array& children) {
    const Json type = Json::object{{"mime", "multipart/" + subtype}};
    return Json::object{{"header", Json::object{{"content-type", type}}}, {"children", children}};
}

CMiniComPointerT<IDllList> WriterFixture::ListOf(const Json::array& records) {
    CMiniComPointerT<IDllList> list;
    CMiniComPointerT<IDllJsonData>(new DllJsonData(records))->GetList(list.Receive());
    return list;
}

// m_account is declared before the ids and so exists when they are initialised from it.
WriterFixture::WriterFixture()
    : m_inbox(m_account.AddFolder("INBOX", folder_inbox))
    , m_sent(m_account.AddFolder("Sent", folder_sent))
    , m_trash(m_account.AddFolder("Trash", folder_trash)) {
    m_account.Services().EMailFolderMapping()->SyncFromDb();
}

WriterFixture::~WriterFixture() {
    // Work still in the queue would otherwise change the tables during the check. The account
    // outlives this body, since members are destroyed after it.
    Settle();
    Tables(m_account.Folder()).ExpectConsistent();
}

int WriterFixture::AddFolderOfOthers(const std::string& name) const {
    const int id = m_account.AddFolder(name);
    m_account.Write([&](auto& database) {
        auto folder = database.GetFolder(id);
        folder->SetOfOthers(true);
        folder.Update();
    });
    return id;
}

std::map<std::string, int> WriterFixture::ListFolders(const std::vector<std::string>& names) const {
    std::vector<boost::shared_ptr<EMailDllFolderInfo>> folders;
    for (const auto& [name, mark] :
         {std::pair("INBOX", ""), {"Sent", "\\Sent"}, {"Trash", "\\Trash"}, {"Junk", "\\Junk"}})
        folders.push_back(boost::make_shared<EMailDllFolderInfo>(name, mark));
    // The right side of the assignment is evaluated before the folder is appended: the first name
    // gets 4, the number of system folders, and the next one 5, so no two of them share a number.
    for (const std::string& name : names)
        folders.emplace_back(boost::make_shared<EMailDllFolderInfo>(name, ""))->uidValidity = folders.size();
    for (const auto& folder : folders)
        folder->delimiter = "/";
    m_account.Services().EMailSystemFolderBuilder()->Build(folders);
    Writer().AsyncCheckFolder(folders, {});
    Settle();
    std::map<std::string, int> ids;
    for (const auto& folder : m_account.Read().GetFolderList())
        ids[folder->m_folderName] = folder->recordid;
    return ids;
}

bool WriterFixture::Store(int folderId, const std::vector<Mail>& mails) {
    Json::array records;
    for (const Mail& mail : mails)
        records.push_back(mail.to_json());
    bool isStored = false;
    // The callback writes to a local variable, so Settle must come before the return. Without a
    // callback the result stays false.
    Writer().AsyncEMailHeaderContent(folderId, ListOf(records),
                                     [&](const auto&, bool isWhole) { isStored = isWhole; });
    Settle();
    return isStored;
}

void WriterFixture::Settle() {
    StoreAccount::Settle();
}

// What was posted before is written by the time of the query, so a test can call the writer and
// read at once.
WriterFixture::Rows WriterFixture::Sql(const std::string& sql) const {
    Settle();
    return Tables(m_account.Folder())(sql);
}

// Takes the first match; at throws when no mail has the subject. The subject is put into the
// statement as it is and must not contain a single quote.
int WriterFixture::IdOf(const std::string& subject) const {
    return std::stoi(
        Sql("select contentid from emailContentBean_t where m_subject = '" + subject + "'").at(0));
}
