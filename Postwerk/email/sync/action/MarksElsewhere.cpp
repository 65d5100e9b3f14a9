// Marks of mails that another program had moved before the server was asked: they are set where the mails lie
// now.
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/email/sync/action/ActionJournal.h"
#include "Postwerk/email/sync/action/PendingChanges.h"

#include <algorithm>

namespace Varnu::PluginNS {

using namespace EMailNS;
using Action = CPendingActionBean;

void CActionJournal::FollowMarked(const server_command_t& command, const std::vector<unsigned>& goneUids) {
    if (command.kind != server_command_t::Read && command.kind != server_command_t::Star)
        return;
    int Action::*const mark = command.kind == server_command_t::Read ? &Action::read : &Action::starred;
    const auto awaited = m_database.GetPendingActions(AnywhereFrom(m_database, command.folderId));
    if (goneUids.empty() && awaited.empty())
        return;
    for (const auto& noted : m_database.GetPendingActions(command.actionIds)) {
        const Action& action = *noted.GetBean();
        if (action.folderId != command.folderId || action.*mark != command.isOn)
            continue;
        const bool isLabelled = CEMailContentBean::IsIdOfLabelled(action.mailKey);
        // By that it leaves the folder of those with a star.
        const bool losesStar = isLabelled && command.kind == server_command_t::Star && !command.isOn;
        if (!losesStar && std::ranges::find(goneUids, action.uid) != goneUids.end())
            MarkElsewhere(action, mark);
        else if (isLabelled) // so it is marked in all folders
            for (const auto& other : awaited)
                if (other->mailKey == action.mailKey) {
                    (*other.GetBean()).*mark = Action::kNotSet;
                    other->HasWish() ? m_database.SavePendingAction(*other.GetBean())
                                     : m_database.ForgetPendingAction(other->recordId);
                }
    }
}

// Where folders are labels, one of the others for which the server has taken the mark is enough.
bool CActionJournal::IsMarkedElsewhere(const Action& marked, int Action::*mark) {
    auto mail = m_database.GetEMailContent(marked.mailId);
    return mail.IsValid() && mail->HasLabels() &&
           std::ranges::any_of(mail->GetLinks(), [&](const auto& link) {
               const auto noted = m_database.GetPendingAction(link->folderId, link->GetUID());
               return link->GetUID() != 0 && link->folderId != marked.folderId &&
                      (!noted.IsValid() || (*noted.GetBean()).*mark == Action::kNotSet);
           });
}

// Only of a mail with an id it is sure which one it is.
void CActionJournal::MarkElsewhere(const Action& marked, int Action::*mark) {
    if (marked.mailKey.empty() || marked.mailDate == 0 ||
        marked.mailKey.starts_with(std::to_string(marked.mailDate) + " "))
        return;
    const int anywhereId = AnywhereFrom(m_database, marked.folderId);
    const auto since = marked.since - kPatience; // the other folder may have told of it first
    for (const auto& copy : m_database.GetEMailsByKey(marked.mailKey, marked.mailDate, since)) {
        const bool isIt = copy->uniqueId == marked.mailKey || copy->m_messageID == marked.mailKey ||
                          LooksOfMail(copy->m_messageID, copy->m_subject, copy->serverdate) == marked.mailKey;
        const bool mayBeMoved = std::ranges::any_of(copy->GetLinks(), [&](const auto& link) {
            return AnywhereFrom(m_database, link->folderId) == anywhereId;
        });
        if (isIt && mayBeMoved && copy->contentid > marked.mailId) // it has come later
            return Mark(copy->contentid, mark == &Action::read ? kMailRead : kMailStarred, marked.*mark != 0);
    }
    Action awaited = marked;
    awaited.recordId = 0;
    awaited.folderId = anywhereId;
    awaited.uid = 0;
    awaited.read = awaited.starred = Action::kNotSet;
    awaited.Stay();
    for (const auto& other : m_database.GetPendingActionsOfMail(marked.mailId))
        if (other->folderId == anywhereId)
            awaited = *other.GetBean();
    if (awaited.*mark == Action::kNotSet && IsMarkedElsewhere(marked, mark))
        return;
    awaited.*mark = marked.*mark;
    awaited.since = static_cast<int>(TimeHelper::Now());
    m_database.SavePendingAction(awaited);
}

} // namespace Varnu::PluginNS
