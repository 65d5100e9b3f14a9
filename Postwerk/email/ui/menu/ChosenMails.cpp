/*
 * Carries out menu commands on a set of mail ids, after cutting the set down to what the person
 * can have meant. The narrowing regroups the ids by conversation, rates each writer as own,
 * friend, acquaintance or stranger, and drops mails by writer, folder and topic. Except for junk,
 * it applies just to mails seen from folder 0, where one row can stand for mails in several
 * folders. Moving and deleting work on a narrowed copy of the object, which tells the list and
 * then hands its ids to the action manager.
 */
#include "Postwerk/email/ui/menu/ChosenMails.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/email/model/folder/EMailFolderLinkInfo.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/bean/BeanId.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/email/ui/editor/address/RecipientBook.h"
#include "Postwerk/helper/Questions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

#include <algorithm>
#include <functional>
#include <map>
#include <set>

namespace Varnu::PluginNS {

namespace {

enum bond_t { kOwn, kFriend, kAcquaintance, kStranger }; // an acquaintance has only got answers
struct written_t {
    boost::shared_ptr<CEMailInfo> mail;
    bond_t bond;
    std::string sender;

    // The address alone isn't enough: a mail in the own name that isn't from the person is rated
    // kStranger, and must not count as the same writer as the person's real mails with that
    // address.
    bool IsOfSameWriter(const written_t& other) const { return bond == other.bond && sender == other.sender; }
};
using conversation_t = std::vector<written_t>; // the newest come first

// The own address is checked first, then friends, then strangers; whoever is left is an
// acquaintance. The sender is kept in lower case, which the comparisons in IsOfSameWriter and
// Suspect rely on.
written_t Written(const boost::shared_ptr<CEMailContext>& context,
                  const boost::shared_ptr<CEMailInfo>& mail) {
    const std::string sender = AsciiText::Lower(mail->GetFromEMail());
    if (sender == AsciiText::Lower(GetOwnAddress(*context))) // anybody can write in that name
        return {mail, mail->IsFromPerson() ? kOwn : kStranger, sender};
    const bond_t bond = IsFriend(context, sender)                    ? kFriend
                        : RecipientBook::IsStranger(context, sender) ? kStranger
                                                                     : kAcquaintance;
    return {mail, bond, sender};
}

// Anybody who has got a copy of somebody's mail can name it as the one that he answers, so that both are one
// conversation. Takes out of each what isn't meant.
std::vector<int> Without(const boost::shared_ptr<CEMailContext>& context, std::vector<int> mailIds,
                         const std::function<void(conversation_t&)>& takeOut) {
    // With fewer than two ids there is nothing to take out, and the context isn't touched. If the
    // account has stopped, the ids come back as they were.
    const auto services = mailIds.size() < 2 ? nullptr : context->AppRes(); // no mails have no account
    if (!services)
        return mailIds;
    std::map<int, conversation_t> conversations;
    for (const auto& mail :
         services->EMailInfoManager()->GetEMailListByIdList({mailIds.begin(), mailIds.end()}, false))
        conversations[mail->GetGroupId()].push_back(Written(context, mail));
    id_set_t meant;
    for (auto& [groupId, mails] : conversations) {
        // A conversation of which a single mail was chosen keeps it, whatever takeOut would say.
        if (mails.size() > 1)
            takeOut(mails);
        for (const written_t& one : mails)
            meant.insert(one.mail->GetRecordId());
    }
    // Filtering the given list keeps its order. An id for which no mail was found goes too, as it
    // never got into meant.
    std::erase_if(mailIds, [&](int mailId) { return !meant.contains(mailId); });
    return mailIds;
}

// Whose mail the row shows. If that is an acquaintance, a stranger may have come in before whom nobody had
// written to.
written_t Suspect(const conversation_t& mails) {
    // Needs at least one mail. If all are the person's own, the newest of them stands for the
    // conversation.
    const auto newest = std::ranges::find_if(mails, [](const written_t& one) { return one.bond != kOwn; });
    if (newest == mails.end())
        return mails.front();
    if (newest->bond == kStranger)
        return *newest;
    // Invited are the writer of the oldest mail and each address that a mail names besides its own
    // sender. If an acquaintance wrote last and a stranger before, the stranger is the suspect,
    // unless he began the conversation or some mail in it names him.
    std::set<std::string> invited{mails.back().sender};
    for (const written_t& one : mails)
        for (const std::string& address : one.mail->GetAddressList())
            if (AsciiText::Lower(address) != one.sender)
                invited.insert(AsciiText::Lower(address));
    // As the newest come first, this finds the latest of several intruders.
    const auto intruder = std::ranges::find_if(
        mails, [&](const written_t& one) { return one.bond == kStranger && !invited.contains(one.sender); });
    return intruder == mails.end() ? *newest : *intruder;
}

void TakeOutOthers(conversation_t& mails) {
    // The suspect is worked out and copied before erase_if starts to shift the elements.
    std::erase_if(mails,
                  [suspect = Suspect(mails)](const written_t& one) { return !one.IsOfSameWriter(suspect); });
}

id_set_t FoldersOf(const written_t& one, int allMailId) {
    id_set_t ids;
    for (const auto& link : one.mail->GetLinkList())
        ids.insert(link->GetFolderId());
    // With 9 as the all-mail folder, {5, 9} becomes {5}, but {9} stays, so that a mail that lies
    // nowhere else still has a folder.
    if (ids.size() > 1)
        ids.erase(allMailId); // which some servers list each mail in
    return ids;
}

void TakeOutThrownAway(conversation_t& mails, CEMailFolderMapping& folders) {
    const int allMailId = folders.GetFolderId(folder_allmail), trashId = folders.GetFolderId(folder_trash);
    // The trash has to be the sole folder left: a mail that lies in the trash and in the inbox
    // isn't thrown away.
    std::erase_if(mails,
                  [&](const written_t& one) { return FoldersOf(one, allMailId) == id_set_t{trashId}; });
}

// What others have written and the person has filed elsewhere than the stranger's mail, and the own answers
// to it.
void TakeOutFiled(conversation_t& mails, int allMailId) {
    // TakeOutThrownAway may have left nothing, and Suspect needs a mail.
    if (mails.empty())
        return;
    const auto foldersOf = [&](const written_t& one) { return FoldersOf(one, allMailId); };
    const written_t suspect = Suspect(mails);
    // All the folders in which the suspect's mails lie, not just that of the latest one.
    id_set_t folders;
    for (const written_t& one : mails)
        if (one.IsOfSameWriter(suspect))
            folders.merge(foldersOf(one));
    // A mail without any folder link counts as elsewhere, since none_of holds for an empty set.
    const auto isElsewhere = [&](const written_t& one) {
        return std::ranges::none_of(foldersOf(one), [&](int id) { return folders.contains(id); });
    };
    // A colleague who has only got an answer goes on with the same topic, before which some programs put
    // more.
    const std::wstring topic = TopicOf(suspect.mail->GetSubject());
    // Works in both directions: "[Team] Plan" and "Plan" go on with each other, whichever is the
    // suspect's. An empty topic goes on with any other.
    const auto goesOn = [&](const std::wstring& other) {
        return topic.ends_with(other) || other.ends_with(topic);
    };
    // For a stranger as suspect, another folder is enough. For anybody else the topic must differ
    // as well. Own mails don't count here, as an answer lies elsewhere without having been filed.
    const auto isFiled = [&](const written_t& one) {
        return one.bond != kOwn && isElsewhere(one) &&
               (suspect.bond == kStranger || !goesOn(TopicOf(one.mail->GetSubject())));
    };
    // One filed mail takes all that lie elsewhere along. With the stranger's mail in folder 1, a
    // friend's in 7 and the own answer in 3, both 7 and 3 go; without the friend's mail, the
    // answer in 3 stays.
    if (std::ranges::any_of(mails, isFiled))
        std::erase_if(mails, isElsewhere);
}

// Nobody would read any more what a friend has written there.
void TakeOutFriendsFiled(conversation_t& mails, CEMailFolderMapping& folders) {
    // The two steps run on copies, to learn which mails the second one removes. What lies in the
    // trash is missing from kept already and therefore stays in mails, as do strangers' mails.
    conversation_t kept = mails;
    TakeOutThrownAway(kept, folders);
    conversation_t meant = kept;
    TakeOutFiled(meant, folders.GetFolderId(folder_allmail));
    // The copies share their mail pointers, so comparing these finds the same mail.
    const auto isIn = [](const conversation_t& some, const written_t& one) {
        return std::ranges::count(some, one.mail, &written_t::mail) > 0;
    };
    std::erase_if(mails, [&](const written_t& one) {
        return one.bond != kStranger && isIn(kept, one) && !isIn(meant, one);
    });
}

} // namespace

CChosenMails::CChosenMails(const boost::shared_ptr<CEMailContext>& context, int folderId,
                           std::vector<int> mailIds)
    : m_context(context)
    , m_folderId(folderId)
    , m_mailIds(std::move(mailIds)) {
    // Another folder than 0 is kept as given. The lookup reads the member, because the parameter
    // has been moved from by now.
    const auto services = m_folderId || !m_context ? nullptr : m_context->AppRes();
    if (services)
        m_folderId = services->EMailDatabaseManager()->GetOnlyFolder(m_mailIds);
}

int CChosenMails::GetFolderType() const {
    const auto services = m_context ? m_context->AppRes() : nullptr;
    return services ? services->EMailFolderMapping()->GetFolderType(m_folderId) : int(folder_normal);
}

// Stays false if __Do doesn't run the action, that is without mails or services. __Do calls it
// before it returns, so capturing a local by reference works.
bool CChosenMails::CanBeArchived() const {
    bool can = false;
    __Do(
        [&](CEMailActionManager& actions, const auto& ids) { can = actions.CanBeArchived(m_folderId, ids); });
    return can;
}

email_list_t MailsInFolder(CEMailGroup& group, int folderId) {
    email_list_t mails = group.GetEMailList();
    // For ids of 0 and below the list stays whole. It is a copy, so the group keeps its mails.
    if (folderId > 0)
        std::erase_if(mails, [folderId](const auto& mail) { return !mail->HasLinkItemFor(folderId); });
    return mails;
}

void LoadMails(CApplicationResource& services, const email_group_list_t& groups) {
    id_set_t withoutMails;
    for (const auto& group : groups)
        if (!group->IsEmailLoaded())
            withoutMails.insert(group->GetGroupId());
    if (!withoutMails.empty())
        services.EMailGroupManager()->UpdateGroupList(
            services.EMailInfoManager()->CheckForBatchGroup(withoutMails));
}

// The way to the action manager for all commands here. Ids are checked before the context is used,
// and the services are fetched anew at each call, since the account may have stopped since the
// object was made.
template <class Action>
void CChosenMails::__Do(const Action& action) const {
    if (const auto services = m_mailIds.empty() ? nullptr : m_context->AppRes())
        action(*services->EMailActionManager(),
               CEMailActionManager::mail_ids_t(m_mailIds.begin(), m_mailIds.end()));
}

// Fires the ids of the object it is called on, so call it on the narrowed copy; the full set would
// name mails that stay.
void CChosenMails::__TellLeaving() const {
    if (m_tellsList)
        m_context->UINotifyManager()->onEMailListViewSelectNext.Fire(m_mailIds);
}

// Who files a mail may go on with the answer to it.
void CChosenMails::__TellMoving() const {
    if (m_tellsList)
        m_context->UINotifyManager()->onEMailListViewMoveToFolder.Fire(m_mailIds);
}

// Changes this object; the narrowed copies made from it later take the flag over.
CChosenMails& CChosenMails::Quietly() {
    m_tellsList = false;
    return *this;
}

void CChosenMails::MarkRead(bool read) const {
    CChosenMails meant = *this;
    if (m_folderId == 0)
        meant.m_mailIds = Without(m_context, m_mailIds, [&](conversation_t& mails) {
            TakeOutFriendsFiled(mails, *m_context->AppRes()->EMailFolderMapping());
        });
    meant.__Do([&](CEMailActionManager& actions, const auto& ids) { actions.MakeEMailAsReaded(ids, read); });
}

void CChosenMails::Star(bool starred) const {
    __Do([&](CEMailActionManager& actions, const auto& ids) { actions.MakeStarred(ids, starred); });
}

// A row that is seen from no folder shows less than it stands for, such as what a search has found.
CChosenMails CChosenMails::__WithoutFiled(bool forGood) const {
    CChosenMails meant = *this;
    if (m_folderId == 0)
        meant.m_mailIds = Without(m_context, m_mailIds, [&](conversation_t& mails) {
            const auto folders = m_context->AppRes()->EMailFolderMapping();
            // If a whole conversation lies in the trash, this empties it, and there is nothing
            // left of it to throw away.
            if (!forGood)
                TakeOutThrownAway(mails, *folders);
            TakeOutFiled(mails, folders->GetFolderId(folder_allmail));
        });
    return meant;
}

// Nor does it show what has been thrown away before, unless that is all.
CChosenMails CChosenMails::__ToFile() const {
    CChosenMails meant = *this;
    if (m_folderId == 0)
        meant.m_mailIds = Without(m_context, m_mailIds, [&](conversation_t& mails) {
            conversation_t kept = mails;
            const auto folders = m_context->AppRes()->EMailFolderMapping();
            TakeOutThrownAway(kept, *folders);
            // Mails that all lie in the trash are kept, so that they can be moved out of it again.
            if (!kept.empty())
                mails = std::move(kept);
            TakeOutFiled(mails, folders->GetFolderId(folder_allmail));
        });
    return meant;
}

void CChosenMails::MoveToTrash() const {
    const CChosenMails meant = __WithoutFiled(false);
    meant.__Do([&](CEMailActionManager& actions, const auto& ids) {
        meant.__TellLeaving();
        actions.MoveToTrash(m_folderId, ids);
    });
}

void CChosenMails::MoveToType(int folderType) const {
    // All mail is asked for with CanBeArchived rather than by the folder's type.
    if (folderType == folder_allmail ? !CanBeArchived() : GetFolderType() == folderType)
        return;
    CChosenMails meant = *this;
    // Applies in a real folder too, unlike the narrowing in __ToFile.
    if (folderType == folder_junk)
        meant.m_mailIds = Without(m_context, m_mailIds, TakeOutOthers);
    else
        meant = __ToFile();
    meant.__Do([&](CEMailActionManager& actions, const auto& ids) {
        meant.__TellMoving();
        actions.MoveToTypedFolder(folderType, m_folderId, ids);
    });
}

void CChosenMails::MoveTo(int folderId) const {
    const CChosenMails meant = __ToFile();
    meant.__Do([&](CEMailActionManager& actions, const auto& ids) {
        meant.__TellMoving();
        actions.MoveToFolder(m_folderId, ids, folderId);
    });
}

void CChosenMails::DeleteForGood() const {
    if (m_mailIds.empty())
        return;
    // The mails are settled now, before the question, so later ones aren't deleted. The lambda
    // owns its copy and doesn't need this object any more.
    UILoop::Post([chosen = __WithoutFiled(true)] {
        if (Confirm("Do you want to delete those emails?"))
            chosen.__Do([&](CEMailActionManager& actions, const auto& ids) {
                chosen.__TellLeaving();
                actions.DeleteEMailList(ids, chosen.m_folderId);
            });
    });
}

} // namespace Varnu::PluginNS
