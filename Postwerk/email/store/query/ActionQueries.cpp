/*
 * Stores actions still to be carried out on mails, and finds the mails that such actions or moves
 * refer to. SavePendingAction decides whether a row is worth keeping; GetNextPendingActions hands
 * out those that can be done, one folder at a time. A uid or emailUID of 0 means that the number
 * isn't known yet, and such rows wait. Placeholders are filled in the order in which they stand,
 * whatever their names, so the arguments must follow the SQL text.
 */
#include "Postwerk/email/store/EMailDatabaseManager.h"
#include "Postwerk/email/store/query/Queries.h"

namespace Varnu::PluginNS::EMailNS {

using Action = CPendingActionBean;
using Mail = CEMailContentBean;

// Without what waits for a mail that another program has moved, and which may never come.
int IEMailDatabaseReadManager::CountPendingActions() {
    return Count(
        m_database,
        "from pendingActionBean_t where (targetId<>0 or read>=0 or starred>=0) and folderId<{anywhere}",
        Action::kAnywhereWithOthers);
}

void CEMailDatabaseManager::SavePendingAction(const Action& action) {
    // An action without a wish is still kept while its uid is 0.
    const bool isNeeded = action.HasWish() || action.uid == 0;
    // A record id of 0 marks an action that was never stored. If a stored one has been deleted
    // meanwhile, it isn't created again.
    if (action.recordId == 0) {
        if (isNeeded)
            m_database.CopyBean(action);
    } else if (auto stored = m_database.QueryForId<Action>(action.recordId); stored.IsValid()) {
        *stored.GetBean() = action;
        isNeeded ? stored.Update() : stored.Delete();
    }
}

void CEMailDatabaseManager::ForgetPendingAction(int recordId) {
    if (auto stored = m_database.QueryForId<Action>(recordId); stored.IsValid())
        stored.Delete();
}

BeanListT<Action> CEMailDatabaseManager::GetPendingActions(int folderId) {
    // Finds the actions that start in the folder, lead to it or are to go on to it.
    return Rows<Action>(m_database, "where {folder} in (folderId, targetId, nextTargetId) order by recordId",
                        folderId);
}

BeanListT<Action> CEMailDatabaseManager::GetPendingActions(const std::vector<int>& recordIds) {
    return Rows<Action>(m_database, "where recordId" + kInList + " order by recordId", recordIds);
}

BeanListT<Action> CEMailDatabaseManager::GetPendingActionsOfMail(int mailId) {
    return Rows<Action>(m_database, "where mailId={mail} order by recordId", mailId);
}

BeanPointerT<Action> CEMailDatabaseManager::GetPendingAction(int folderId, unsigned int uid) {
    // Meant for a known uid: several waiting actions of a folder may share uid 0, and no order is
    // given to choose among them.
    return FirstRow<Action>(m_database, "where folderId={folder} and uid={uid}", folderId, uid);
}

BeanListT<Mail> CEMailDatabaseManager::GetEMailsByKey(const std::string& mailKey, unsigned int date,
                                                      int since) {
    // The key is either a unique id or a message id with more behind a space: "x7@host 5" is also
    // sought as "x7@host". Without a space the whole key serves for both.
    return Rows<Mail>(m_database,
                      "where (me.uniqueId={key} or me.m_messageID={id}) and me.serverdate={date} and "
                      "me.m_createDate>={since} order by me.contentid",
                      mailKey, mailKey.substr(0, mailKey.find(' ')), date, since);
}

BeanListT<Action> CEMailDatabaseManager::GetNextPendingActions(int limit, int afterId) {
    // The comparison sorts as 0 or 1, so records after afterId come first and the earlier ones
    // follow. With 7 and the ready records 3, 5, 9 and 12, the order is 9, 12, 3, 5. The inner
    // select takes the folder of 9, and the outer one that folder's actions in the same order, so
    // no folder is left waiting for good. With nothing ready, the inner select gives null and no
    // row matches.
    const std::string ready = "uid<>0 and (targetId<>0 or read>=0 or starred>=0) order by recordId<=";
    return Rows<Action>(m_database,
                        "where folderId=(select folderId from pendingActionBean_t where " + ready +
                            "{after}, recordId limit 1) and " + ready + "{afterToo}, recordId limit {limit}",
                        afterId, afterId, limit);
}

BeanListT<CEMailFolderLinkBean> CEMailDatabaseManager::GetLinksWithoutUid(int folderId) {
    return Rows<CEMailFolderLinkBean>(m_database, "where folderId={folder} and emailUID=0", folderId);
}

BeanPointerT<Mail> CEMailDatabaseManager::GetMovedEMail(int folderId, const std::string& messageId,
                                                        const std::string& subject, unsigned int date,
                                                        int awaitedId) {
    // The mail must have a link in the folder that still lacks its uid. The unary + keeps SQLite
    // from using an index on these columns, so the search goes by the mail's own links.
    const std::string isWaiting = " and exists(select 1 from emailFolderLinkBean_t l where "
                                  "l.emailRecordId=me.contentid and +l.folderId={folder} and +l.emailUID=0)";
    // With a message id the date merely ranks the candidates, after the awaited mail, which comes
    // first because a true comparison sorts as 1. Without one, date and subject must both be
    // equal.
    if (!messageId.empty()) // which a scanner may repeat
        return FirstRow<Mail>(m_database,
                              "where me.m_messageID={id} and me.m_subject={subject}" + isWaiting +
                                  " order by me.contentid={awaited} desc, me.serverdate={date} desc",
                              messageId, subject, folderId, awaitedId, date);
    return FirstRow<Mail>(m_database,
                          "where me.contentid in (select emailRecordId from emailFolderLinkBean_t where "
                          "folderId={folder} and emailUID=0) and me.serverdate={date} and "
                          "me.m_subject={subject} order by me.contentid={awaited} desc",
                          folderId, date, subject, awaitedId);
}

} // namespace Varnu::PluginNS::EMailNS
