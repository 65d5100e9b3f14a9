#pragma once

#include "Postwerk/email/ui/menu/ChosenMails.h"

#include <functional>
#include <string>
#include <unordered_map>

namespace Varnu::PluginNS {

// What a command means that names no mail, whether it comes from a toolbar or by a key: the conversations, or
// the one mail, that the person has before him, as seen from a folder (0: from none). What has come since the
// page of this session was opened belongs to them once it was seen there. UI thread.
class CMailInSight {
public:
    using context_ptr = boost::shared_ptr<CEMailContext>;

    CMailInSight() = default; // nothing
    CMailInSight(const context_ptr& context, int folderId, std::vector<int> groupIds, int mailId = 0,
                 std::string sessionId = "")
        : m_context(context)
        , m_folderId(folderId)
        , m_groupIds(std::move(groupIds))
        , m_mailId(mailId)
        , m_sessionId(std::move(sessionId)) {}

    // Several that are selected. What comes into one of them after that is meant once it was read; these know
    // since when the former ones were selected.
    void SelectAfter(const CMailInSight& former);

    bool IsNothing() const { return m_groupIds.empty(); }
    int GetFolderId() const { return m_folderId; }
    void SetFolderId(int folderId) { m_folderId = folderId; }

    // The newest, wherever it lies, but for what was thrown away elsewhere. Null without any.
    boost::shared_ptr<CEMailInfo> GetMail() const;
    // The one that is answered or passed on.
    boost::shared_ptr<CEMailInfo> GetAnsweredMail() const;
    // Those that are moved or deleted: what lies in the folder.
    email_list_t GetMails() const;
    // Whether it is so for one of these. Looks no further than that one.
    bool HasMail(const std::function<bool(CEMailInfo&)>& isMeant) const;
    // Whether all of those are among these.
    bool IsWithin(const std::vector<int>& mailIds) const;
    CChosenMails GetChosen() const;
    int GetFolderType() const;       // of where the chosen ones are seen
    void Delete(bool forGood) const; // in the trash always for good, which asks

private:
    id_set_t __GetUnseen() const;
    id_set_t __GetLater(std::vector<int> mailIds) const;

    context_ptr m_context;
    int m_folderId = 0;
    std::vector<int> m_groupIds;
    int m_mailId = 0; // 0: whole conversations
    std::string m_sessionId;
    std::unordered_map<int, int> m_selectedAt; // when each of several was
};

} // namespace Varnu::PluginNS
