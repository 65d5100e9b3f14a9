#pragma once

#include "OrmLib/orm/Database.h"
#include "Postwerk/email/store/FolderType.h"
#include "Postwerk/email/store/bean/EMailFolderBean.h"

#include <charconv>

// How the store's statements are run. Values follow the text in the order of their places, whose names
// differ.
//
// SQLite likes to start a join at the folder, and then reads all of it. "cross join" fixes the order of the
// tables, and a "+" before a column keeps its index out of the choice.
namespace Varnu::PluginNS::EMailNS {

template <class T>
BeanListT<T> BindAndQuery(ZQ::ORM::PrepareQueryT<T>& query, [[maybe_unused]] std::string_view sql,
                          const auto&... values) {
    [[maybe_unused]] const auto nextName = [&sql] {
        sql.remove_prefix(sql.find('{') + 1);
        return sql.substr(0, sql.find('}'));
    };
    (query.Bind(nextName(), values), ...);
    BeanListT<T> rows;
    query.Query(rows);
    return rows;
}

// Beans, by a whole text or by what follows "select me.* from <table> me".
template <class Bean>
BeanListT<Bean> Rows(ZQ::ORM::CDatabase& database, const std::string& sql, const auto&... values) {
    return BindAndQuery(database.PrepareQuery<Bean>()->Set(sql), sql, values...);
}

template <class Bean>
BeanPointerT<Bean> FirstRow(ZQ::ORM::CDatabase& database, const std::string& sql, const auto&... values) {
    const auto rows = Rows<Bean>(database, sql + " limit 1", values...);
    return rows.empty() ? BeanPointerT<Bean>() : rows.front();
}

template <class Bean>
BeanListT<Bean> AllRows(ZQ::ORM::CDatabase& database) {
    BeanListT<Bean> rows;
    database.QueryAllBean(rows);
    return rows;
}

// Rows that are no table's, of a class with TableMetaInfo.
template <class Record>
BeanListT<Record> Records(ZQ::ORM::CDatabase& database, const std::string& sql, const auto&... values) {
    return BindAndQuery(database.PrepareQuery<Record>()->SimpleSet(sql), sql, values...);
}

template <class Value>
struct valueBean_t {
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor) { visitor& ZQ::ORM::OrmFieldT("value", value); }
    Value value{};
};

// The result column named "value".
template <class Value, class List = std::vector<Value>>
List Values(ZQ::ORM::CDatabase& database, const std::string& sql, const auto&... values) {
    List list;
    for (const auto& row : Records<valueBean_t<Value>>(database, sql, values...))
        list.insert(list.end(), std::move(row->value));
    return list;
}

// A statement that gives no rows. Neither hooks nor the session learn of it.
void Execute(ZQ::ORM::CDatabase& database, const std::string& sql, const auto&... values) {
    Records<valueBean_t<int>>(database, sql, values...);
}

id_set_t Ids(ZQ::ORM::CDatabase& database, const std::string& sql, const auto&... values) {
    return Values<int, id_set_t>(database, sql, values...);
}

int Count(ZQ::ORM::CDatabase& database, const std::string& from, const auto&... values) {
    return Values<int>(database, "select count(1) value " + from, values...).at(0);
}

// Gives the first `limit` rows of a list without reading all that could be on it. Mostly they are among the
// newest few, which `among` is asked to look through; only when they aren't does `everywhere` run.
auto NewestFirst(int limit, const auto& among, const auto& everywhere) {
    if (limit < 0)
        return everywhere();
    for (const long long times : {2, 10})
        if (auto rows = among(times * limit); std::ssize(rows) == limit)
            return rows;
    return everywhere();
}

// Those of the texts that are decimal numbers.
template <class Number>
std::vector<Number> ToNumbers(const std::vector<std::string>& texts) {
    std::vector<Number> numbers;
    for (const std::string& text : texts) {
        Number number;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
        if (error == std::errc() && end == text.data() + text.size())
            numbers.push_back(number);
    }
    return numbers;
}

// Conditions on the mail "e". The trash may be 0.
inline const std::string kMailInFolder = "exists(select 1 from emailFolderLinkBean_t l where "
                                         "l.emailRecordId=e.contentid and +l.folderId={folder})";
inline const std::string kMailOutsideTrash =
    "exists(select 1 from emailFolderLinkBean_t l where l.emailRecordId=e.contentid and l.folderId<>{trash})";
inline std::string FoldersOfType(folder_type_t type, int orFlags = 0) {
    return "(select recordid from emailFolderBean_t where m_folderType=" + std::to_string(type) +
           " or m_flags&" + std::to_string(orFlags) + ")";
}
// Where mail lies of which a server thinks that its sender is another, or a nuisance.
inline const std::string kSpamFolders = FoldersOfType(folder_junk, CEMailFolderBean::kLikeJunk);
inline const std::string kSpamAndOtherTrash =
    FoldersOfType(folder_junk, CEMailFolderBean::kLikeJunk | CEMailFolderBean::kLikeTrash);
inline const std::string kMailOutsideTrashAndSpam =
    "exists(select 1 from emailFolderLinkBean_t l where l.emailRecordId=e.contentid"
    " and l.folderId<>{trash} and l.folderId not in " +
    kSpamAndOtherTrash + ")";
// Anybody can send a mail in the person's name. It comes to the inbox, or lies in a folder that others can
// fill, and never in Sent.
inline const std::string kIsFromPerson = "e.fromaddressId=0 and (e.uniqueId glob 'qzt_*' or"
                                         " ifnull((select max(f.m_folderType=" +
                                         std::to_string(folder_sent) +
                                         ") >= max(f.m_folderType=" + std::to_string(folder_inbox) +
                                         " or f.m_flags&" + std::to_string(CEMailFolderBean::kOfOthers) +
                                         ")"
                                         " from emailFolderLinkBean_t k"
                                         " cross join emailFolderBean_t f on f.recordid=k.folderId"
                                         " where k.emailRecordId=e.contentid), true))";
// Of these, the mails that have gone out and still lie in Sent: no draft, and nothing that was only archived.
inline const std::string kIsSent =
    "e.fromaddressId=0 and exists(select 1 from emailFolderLinkBean_t k where k.emailRecordId=e.contentid"
    " and +k.folderId in " +
    FoldersOfType(folder_sent) + ")";
// Takes a list as one value, so that the text is the same for all lists.
inline const std::string kInList = " in (select value from json_each({list}))";

} // namespace Varnu::PluginNS::EMailNS
