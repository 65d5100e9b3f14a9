/*
 * Keeps a mail's flags, folder links, conversation and body parts, loading the last three through
 * the write manager when first asked. A change of links is made in the database and in m_linkList
 * together, and then, where the trash or junk rule calls for it, __UpdateSender recounts the
 * sender's statistics from the store. The flag setters change only the bean, and their result
 * tells the caller whether there is anything to save.
 */
#include "Postwerk/email/store/bean/EMailContentBean.h"

#include "Postwerk/email/store/FolderType.h"
#include "Postwerk/email/store/WriteManagerOf.h"

#include <algorithm>

namespace Varnu::PluginNS::EMailNS {

namespace {

// Compares row ids, not pointers, so another bean of the same row is found too.
auto Find(BeanListT<CEMailFolderLinkBean>& links, const BeanPointerT<CEMailFolderLinkBean>& link) {
    return std::ranges::find(links, link->recordId, [](const auto& listed) { return listed->recordId; });
}

} // namespace

// Replaces the whole word: 5 (1 + 4) makes the mail read and starred, 2 neither.
void CEMailContentBean::SetFlags(int flags) {
    m_flags = flags;
    m_readed = (flags & kMailRead) != 0;
    m_starred = (flags & kMailStarred) != 0;
}

bool CEMailContentBean::UpdateEMailFlag(int flags) {
    if (flags == m_flags)
        return false;
    SetFlags(flags);
    return true;
}

bool CEMailContentBean::SetReaded(bool read) {
    // Other bits stay: 6 becomes 7 when read, and 6 again when unread.
    return UpdateEMailFlag(read ? m_flags | kMailRead : m_flags & ~kMailRead);
}

bool CEMailContentBean::SetStarred(bool starred) {
    return UpdateEMailFlag(starred ? m_flags | kMailStarred : m_flags & ~kMailStarred);
}

void CEMailContentBean::OnBeanLoaded() {
    if (GetContext())
        m_readedAtLoad = m_readed;
}

BeanListT<CEMailFolderLinkBean>& CEMailContentBean::GetLinks() {
    CheckLinks();
    return m_linkList;
}

void CEMailContentBean::CheckLinks() {
    // An empty list counts as not loaded, so a mail without links is queried at each call.
    if (m_linkList.empty())
        m_linkList = WriteManagerOf(*this)->GetEMailLinkList(contentid);
}

bool CEMailContentBean::HasLinkTo(int folderId) {
    return std::ranges::any_of(GetLinks(), [&](const auto& link) { return link->folderId == folderId; });
}

BeanPointerT<CEMailFolderLinkBean> CEMailContentBean::FindLink(int folderId, unsigned int uid) {
    const auto found = std::ranges::find_if(
        GetLinks(), [&](const auto& link) { return link->folderId == folderId && link->GetUID() == uid; });
    return found == m_linkList.end() ? BeanPointerT<CEMailFolderLinkBean>() : *found;
}

// The link is taken by value: the copy keeps the bean readable after the erase, even if the caller
// passed an element of m_linkList. An unknown link changes nothing.
bool CEMailContentBean::RemoveLink(BeanPointerT<CEMailFolderLinkBean> link) {
    if (const auto found = Find(GetLinks(), link); found != m_linkList.end()) {
        link.Delete();
        m_linkList.erase(found);
        if (link->folderId != WriteManagerOf(*this)->GetTrashFolderId())
            __UpdateSender();
    }
    return m_linkList.empty();
}

void CEMailContentBean::__UpdateSender() {
    const auto store = WriteManagerOf(*this);
    auto sender = store->GetPureEMailAddress(fromaddressId);
    if (!sender.IsValid())
        return;
    const auto before = std::pair(sender->m_latestemailId, sender->m_unseencount);
    // An older mail can't have been the latest. With the sender's latest at 500, a mail of 300
    // skips the query; one of 500 or 700 needs it.
    if (sender->m_latestemailId == contentid || sender->m_latestemail <= serverdate) {
        const auto latest = store->GetLatestEmailForAddress(fromaddressId);
        sender->m_latestemailId = latest.IsValid() ? latest->contentid : 0;
        sender->m_latestemail = latest.IsValid() ? latest->serverdate : 0;
    }
    // A read mail was not in the unread count, so its going or coming leaves that as it is.
    if (!IsReaded())
        sender->m_unseencount = store->GetUnseenCountForFrom(fromaddressId);
    if (before != std::pair(sender->m_latestemailId, sender->m_unseencount))
        sender.Update();
}

bool CEMailContentBean::MoveLocalLink(BeanPointerT<CEMailFolderLinkBean> link, int folderId,
                                      unsigned int uid) {
    const auto found = Find(GetLinks(), link);
    if (found == m_linkList.end() || link->folderId == folderId)
        return false;
    // Stored before the old link is deleted, so a failure here leaves the mail where it was. The
    // result may be a link that is listed already, hence the check before push_back.
    const auto moved = WriteManagerOf(*this)->GetOrCreateLinkItem(contentid, folderId, uid);
    link.Delete();
    m_linkList.erase(found);
    if (Find(m_linkList, moved) == m_linkList.end())
        m_linkList.push_back(moved);
    const auto isCredited = [store = WriteManagerOf(*this)](int id) { // to the sender
        const auto folder = store->GetFolder(id);
        return id != store->GetTrashFolderId() && !(folder.IsValid() && IsBinType(folder->GetKind()));
    };
    // Between two ordinary folders the sender's figures stay the same; only a move into or out of
    // trash or junk changes them.
    if (!isCredited(folderId) || !isCredited(link->folderId))
        __UpdateSender();
    return true;
}

BeanPointerT<CEMailGroupBean> CEMailContentBean::GetGroup() {
    if (groupid < 1)
        return {};
    auto group = m_group.Lock();
    // The weak pointer may have expired, or groupid may have changed since; either way the
    // conversation is loaded anew.
    if (!group.IsValid() || group->groupid != groupid)
        m_group = group = WriteManagerOf(*this)->QueryEMailGroupById(groupid);
    return group;
}

void CEMailContentBean::CheckBodyStruct() {
    if (m_hastext && !m_textPart.IsValid())
        m_textPart = WriteManagerOf(*this)->GetEMailTextPart(contentid);
    // The optional tells "not loaded" from "no parts", so an empty list is not queried twice.
    if (!m_partList)
        m_partList = WriteManagerOf(*this)->QueryEMailPartList(contentid);
}

} // namespace Varnu::PluginNS::EMailNS
