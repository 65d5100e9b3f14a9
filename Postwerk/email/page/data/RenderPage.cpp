/*
 * Keeps a web page in step with the mails it shows: a conversation, a single mail, or what a query
 * by addresses finds. Changes come in through the notification hub, HandleEmailList() fetches the
 * list anew, _Show() compares it with m_shown, and _Push() sends the difference to the page as a
 * script call. The base class also gathers which mails were seen, and marks them as read only once
 * the window is in front and somebody is at the desk. m_shown decides which changes to single
 * mails are passed on, and BeginAnew() empties it so that the next list counts as wholly new.
 */
#include "Postwerk/email/page/data/RenderPage.h"

#include "DllUIWrapper/helper/format/ScriptTextHelper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/wrapper/ChromeView.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/RecordIds.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/page/BrowseIdToCtxIdManager.h"
#include "Postwerk/email/page/PageActions.h"
#include "Postwerk/email/page/data/MailJson.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"
#include "Postwerk/email/store/bean/BeanId.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/viewkit/PlatformWindowFeature.h"
#include "platform/viewkit/Window.h"

namespace Varnu::UI {
namespace {

using json11::Json;

// The page gets the JSON as one quoted string, so it is escaped once more for the script around
// it.
std::string AsScriptText(const Json& json) {
    return "'" + CScriptTextHelper::Escape(json.dump()) + "'";
}

// Who reads touches the mouse or a key now and then.
bool HasLeftTheDesk() {
    constexpr int kLongestPause = 180;
    CMiniComPointerT<ZQ::UI::IPlatformWindowFeature> windows;
    CDllApplication::GetApplication()->QueryInterface("IPlatformWindowFeature", windows.ReceiveVoid());
    // Without the interface nobody counts as gone, or mails would never be marked as read.
    return windows && windows->GetIdleTime() > kLongestPause;
}

} // namespace

CBaseRenderPage::CBaseRenderPage(const boost::shared_ptr<CEMailContext>& context,
                                 const boost::weak_ptr<CChromeView>& view)
    : CBaseContextObject(context)
    , m_view(view) {
    // Set before the hub is asked for, as marking as read has to work without one too.
    m_lookAgain.SetCallback([this] { MarkSeenAsRead(); });
    const auto hub = context->UINotifyManager();
    if (!hub)
        return;
    const auto changed = [this](const id_set_t& mailIds) {
        m_newcomers = GetUnseen(); // what was read once is known, also when it is marked as unread
        NotifyEmailChange(mailIds);
    };
    m_connections.push_back(hub->onEMailContentDbChange.Add(changed));
    m_connections.push_back(hub->onEMailCalendarChanged.Add(changed));
    // A meeting that is moved or taken off ends its clash with others.
    m_connections.push_back(hub->onMeetingInfoChanged.Add([this](const auto&) {
        // m_kept also holds mails that have left the page. NotifyEmailChange() drops those.
        id_set_t invitations;
        for (const auto& mail : m_kept)
            if (mail->HasCalendar())
                invitations.insert(mail->GetRecordId());
        NotifyEmailChange(invitations);
    }));
    // The times of the mails, and of their meetings, are those of where the person is.
    m_connections.push_back(G::GlobalNotificationManager()->onZoneChanged.Add([this] {
        NotifyEmailChange({m_shown.begin(), m_shown.end()});
    }));
    m_connections.push_back(hub->onEMailLinkerDbChange.Add([this](const auto& change) {
        // The cast gives null for changes of another kind, which carry no set of mails.
        const auto links = boost::dynamic_pointer_cast<DbChangeInfoAndEMailSetInfo_t>(change);
        if (!links || links->emailIdSet.empty())
            return;
        // The list comes first, since the two calls below look only at what m_shown holds after
        // it.
        NotifyEmailListChange(links->emailIdSet);
        NotifyEmailChange(links->emailIdSet); // their labels
        if (!InRendering(links->emailIdSet).empty())
            _Push("groupInfoChanged()"); // the subject is that of a mail that wasn't thrown away
    }));
    m_connections.push_back(hub->onEMailListViewSelectNext.Add([this](const std::vector<int>& mailIds) {
        if (std::ranges::any_of(mailIds, [this](int id) { return m_shown.contains(id); }))
            m_replyKey.clear(); // who throws the mail away wants the page to go with it
    }));
    m_connections.push_back(hub->onAttachmentDownloaded.Add(
        [this](int mailId, const std::string& partId) { NotifyAttachChange(mailId, partId); }));
}

// For a page that loads again. A mail that was read once but is unread now has been marked so on
// purpose, and m_unreadAgain keeps the reload from undoing that.
void CBaseRenderPage::BeginAnew() {
    m_pageCount = 0;
    m_shown.clear();
    m_unreadAgain.clear();
    for (const auto& mail : m_kept)
        if (!mail->IsReaded() && m_onceRead.contains(mail->GetRecordId()))
            m_unreadAgain.insert(mail->GetRecordId());
}

// Pushes nothing, as the caller takes the added mails itself. They don't become newcomers either,
// which only _PushListChange() makes of them.
CBaseRenderPage::id_list_t CBaseRenderPage::NextPage() {
    ++m_pageCount;
    return HandleEmailList({}).added;
}

void CBaseRenderPage::MarkAsRead(const id_set_t& mailIds) {
    // Who comes back from another window may mean them with the first click.
    for (const int mailId : mailIds) {
        m_newcomers.erase(mailId);
        // A mail that was marked as unread is spared once. If 7 is in m_unreadAgain, the first
        // call only takes it out, and the second puts it into m_seen.
        if (m_unreadAgain.erase(mailId) == 0)
            m_seen.insert(mailId);
    }
    m_onceRead.insert(mailIds.begin(), mailIds.end());
    MarkSeenAsRead();
}

// Sends what has gathered in m_seen, or tries again later while nobody can be looking. Until then
// m_seen keeps growing, and one call sends it all. Without a view or services it stays as it is,
// and no further try is planned.
void CBaseRenderPage::MarkSeenAsRead() {
    constexpr int kPatience = 1000;
    const auto view = m_view.lock();
    const auto services = view ? GetContext()->AppRes() : nullptr;
    if (!services)
        return;
    ZQ::UI::IUIObject* const control = view->GetControl();
    // A view without a control or a window counts as being in front, as there is nothing to wait
    // for.
    const bool isInFront = !control || !control->GetWindow() || control->GetWindow()->IsForeground();
    if (!isInFront || HasLeftTheDesk())
        return m_lookAgain.StartDelayPost(kPatience);
    // Emptied before the call, so that whatever comes back here during it finds nothing to send
    // twice.
    const id_set_t seen = std::exchange(m_seen, {});
    services->EMailActionManager()->MakeEMailAsReaded({seen.begin(), seen.end()}, true);
}

CBaseRenderPage::id_set_t CBaseRenderPage::GetUnseen() const {
    const auto services = m_newcomers.empty() ? nullptr : GetContext()->AppRes();
    // These go in unchecked: __OnJoined() picks mails that are read already, which the test below
    // would drop.
    id_set_t unseen = m_notChosen;
    for (const int mailId : m_newcomers)
        if (const auto mail = services ? services->EMailInfoManager()->GetEMail(mailId) : nullptr;
            mail && !mail->IsReaded()) // else it was seen elsewhere
            unseen.insert(mailId);
    return unseen;
}

bool CBaseRenderPage::HasReply() const {
    const auto services = m_replyKey.empty() ? nullptr : GetContext()->AppRes();
    return services && services->EMailReplyManager()->IsKept(m_replyKey);
}

// The name goes into the script as it is, so it must be that of a function of nativeBridge.
void CBaseRenderPage::TellOfReply(const std::string& function, const Json& reply) const {
    _Push(function + "(" + AsScriptText(reply) + ")");
}

// Makes the list the page's new state and returns the difference. With 1, 2, 3 shown and 2, 3, 4
// given, 2 and 3 are erased from m_shown, 4 is added, and the 1 that is left over is removed. An
// id must not occur twice in the list: the second time it would no longer be found, and would
// count as added.
CBaseRenderPage::list_change_t CBaseRenderPage::_Show(const id_list_t& mailIds) {
    list_change_t change;
    for (const int id : mailIds)
        if (!m_shown.erase(id))
            change.added.push_back(id);
    change.removed.assign(m_shown.begin(), m_shown.end());
    m_shown = {mailIds.begin(), mailIds.end()};
    m_everShown.insert(mailIds.begin(), mailIds.end());
    if (const auto services = GetContext()->AppRes())
        std::ranges::copy(services->EMailInfoManager()->GetEMailListByIdList(
                              {change.added.begin(), change.added.end()}, false),
                          std::back_inserter(m_kept));
    // Goes through the older mails as well, since they may have been read since the last time.
    for (const auto& mail : m_kept)
        if (mail->IsReaded())
            m_onceRead.insert(mail->GetRecordId());
    // The limit is drawn by m_everShown, so mails that have left the list, or were shown before
    // BeginAnew(), stay within it.
    if (const auto view = m_view.lock())
        G::BrowseIdToCtxIdManager()->LimitToMails(view->GetBrowserId(), m_everShown);
    return change;
}

// Once the view is gone the call is dropped, and nobody is told.
void CBaseRenderPage::_Push(const std::string& call) const {
    if (const auto view = m_view.lock())
        view->CallJS("nativeBridge." + call + ";");
}

void CBaseRenderPage::_PushListChange(const list_change_t& change) {
    m_newcomers.insert(change.added.begin(), change.added.end());
    // Filters what was just inserted, so that mails which arrive already read don't count as
    // unseen.
    m_newcomers = GetUnseen();
    Json::object json;
    if (!change.added.empty())
        json["emailAdded"] = change.added;
    if (!change.removed.empty())
        json["emailRemoved"] = change.removed;
    if (!json.empty())
        _Push("emailsChanged(" + AsScriptText(json) + ")");
}

CBaseRenderPage::id_list_t CBaseRenderPage::InRendering(const id_set_t& mailIds) const {
    id_list_t shown;
    std::ranges::copy_if(m_shown, std::back_inserter(shown), [&](int id) { return mailIds.contains(id); });
    return shown;
}

void CBaseRenderPage::NotifyEmailChange(const id_set_t& mailIds) const {
    if (const id_list_t shown = InRendering(mailIds); !shown.empty())
        _Push("emailsChanged(" + AsScriptText(Json::object{{"emailChanged", shown}}) + ")");
}

void CBaseRenderPage::NotifyAttachChange(int mailId, const std::string& partId) const {
    const auto services = m_shown.contains(mailId) ? GetContext()->AppRes() : nullptr;
    const auto mail = services ? services->EMailInfoManager()->GetEMail(mailId) : nullptr;
    const auto part = mail ? mail->GetEMailPartById(partId) : nullptr;
    if (!part)
        return;
    // A body may show a picture that is listed as a file too.
    if (part->IsInline() || part->IsImagePart())
        _Push("cidImageDownloaded(" +
              AsScriptText(Json::object{{"cid", part->GetLocalPath()}, {"emailId", mailId}}) + ")");
    // The JSON stands in this call unquoted, so the page gets an object here and not a text.
    if (part->IsAttachmentPart())
        _Push("attachmentDownloaded(" + MailJson::ConvertAttachment(*part).dump() + ")");
}

// m_groupId stays the id that the page was opened with, while m_presentId follows the group when
// it is joined to another.
CEmailGroupRenderPage::CEmailGroupRenderPage(const boost::shared_ptr<CEMailContext>& context,
                                             const boost::weak_ptr<CChromeView>& view, int groupId)
    : CBaseRenderPage(context, view)
    , m_groupId(groupId)
    , m_presentId(groupId) {
    if (const auto hub = context->UINotifyManager())
        m_connections.push_back(
            hub->onEMailGroupDbChange.Add([this](const auto& change) { __OnEMailGroupDbChange(*change); }));
}

CBaseRenderPage::list_change_t CEmailGroupRenderPage::HandleEmailList(const id_set_t&) {
    const auto services = GetContext()->AppRes();
    const auto group = services ? services->EMailGroupManager()->GetGroup(m_groupId) : nullptr;
    id_list_t mailIds = group ? PluginNS::RecordIdsOf(group->GetEMailList()) : id_list_t();
    // Taken from the full list, before it is cut. With a limit of 3, mails 9, 8, 7, 6, 5 and 6
    // already shown, the page gets 9, 8, 7, 6, and there is more.
    m_hasMore = _Limit() < std::ssize(mailIds);
    // What a newer mail has pushed beyond the limit stays on the page: it may be the one that is being read.
    if (m_hasMore)
        mailIds.erase(std::remove_if(mailIds.begin() + _Limit(), mailIds.end(),
                                     [this](int id) { return !m_shown.contains(id); }),
                      mailIds.end());
    return _Show(mailIds);
}

void CEmailGroupRenderPage::__OnEMailGroupDbChange(const DbChangeInfoAndFolderChange_t& change) {
    const auto services = GetContext()->AppRes();
    // Changes are looked up by the present id. If the old one is deleted because its group went
    // into another, the page stays open.
    const int groupId = services ? services->EMailGroupManager()->GetPresentId(m_groupId) : m_groupId;
    if (change.deleteSet.contains(groupId)) {
        CPageActions::Table().closeGroupForm(GetContext(), m_groupId);
    } else if (change.updateSet.contains(groupId)) {
        _Push("groupInfoChanged()");
        const auto group = services ? services->EMailGroupManager()->GetGroup(groupId) : nullptr;
        // True once for each joining: from 5 to 9 the ids differ, and at the next change both are
        // 9. It has to come before HandleEmailList(), after which the mails that joined may be in
        // m_shown and could no longer be told apart.
        if (std::exchange(m_presentId, groupId) != groupId && group)
            __OnJoined(*group);
        _PushListChange(HandleEmailList({}));
    }
}

// The person has opened only what was shown before. The other mails may lie out of sight above it.
void CEmailGroupRenderPage::__OnJoined(PluginNS::CEMailGroup& group) {
    if (m_shown.empty()) // the page is yet to begin, with all of them
        return;
    // Being read, they would pass for known. In m_notChosen they are reported by GetUnseen() all
    // the same.
    for (const auto& mail : group.GetEMailList())
        if (mail->IsReaded() && !m_shown.contains(mail->GetRecordId()))
            m_notChosen.insert(mail->GetRecordId());
}

CSingleEmailRenderPage::CSingleEmailRenderPage(const boost::shared_ptr<CEMailContext>& context,
                                               const boost::weak_ptr<CChromeView>& view, int mailId)
    : CBaseRenderPage(context, view)
    , m_mailId(mailId) {
    if (const auto hub = context->UINotifyManager())
        m_connections.push_back(hub->onEMailContentDelete.Add([this](const id_set_t& mailIds) {
            if (mailIds.contains(m_mailId))
                CPageActions::Table().closeSingleEMailForm(GetContext(), m_mailId);
        }));
}

CBaseRenderPage::list_change_t CSingleEmailRenderPage::HandleEmailList(const id_set_t&) {
    m_hasMore = false;
    return _Show({m_mailId});
}

CBaseRenderPage::list_change_t CDialogaRenderPage::HandleEmailList(const id_set_t& changed) {
    const auto services = GetContext()->AppRes();
    if (!services)
        return {};
    const auto mails = services->EMailInfoManager()->GetEMailConversationList(m_addressIds, _Limit());
    // A full query only suggests that there is more. If exactly as many mails exist as the limit
    // allows, this is true as well.
    m_hasMore = std::ssize(mails) == _Limit();
    // For an empty page it is 0, so that NotifyEmailListChange() lets any mail through.
    m_oldestPriority = mails.empty() ? 0 : mails.back()->GetDisplayPriority();
    // With 1, 2, 3 shown and a limit of 3, a new mail 4 makes the query return 4, 3, 2, and
    // _Show() reports 1 as removed. As only 4 has changed, 1 is put back into m_shown and taken
    // off the report. Had 1 been deleted, it would be among the changed and stay removed.
    list_change_t change = _Show(PluginNS::RecordIdsOf(mails));
    // What a newer mail has merely pushed out of the query stays on the page.
    std::erase_if(change.removed, [&](int id) { return !changed.contains(id) && m_shown.insert(id).second; });
    return change;
}

void CDialogaRenderPage::NotifyEmailListChange(const id_set_t& mailIds) {
    const auto services = GetContext()->AppRes();
    if (!services)
        return;
    std::uint64_t priority = 0;
    services->EMailInfoManager()->IsEMailIncludeAddressNoCached(mailIds, m_addressIds, priority);
    // A deleted mail has no priority any more.
    const bool isShown = std::ranges::any_of(mailIds, [this](int id) { return m_shown.contains(id); });
    // Spares the query if the mails are neither on the page nor as new as its oldest one.
    if (isShown || priority >= m_oldestPriority)
        _PushListChange(HandleEmailList(mailIds));
}

} // namespace Varnu::UI
