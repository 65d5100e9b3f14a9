/*
 * Stores and finds the two kinds of mail parts: texts, keyed by the mail's id, and attachments,
 * keyed by a string and tied to their mail by contentid. Lookups by key use QueryForId, the others
 * pass SQL to the templates of Queries.h, where values must follow the order of their places in
 * the text. The GetOrCreate methods insert only after a lookup has found nothing. AddRareTexts and
 * GetMailsWithoutText work together: the first adds empty text rows, which the second then lists
 * like others whose text hasn't come.
 */
#include "Postwerk/email/store/EMailDatabaseManager.h"
#include "Postwerk/email/store/query/Queries.h"

namespace Varnu::PluginNS::EMailNS {

using Text = CEMailTextPartBean;
using Part = CEMailAttachmentPartBean;

namespace {

// As SQLite's upper(), which knows only ASCII.
std::string Upper(std::string text) {
    for (char& c : text)
        if (c >= 'a' && c <= 'z')
            c -= 'a' - 'A';
    return text;
}

// How a file name with that extension ends, in three characters at most.
std::string Ending(const std::string& extension) {
    // Matches what the query takes from the file name with substr(-3, 3): "pdf" gives "PDF", "js"
    // gives ".JS" and "docx" gives "OCX".
    return Upper(extension.size() < 3 ? "." + extension : extension.substr(extension.size() - 3));
}

} // namespace

BeanPointerT<Text> IEMailDatabaseReadManager::GetEMailTextPart(int mailId) {
    return m_database.QueryForId<Text>(std::to_string(mailId));
}

BeanListT<Text> IEMailDatabaseReadManager::GetBatchEMailTextPart(const id_set_t& mailIds) {
    // Mails without a text row are simply absent from the result, so match rows by contentid and
    // not by position.
    return Rows<Text>(m_database, "where contentid" + kInList, mailIds);
}

BeanPointerT<Text> CEMailDatabaseManager::GetOrCreateEMailTextPart(int mailId) {
    if (const auto found = GetEMailTextPart(mailId); found.IsValid())
        return found;
    Text text;
    // The key has to be the mail's id, or the next GetEMailTextPart would miss this row.
    text.m_key = std::to_string(mailId);
    text.contentid = mailId;
    return CreateEMailTextPart(text);
}

BeanPointerT<Text> CEMailDatabaseManager::CreateEMailTextPart(const Text& part) {
    return m_database.CopyBean(part);
}

void CEMailDatabaseManager::AddRareTexts() {
    // Turns an unnamed text attachment into the text of a mail that has none. Grouping leaves one
    // row per mail, which the key, being the mail's id, requires; "not exists" lets the statement
    // run again without adding a second one. m_text stays empty, so that GetMailsWithoutText finds
    // the mail.
    m_database.ExecuteSql(
        "insert into emailTextPartBean_t (m_key, m_mimeType, m_partId, m_len, m_fileName, m_encoding,"
        " m_charset, m_contentId, m_inline, contentid, m_text)"
        " select e.contentid, m_mimeType, m_partId, m_len, '', m_encoding, m_charset, m_contentId, 0,"
        " e.contentid, '' from emailContentBean_t e"
        " cross join emailAttachmentPartBean_t p on p.contentid=e.contentid"
        " where e.m_summary='' and e.m_hastext=0 and p.beantype=0 and p.m_fileName=''"
        " and p.m_mimeType like 'text/%' and p.m_mimeType<>'text/calendar'"
        " and not exists (select 1 from emailTextPartBean_t t where t.contentid=e.contentid)"
        " group by e.contentid");
}

// The summary comes with the text, and has an index: it is much shorter.
std::vector<int> CEMailDatabaseManager::GetMailsWithoutText() {
    // The mails come first in the join, so only for those without a summary is the text row read.
    // A mail without any text row isn't listed.
    return Values<int>(m_database, "select e.contentid value from emailContentBean_t e"
                                   " cross join emailTextPartBean_t t on t.contentid=e.contentid"
                                   " where e.m_summary='' and t.m_text='' order by e.display_priority");
}

BeanListT<Part> IEMailDatabaseReadManager::QueryEMailPartList(int mailId) {
    return Rows<Part>(m_database, "where contentid={mail} order by rowid", mailId);
}

BeanListT<Part> IEMailDatabaseReadManager::QueryEMailPartListByKeyList(const std::set<std::string>& keys) {
    // The elements of a set can't be changed, hence the copy. A double quote becomes a single one
    // before the search: a"b is looked up as a'b.
    std::vector<std::string> wanted(keys.begin(), keys.end());
    for (std::string& key : wanted)
        std::ranges::replace(key, '"', '\'');
    return Rows<Part>(m_database, "where m_key" + kInList, wanted);
}

std::set<std::string> IEMailDatabaseReadManager::QueryEMailPartListByEmailIdList(const id_set_t& mailIds) {
    // Gives the keys of the parts, not the parts themselves.
    return Values<std::string, std::set<std::string>>(
        m_database, "select m_key value from emailAttachmentPartBean_t where contentid" + kInList, mailIds);
}

BeanPointerT<Part> IEMailDatabaseReadManager::GetAttachmentPartListByLocalPath(const std::string& path) {
    // If several parts share the path, any one of them may come; if none has it, the pointer is
    // empty.
    return FirstRow<Part>(m_database, "where localpath={path}", path);
}

// Both filters must hold, and an empty one lets everything pass. The text may stand in the
// subject, the file name or the sender.
BeanListT<Part> IEMailDatabaseReadManager::QueryPartListForShow(
    int limit, const std::tuple<std::string, std::vector<std::string>>& filter) {
    const std::string& text = std::get<0>(filter);
    std::vector<std::string> endings;
    std::ranges::transform(std::get<1>(filter), std::back_inserter(endings), Ending);

    // What was held back as spam would stand there among the files of friends.
    const std::string rest = " where e.contentid=me.contentid and me.beantype=0 and me.m_inline<>1"
                             " and not exists(select 1 from emailFolderLinkBean_t l where"
                             " l.emailRecordId=me.contentid and +l.folderId in " +
                             kSpamFolders +
                             ")"
                             " and ({anyText} or instr(folded(e.m_subject), folded({subject}))"
                             " or instr(folded(me.m_fileName), folded({name}))"
                             " or instr(folded(e.m_from), folded({sender})))"
                             " and ({anyEnding} or upper(substr(me.m_fileName, -3, 3))" +
                             kInList + ") order by e.display_priority desc, me.rowid limit {limit}";
    // The places in "from" precede those in "rest", so its values are bound first. The text is
    // bound four times: as the switch that turns its filter off, then once for each column
    // searched.
    const auto query = [&](const std::string& from, const auto&... first) {
        return Rows<Part>(m_database, from + rest, first..., text.empty(), text, text, text, endings.empty(),
                          endings, limit);
    };
    // With a limit of 50, the newest 100 mails are searched, then the newest 500, then all. A
    // window's result counts only when it is full, as a shorter one may merely mean that older
    // mails hold the rest.
    return NewestFirst(
        limit,
        [&](long long newest) {
            // The inner limit counts mails, the outer one attachments. The inner select must offer
            // each column of "e" that the common conditions and the order use.
            return query("select me.* from (select contentid, m_subject, m_from, display_priority"
                         " from emailContentBean_t order by display_priority desc limit {newest}) e"
                         " cross join emailAttachmentPartBean_t me",
                         newest);
        },
        [&] { return query("cross join emailContentBean_t e"); });
}

BeanPointerT<Part> CEMailDatabaseManager::GetAttachmentPart(const std::string& key) {
    return m_database.QueryForId<Part>(key);
}

BeanListT<Part> CEMailDatabaseManager::GetInvitations() {
    return Rows<Part>(m_database, "where beantype=1 order by me.rowid"); // the index needs the number
}

BeanPointerT<Part> CEMailDatabaseManager::GetOrCreateAttachmentPart(const std::string& key, int beanType,
                                                                    int mailId) {
    // A part that exists keeps its own type and mail; beanType and mailId matter only for a new
    // one.
    if (const auto found = GetAttachmentPart(key); found.IsValid())
        return found;
    Part part;
    part.m_key = key;
    part.beantype = beanType;
    part.contentid = mailId;
    return CreateAttachmentPart(part);
}

BeanPointerT<Part> CEMailDatabaseManager::CreateAttachmentPart(const Part& part) {
    return m_database.CopyBean(part);
}

int CEMailDatabaseManager::GetNotInlineAttachmentCount(int mailId) {
    return Count(m_database, "from emailAttachmentPartBean_t where contentid={mail} and m_inline<>1", mailId);
}

} // namespace Varnu::PluginNS::EMailNS
