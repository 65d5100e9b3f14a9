/*
 * Keeps one full-text row per mail in "ft.db", with a small order row beside it under the same id
 * that holds the sort priority and what the full-text row contains. Apply merges a batch of
 * changes to one per mail, looks up what is held, and removes or writes the rows in one
 * transaction; Search passes the open database on to SearchIndex. Before texts are stored they get
 * extra lines with other spellings, so that a plain search finds them. Operations open the file
 * themselves through __Open, and after damage RemoveIfDamaged deletes it, so that the next
 * operation starts an empty one.
 */
#include "Postwerk/email/store/fulltext/SearchIndexFile.h"

#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/format/WithoutAccents.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PathManager.h"
#include "Postwerk/email/store/fulltext/SearchQuery.h"
#include "Postwerk/email/store/fulltext/WordsWithin.h"
#include "Postwerk/email/store/query/Queries.h"

#include <algorithm>
#include <boost/algorithm/string/join.hpp>
#include <boost/algorithm/string/replace.hpp>
#include <cctype>
#include <ranges>
#include <unordered_set>

namespace Varnu::PluginNS {

using namespace EMailNS;

namespace {

// FTS4 ignores column types and constraints, so the key that counts is the built-in docid, which
// __Write sets to the mail id. The tokenizer must be the one that temp.searchWords uses, or typed
// words would be split differently from stored ones.
constexpr char kCreateTable[] =
    "CREATE VIRTUAL TABLE IF NOT EXISTS emailSearchBean_t USING fts4(emailid varchar(40) PRIMARY KEY,"
    "display_priority bigint,fromName TEXT,\t\t\t\t\t\t\t   fromMail TEXT,toMail TEXT, ccMail TEXT, "
    "attList TEXT,subject TEXT,content TEXT,tokenize=icu zh_CN,notindexed=emailid,"
    "notindexed=display_priority);";

// With the parts of what is one word to the index, as "_" and a forgotten blank join them, and without the
// accents and dots that many people don't type.
std::string WithOtherForms(const std::string& text) {
    // "foo_bar v1.2." becomes "foo_bar v1.2.", then the lines "foo bar" and "v1 2.", then what
    // WordsWithin finds. The original always stays in front, and a word that comes out unchanged
    // adds nothing.
    constexpr std::string_view kBlanks = " \t\r\n";
    std::string forms;
    for (std::size_t start = 0, end = 0; start < text.size(); start = end + 1) {
        end = std::min(text.find_first_of(kBlanks, start), text.size());
        std::string word = text.substr(start, end - start);
        for (std::size_t i = 0; i < word.size(); ++i) {
            // A dot is parted only from a letter, digit or non-ASCII byte behind it; the blank
            // assumed after the last character leaves a final full stop alone.
            const unsigned char next = i + 1 < word.size() ? word[i + 1] : ' ';
            if (word[i] == '_' || (word[i] == '.' && (next >= 0x80 || std::isalnum(next))))
                word[i] = ' ';
        }
        // WithoutAccents is for Latin and Greek letters, so this Cyrillic pair is handled here.
        boost::replace_all(word, "ё", "е");
        boost::replace_all(word, "Ё", "Е");
        word = WithoutAccents(word);
        if (text.compare(start, end - start, word) != 0)
            forms += "\n" + word;
    }
    return text + forms + WordsWithin(text);
}

// Gives a text that was written by older rules the forms that it lacks. Whether there were any.
bool Renew(std::string& text) {
    // The old text may already hold some forms, so they are all computed again and only unknown
    // lines are taken. With "a_b\na b" the new line "a b" is known from the text itself, nothing
    // is added, and the result is false.
    const std::string whole = WithOtherForms(text);
    std::unordered_set<std::string_view> known;
    std::string added;
    for (std::size_t start = 0, end = 0; whole.size() > text.size() && start < whole.size();
         start = end + 1) {
        end = std::min(whole.find('\n', start), whole.size());
        const std::string_view line(whole.data() + start, end - start);
        // Lines of the old text are noted but not added: appended ones begin behind a line end at
        // text.size(), hence the strict comparison. The views point into whole, which stays
        // untouched meanwhile.
        if (known.insert(line).second && start > text.size())
            added.append("\n").append(line);
    }
    text += added;
    return !added.empty();
}

// A row of the full-text table.
struct CEMailSearchBean {
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor) {
        using ZQ::ORM::OrmFieldT;
        visitor& OrmFieldT("subject", subject) & OrmFieldT("content", content) &
            OrmFieldT("fromName", fromName) & OrmFieldT("fromMail", fromMail) & OrmFieldT("toMail", toMail) &
            OrmFieldT("ccMail", ccMail) & OrmFieldT("attList", attList) &
            OrmFieldT("display_priority", display_priority);
    }

    // Overwrites just what the change brings, so for an existing row the old texts must have been
    // loaded first.
    void Take(const index_change_t& change) {
        if (change.text)
            content = WithOtherForms(*change.text);
        if (!change.header)
            return;
        subject = WithOtherForms(change.header->subject);
        fromName = WithOtherForms(change.header->fromName);
        fromMail = WithOtherForms(change.header->fromMail);
        toMail = WithOtherForms(change.header->toMail);
        ccMail = WithOtherForms(change.header->ccMail);
        display_priority = change.header->display_priority;
        // An empty list doesn't clear the stored names; Merge keeps to the same rule.
        if (!change.header->attList.empty())
            attList = WithOtherForms(boost::join(change.header->attList, "\n"));
    }

    bool Renew() {
        bool isChanged = false;
        // The |= doesn't stop at the first changed text, so all seven are brought up to date.
        for (std::string* text : {&subject, &content, &attList, &fromName, &fromMail, &toMail, &ccMail})
            isChanged |= PluginNS::Renew(*text);
        return isChanged;
    }

    std::string subject, content, fromName, fromMail, toMail, ccMail, attList;
    // A text that is written before its header keeps this 0, and sorts last until a header brings
    // the priority.
    unsigned long long display_priority = 0;
};

struct order_row_t {
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor) {
        visitor& ZQ::ORM::OrmFieldT("id", id) & ZQ::ORM::OrmFieldT("contents", contents);
    }

    int id = 0;
    int contents = 0;
};

// The condition is appended as SQL, with its placeholders filled from the values; an empty one
// reads the whole table. Ids without a row are missing from the result.
std::unordered_map<int, int> ReadContents(CEMailDatabase& index, const std::string& condition,
                                          const auto&... values) {
    std::unordered_map<int, int> contents;
    for (const auto& row :
         Records<order_row_t>(index, "select id, contents from emailSearchOrder_t " + condition, values...))
        contents[row->id] = row->contents;
    return contents;
}

// One change for each mail, by rising id: the index has to write its pending words out whenever the id falls.
std::map<int, index_change_t> Merge(std::vector<index_change_t> changes) {
    std::map<int, index_change_t> merged;
    for (index_change_t& change : changes) {
        // When the id is known already, try_emplace leaves its argument unmoved, so the change can
        // still be read below.
        const auto [known, isFirst] = merged.try_emplace(change.mailId, std::move(change));
        if (isFirst)
            continue;
        index_change_t& sum = known->second;
        // A removal voids what was gathered before it. What comes with it or later is added again,
        // and the flag stays, so the old row goes before the new one is written.
        if (change.remove)
            sum = {change.mailId, true};
        // Header with "a.pdf", then header without attachments: the name is carried over. The
        // header is shared and const, hence the copy.
        if (change.header && sum.header && change.header->attList.empty()) {
            const auto header = boost::make_shared<FullTextContext_t>(*change.header);
            header->attList = sum.header->attList;
            change.header = header;
        }
        if (change.header)
            sum.header = change.header;
        if (change.text)
            sum.text = std::move(change.text);
    }
    return merged;
}

} // namespace

void CSearchIndexFile::__Open() {
    if (m_isOpen)
        return;
    try {
        m_database.OpenPrivateFile("ft.db");
        m_database.ExecuteSql(kCreateTable);
        // A temporary table lives as long as the connection, so each opening makes it again.
        // SearchIndex splits the typed text with it.
        m_database.ExecuteSql("create virtual table temp.searchWords using fts3tokenize(icu, zh_CN)");
        __Transaction([this] { __MakeOrderTable(); });
    } catch (...) {
        m_database.Close();
        throw;
    }
    // Set only after everything has succeeded: until then Interrupt leaves the database alone.
    const std::lock_guard lock(m_openMutex);
    m_isOpen = true;
}

// A file without this table has its rows numbered in another way. They go, and catching up makes them anew.
void CSearchIndexFile::__MakeOrderTable() {
    if (Count(m_database, "from sqlite_master where name='emailSearchOrder_t'") > 0)
        return;
    // The table surely exists, as __Open has just created it if need be; in a new file it is
    // merely empty.
    m_database.ExecuteSql("drop table emailSearchBean_t");
    m_database.ExecuteSql(kCreateTable);
    m_database.ExecuteSql(
        "create table emailSearchOrder_t(id integer primary key, priority bigint, contents integer)");
}

// Work that throws is rolled back and its exception passed on. A begin or commit that fails
// becomes a CDatabaseError.
void CSearchIndexFile::__Transaction(const boost::function<void()>& work) {
    if (m_database.BeginTransaction() != 0)
        throw ZQ::ORM::CDatabaseError(m_database.GetTransactionError());
    try {
        work();
    } catch (...) {
        m_database.RollbackTransaction();
        throw;
    }
    if (m_database.CommitTransaction() != 0)
        throw ZQ::ORM::CDatabaseError(m_database.GetTransactionError());
}

void CSearchIndexFile::Apply(std::vector<index_change_t> changes) {
    __Open();
    const auto merged = Merge(std::move(changes));
    const auto keys = std::views::keys(merged);
    auto held = ReadContents(m_database, "where id" + kInList, std::vector(keys.begin(), keys.end()));
    __Transaction([&] {
        for (const auto& [id, change] : merged) {
            // Erasing the entry as well makes the lookup below yield 0, so a header or text in the
            // same change is written as a new row.
            if (change.remove && held.erase(id))
                __Remove(id);
            const auto known = held.find(id);
            const int contents = known == held.end() ? 0 : known->second;
            // A change with neither header nor text asks for renewal alone: held contents of 3 are
            // below kRules and get written, 11 is current and 0 means no row, so both are skipped.
            if (change.header || change.text || (contents != 0 && contents < kRules))
                __Write(change, contents);
        }
    });
}

void CSearchIndexFile::__Remove(int mailId) {
    Execute(m_database, "delete from emailSearchBean_t where docid={id}", mailId);
    Execute(m_database, "delete from emailSearchOrder_t where id={id}", mailId);
}

// A full-text row can only be written whole.
void CSearchIndexFile::__Write(const index_change_t& change, int heldContents) {
    const int id = change.mailId;
    // The mask drops the old rule number. Held 5 (rules 4, header) plus a new text gives 8 | 1 | 2
    // = 11.
    const int contents = kRules | (heldContents & (kHeader | kText)) | (change.header ? kHeader : 0) |
                         (change.text ? kText : 0);
    CEMailSearchBean row;
    if (heldContents != 0) {
        // The old texts are read before the row is deleted, or those that the change doesn't bring
        // would be lost.
        for (const auto& old :
             Records<CEMailSearchBean>(m_database, "select * from emailSearchBean_t where docid={id}", id))
            row = std::move(*old.GetBean());
        const bool isRenewed = heldContents < kRules && row.Renew();
        // If the newer rules add nothing to the texts, raising the number is enough and the costly
        // full-text row stays as it is.
        if (!isRenewed && !change.header && !change.text) {
            Execute(m_database, "update emailSearchOrder_t set contents={contents} where id={id}", contents,
                    id);
            return;
        }
        __Remove(id);
    }
    row.Take(change);
    Execute(
        m_database,
        "insert into emailSearchBean_t(docid, emailid, display_priority, fromName, fromMail, toMail, ccMail,"
        " attList, subject, content) values({id}, {emailid}, {priority}, {fromName}, {fromMail}, {to}, {cc},"
        " {attList}, {subject}, {content})",
        id, std::to_string(id), row.display_priority, row.fromName, row.fromMail, row.toMail, row.ccMail,
        row.attList, row.subject, row.content);
    // The priority is repeated here because searches sort by this table, and they find no mail
    // that lacks a row in it.
    Execute(m_database, "insert into emailSearchOrder_t values({id}, {priority}, {contents})", id,
            row.display_priority, contents);
}

std::vector<std::string>
CSearchIndexFile::Search(const CEMailFullTextSearchDatabase::conditions_t& conditions,
                         const CEMailFullTextSearchDatabase::names_t& names, int limit) {
    __Open();
    return SearchIndex(m_database, conditions, names, limit);
}

std::unordered_map<int, int> CSearchIndexFile::ListContents() {
    __Open();
    return ReadContents(m_database, "");
}

// The empty table is itself the message; its presence is all that TakeComplete looks for.
void CSearchIndexFile::LeaveComplete() {
    __Open();
    m_database.ExecuteSql("create table if not exists emailSearchComplete_t(id integer primary key)");
}

int CSearchIndexFile::TakeComplete() {
    __Open();
    if (Count(m_database, "from sqlite_master where name='emailSearchComplete_t'") == 0)
        return -1;
    m_database.ExecuteSql("pragma synchronous = full"); // what is written next may outlive a power cut
    m_database.ExecuteSql("drop table emailSearchComplete_t");
    m_database.ExecuteSql("pragma synchronous = normal");
    // Rows with only a header (9) or only a text (10) count, too.
    return Count(m_database, "from emailSearchOrder_t where contents>={rules}", kRules);
}

void CSearchIndexFile::CIndexDatabase::OnFileFailure(ZQ::ORM::FileFailure failure) {
    if (failure == ZQ::ORM::FileFailure::Damaged)
        isDamaged = true;
    else
        CEMailDatabase::OnFileFailure(failure);
}

bool CSearchIndexFile::RemoveIfDamaged() {
    // isDamaged is never reset, so m_wasRemoved is also what makes this true just once.
    if (!m_database.isDamaged || m_wasRemoved)
        return false;
    const auto services = m_database.GetContext()->AppRes();
    if (!services)
        return false;
    m_wasRemoved = true; // a disk that damages the next one, too, is not worth a third
    // Closing comes first, so that no connection holds the files and the next operation opens a
    // new one. The log and shared-memory files belong to the old database and must go with it.
    Close();
    for (const char* name : {"ft.db", "ft.db-wal", "ft.db-shm"})
        FileActionUtils::DeleteFile(services->PathManager()->GetFileInPrivateFolder(name));
    return true;
}

void CSearchIndexFile::Interrupt() {
    // Holding the lock keeps Close from taking the connection away during the call.
    const std::lock_guard lock(m_openMutex);
    if (m_isOpen)
        m_database.Interrupt();
}

void CSearchIndexFile::Close() {
    const std::lock_guard lock(m_openMutex);
    m_isOpen = false;
    m_database.Close();
}

} // namespace Varnu::PluginNS
