/*
 * Queries on correspondents: their addresses, the links between addresses and mails, their
 * categories, and figures drawn from sent and received mails. In a link, type 0 marks the sender
 * and type 1 a recipient. Queries that start from mails use a cross join, which makes SQLite read
 * the mails first and then their links. The SQL fragments from elsewhere, and kIsOneClick, refer
 * to the mail table as e, so a query that uses them must give it that name.
 */
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/email/store/EMailDatabaseManager.h"
#include "Postwerk/email/store/query/Queries.h"

namespace Varnu::PluginNS::EMailNS {

using Address = CEMailPureAddressBean;
using Link = CEMailAddressLinkBean;
using Category = CEMailContactGroupBean;

namespace Report {

// Adds the column mapping to the plain report row. The names must match the aliases in
// GetContactReportList.
struct contactReportBean_t : contact_report_single {
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor) {
        using ZQ::ORM::OrmFieldT;
        visitor& OrmFieldT("addressId", addressId) & OrmFieldT("address", address) &
            OrmFieldT("nickName", nickName) & OrmFieldT("fromMeCount", fromMeCount) &
            OrmFieldT("toMeCount", toMeCount) & OrmFieldT("totalCount", totalCount);
    }
};

} // namespace Report

// A row of GetWritings for one recipient; a 0 means that no mail of that kind was found.
struct writingBean_t {
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor) {
        using ZQ::ORM::OrmFieldT;
        visitor& OrmFieldT("addressId", addressId) & OrmFieldT("date", date) & OrmFieldT("begun", begun) &
            OrmFieldT("typed", typed);
    }
    int addressId = 0;
    unsigned int date = 0;
    // Packed so that one max() finds the latest date together with its mail. Date 3 and mail 5
    // give 3 * 2^31 + 5 = 6442450949; shifting right by 31 gives back 3, and the lower 31 bits
    // give 5. A 32-bit date shifted so far still fits a signed 64-bit integer.
    unsigned long long begun = 0; // the date, and in the lower bits the mail
    unsigned int typed = 0;
};

// One click on "Accept" or "Decline" answers any stranger's invitation: nobody has written to him. Other
// programs send a calendar part to him alone and say "Accepted: " in the person's language. A word as short
// as "Fwd: " passes an invitation on. Nor is a newsletter written to by whoever leaves it. A meeting's update
// also goes to those who have only answered.
const std::string kIsOneClick =
    "ifnull(m_subject like 'ACCEPTED:%' or m_subject like 'TENTATIVE:%' or m_subject like 'DECLINED:%' or "
    "m_subject like '已接受：%' or m_subject like '暂定：%' or m_subject like '已拒绝：%' or "
    "m_subject like '%unsubscribe%' or m_messageID like 'ical_modify_%' or "
    "(instr(cast(m_subject as blob), x'3A20') > 4 and m_messageID not like 'qzt_%@zorvan.local' and "
    "exists(select 1 from emailAttachmentPartBean_t p where p.contentid=e.contentid and p.beantype=1) and "
    "(select count(1) from emailAddressLinkBean_t r where r.contentid=e.contentid and r.linktype=1)=1), "
    "false)";

BeanPointerT<Address> IEMailDatabaseReadManager::GetPureEMailAddress(int addressId) {
    return m_database.QueryForId<Address>(addressId);
}

BeanListT<Address> IEMailDatabaseReadManager::GetPureEMailAddressList(const id_set_t& addressIds) {
    // Ids without a row are left out, so the list may be shorter than the set.
    return Rows<Address>(m_database, "where addressid" + kInList, addressIds);
}

BeanListT<Address> IEMailDatabaseReadManager::QueryEmailAddressAll() {
    return AllRows<Address>(m_database);
}

BeanListT<Address> IEMailDatabaseReadManager::QueryAddressListForContactGroup(int groupId, int) {
    return Rows<Address>(m_database, "where m_type={group}", groupId);
}

id_set_t IEMailDatabaseReadManager::GetAddressIdListAfter(int createDate) {
    // The given date itself is included, despite the name.
    return Ids(m_database, "select addressid value from emailPureAddressBean_t where m_createdate>={date}",
               createDate);
}

id_set_t IEMailDatabaseReadManager::GetInteractedAddressId() {
    // Takes recipients of sent mails that are more than a one-click answer. A mail without a
    // subject counts as written, because kIsOneClick turns null into false; otherwise "not" would
    // give null and drop it.
    return Ids(m_database, "select addressid value from emailPureAddressBean_t where m_latestemailId>0"
                           " and addressid in (select l.addressid from emailContentBean_t e"
                           " cross join emailAddressLinkBean_t l on l.contentid=e.contentid"
                           " where l.linktype=1 and " +
                               kIsSent + " and not " + kIsOneClick + ")");
}

// When that mail has gone, the address is left without a name, which mail in Spam gives to none.
id_set_t IEMailDatabaseReadManager::GetAddressIdsOfSpam(const id_set_t& addressIds) {
    // An address qualifies if no linked mail lies outside the Spam folders: with one mail in Spam
    // and one elsewhere it is left out. An address without links would pass that test by itself,
    // so the first condition asks for a link, or for the traces described above.
    return Ids(m_database,
               "select a.addressid value from emailPureAddressBean_t a where a.addressid" + kInList +
                   " and (exists(select 1 from emailAddressLinkBean_t l where l.addressid=a.addressid)"
                   " or (ifnull(a.m_name, '')='' and a.m_sentcount>0 and a.m_recvcount<=0))"
                   " and not exists(select 1 from emailAddressLinkBean_t l where l.addressid=a.addressid and"
                   " not exists(select 1 from emailFolderLinkBean_t s where s.emailRecordId=l.contentid and "
                   "+s.folderId in " +
                   kSpamFolders + "))",
               addressIds);
}

// A mail that the person has begun refers to no other, or to itself if this program has sent it. The answer
// to one without a proper id refers to none either, but another program lets a word like "Re:" begin its
// subject.
std::unordered_map<int, writing_t> IEMailDatabaseReadManager::GetWritings(int mailLimit) {
    // The limit applies to sent mails, before they are grouped by recipient, so an address written
    // to only in older mails has no entry. The flags are 0 or 1 and work as factors: a mail that
    // wasn't both begun and typed adds 0 to the maximum. The colon is sought in the first ten
    // characters alone, so "Re: lunch" isn't begun, while "Minutes of the day: 1" may be.
    std::unordered_map<int, writing_t> writings;
    for (const auto& row : Records<writingBean_t>(
             m_database,
             "select l.addressid addressId, max(e.serverdate) date, "
             "max(e.begun * e.typed * (e.serverdate << 31 | e.contentid)) begun, "
             "max(e.typed * e.serverdate) typed from (select contentid, serverdate, "
             "(ifnull(m_references, '') = '' and m_messageID not like 'qzt_%@zorvan.local' "
             "and substr(m_subject, 1, 10) not like '%:%' "
             "and substr(m_subject, 1, 10) not like '%\uff1a%') "
             "or instr(m_references, m_messageID) > 0 begun, not " +
                 kIsOneClick + " typed from emailContentBean_t e where " + kIsSent +
                 " order by serverdate desc limit {limit}) e"
                 " cross join emailAddressLinkBean_t l on l.contentid=e.contentid where l.linktype=1"
                 " group by l.addressid",
             mailLimit))
        writings[row->addressId] = {row->date, static_cast<unsigned int>(row->begun >> 31),
                                    static_cast<int>(row->begun & 0x7FFFFFFF), row->typed};
    return writings;
}

// Through the person's latest mails: through the addresses, it would meet all that a team has ever got.
unsigned int IEMailDatabaseReadManager::GetLastWrittenToAll(const id_set_t& addressIds) {
    // A mail to all of them that lies further back than this isn't found, and the answer is then
    // 0.
    constexpr int kMostMails = 2'000;
    // A mail fits if as many different addresses of the set are among its recipients as the set
    // has; others may have got it too. Since max() without a group gives one row even when nothing
    // fits, and ifnull makes it 0, at(0) has a value to return.
    return Values<unsigned int>(
               m_database,
               "select ifnull(max(e.serverdate), 0) value from (select contentid, serverdate "
               "from emailContentBean_t e where " +
                   kIsSent +
                   " order by serverdate desc limit {limit}) e"
                   " where (select count(distinct l.addressid) from emailAddressLinkBean_t l"
                   " where l.contentid=e.contentid and l.linktype=1 and +l.addressid" +
                   kInList + ")={count}",
               kMostMails, addressIds, int(addressIds.size()))
        .at(0);
}

BeanPointerT<Address> CEMailDatabaseManager::GetOrCreatePureEMailAddress(const std::string& address) {
    // The address is sought and stored just as it is given, so callers should pass one spelling.
    if (const auto found = FirstRow<Address>(m_database, "where m_address={address}", address);
        found.IsValid())
        return found;
    Address row;
    row.m_address = address;
    // GetAddressIdListAfter finds new addresses by this time.
    row.m_createdate = TimeHelper::Now();
    return m_database.CopyBean(row);
}

void CEMailDatabaseManager::UpdateStatistics(Address& address) {
    // Writes these columns alone, so a category stored in m_type meanwhile isn't overwritten by an
    // older bean.
    Execute(m_database,
            "update emailPureAddressBean_t set m_name={name}, m_recvcount={received}, m_sentcount={sent}, "
            "m_refcount={all}, m_latestemail={date}, m_latestemailId={latest}, m_unseencount={unseen} "
            "where addressid={id}",
            address.m_name, address.m_recvcount, address.m_sentcount, address.m_refcount,
            address.m_latestemail, address.m_latestemailId, address.m_unseencount, address.addressid);
    // The statement above goes past the bean's own update, so the hook is called by hand; without
    // it the address listener would not hear of the change.
    address.OnUpdated();
}

BeanListT<Link> IEMailDatabaseReadManager::GetAddressLinkList(const id_set_t& addressIds, int mailId) {
    // The + leaves the choice of index to contentid: a mail has few links, while an address may
    // have very many.
    return Rows<Link>(m_database, "where contentid={mail} and +addressid" + kInList, mailId, addressIds);
}

BeanListT<Link> CEMailDatabaseManager::GetAddressLinkForType(int mailId, int linkType) {
    return Rows<Link>(m_database, "where contentid={mail} and linktype={type}", mailId, linkType);
}

id_set_t CEMailDatabaseManager::GetSenderIds(const id_set_t& mailIds) {
    // Two mails from one sender give one id.
    return Ids(m_database,
               "select addressid value from emailAddressLinkBean_t where linktype=0 and contentid" + kInList,
               mailIds);
}

BeanPointerT<Link> CEMailDatabaseManager::FindAddressLink(const Link& link) {
    // Mail, address and type together identify a link, so the same person may be both sender and
    // recipient of a mail.
    return FirstRow<Link>(m_database, "where contentid={mail} and +addressid={address} and linktype={type}",
                          link.contentid, link.addressid, link.linktype);
}

BeanPointerT<Link> CEMailDatabaseManager::CreateAddressLink(const Link& link) {
    // Adds the row without looking for an equal one; FindAddressLink is there to ask first.
    return m_database.CopyBean(link);
}

BeanListT<Category> IEMailDatabaseReadManager::GetContactGroupList() {
    return AllRows<Category>(m_database);
}

BeanPointerT<Category> IEMailDatabaseReadManager::GetContactGroup(int groupType) {
    // Sought by its type, unlike GetContactGroupById, which goes by the record id that addresses
    // keep in m_type.
    return FirstRow<Category>(m_database, "where groupType={type}", groupType);
}

BeanPointerT<Category> IEMailDatabaseReadManager::GetContactGroupById(int groupId) {
    return FirstRow<Category>(m_database, "where recordid={group}", groupId);
}

BeanPointerT<Category> CEMailDatabaseManager::CreateContactGroup(const Category& group) {
    return m_database.CopyBean(group);
}

std::vector<contact_report_single> IEMailDatabaseReadManager::GetContactReportList(unsigned int startTime,
                                                                                   unsigned int endTime) {
    // A mail in the trash counts 0, so its correspondent is still listed.
    const auto rows = Records<Report::contactReportBean_t>(
        m_database,
        "select a.addressid addressId, a.m_address address, a.m_name nickName, sum(counts * linktype) "
        "fromMeCount,"
        " sum(counts * (1 - linktype)) toMeCount, sum(counts) totalCount"
        " from (select al.addressid, al.linktype, not " +
            kMailInFolder +
            " counts from emailContentBean_t e"
            " cross join emailAddressLinkBean_t al on al.contentid=e.contentid"
            " where e.serverdate between {start} and {end} and (al.linktype=0 or al.linktype=1 and " +
            kIsFromPerson +
            ") and not exists(select 1 from emailFolderLinkBean_t s where s.emailRecordId=e.contentid and "
            "+s.folderId in " +
            kSpamFolders +
            ")) m"
            " cross join emailPureAddressBean_t a on a.addressid=m.addressid group by a.addressid order by "
            "totalCount desc",
        GetTrashFolderId(), static_cast<long long>(startTime), static_cast<long long>(endTime));
    // Copies the plain part of each row, so that callers don't depend on the mapped type. The link
    // type splits the sums: three mails from somebody and two to him, with one of the three in the
    // trash, give toMeCount 2, fromMeCount 2 and totalCount 4.
    std::vector<contact_report_single> report;
    for (const auto& row : rows)
        report.push_back(*row.GetBean());
    return report;
}

} // namespace Varnu::PluginNS::EMailNS
