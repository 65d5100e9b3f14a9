/*
 * Draws one conversation as a row of a mail list and keeps it up to date. SetData stores the group
 * and repaints, and later notifications repaint the row or just the part they concern. The context
 * has to be set before SetData, as painting reads the account's services. __SetParticipants
 * chooses m_address, on which the category, the VIP flag and the contact card depend. If the
 * newest mail has no summary yet, its text is asked for and the summary filled in later.
 */
#include "Postwerk/email/ui/list/EMailGroupInfoCellView.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/addrbook/ui/ABModuleMain.h"
#include "Postwerk/avatar/ui/EMailAvatarView.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/DownloadRequests.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"
#include "Postwerk/email/model/folder/EMailFolderLinkInfo.h"
#include "Postwerk/email/model/mail/AnsweredMail.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/page/data/MailJson.h"
#include "Postwerk/email/store/EMailDataRepair.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/email/ui/editor/address/RecipientBook.h"
#include "Postwerk/email/ui/list/RowText.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <algorithm>
#include <set>

namespace Varnu::PluginNS {
namespace {

// The end of an address, with its whole host: "pay-example.org" ends like a friend's "example.org". It leaves
// the name room, or those of several.
std::wstring Origin(const std::string& address, bool isAlone) {
    constexpr std::size_t kLeast = 12;
    const std::size_t most = isAlone ? 24 : 16;
    // Counts the '@' as well, and one more character is asked for below. The host "example.org"
    // gives 12 and so 13, while "pay-example.org" gives 16 and so 17, which is cut to 16 among
    // several. Without an '@' the position is brought down to the length, host is 0, and the least
    // of 12 applies.
    const std::size_t host = address.size() - std::min(address.rfind('@'), address.size());
    return RowText::OneLine(EndInSight(address, std::clamp(host + 1, kLeast, most)));
}

// Whom a mail was sent to, hidden recipients included. One blank entry takes the place of an empty
// list, as the caller reads people.front().
std::vector<EMailAddressMetaInfo> Recipients(CEMailHeader& header) {
    std::vector<EMailAddressMetaInfo> people;
    for (const auto* list : {&header.GetToAddressList(), &header.GetCcList(), &header.GetBccList()})
        for (const auto& recipient : *list)
            people.push_back(*recipient);
    return people.empty() ? std::vector(1, EMailAddressMetaInfo()) : people;
}

// Whose names make up a row: the writers of its mails or, among those sent, the To and Cc of one's
// own. Repeats stay in. Hidden recipients are left out, so the result may be empty, and the caller
// then turns to Recipients.
std::vector<EMailAddressMetaInfo> Participants(CEMailGroup& group, bool inSent,
                                               const std::string& ownAddress) {
    std::vector<EMailAddressMetaInfo> people;
    for (const auto& mail : group.GetEMailList()) {
        CEMailHeader& header = *mail->GetHeader();
        const bool isOwn = header.GetFrom()->GetEMail() == ownAddress;
        if (isOwn && AnsweredMail::IsDraft(*mail)) // nobody has got it
            continue;
        if (!inSent)
            people.push_back(*header.GetFrom());
        else if (isOwn)
            for (const auto* list : {&header.GetToAddressList(), &header.GetCcList()})
                for (const auto& recipient : *list)
                    people.push_back(*recipient);
    }
    return people;
}

} // namespace

void EMailGroupInfoCellView::OnAttach() {
    m_calendarFlag.Attach(FindControl("ical_flag"));
    m_attachmentFlag.Attach(FindControl("attachment_flag"));
    m_unreadDot.Attach(FindControl("email_flag"));
    m_category.Attach(FindControl("email_contactgroup"));
    m_count.Attach(FindControl("budge"));
    m_summary.Attach(FindControl("email_summary"));
    m_subject.Attach(FindControl("email_title"));
    m_participants.Attach(FindControl("email_from"));
    m_origin.Attach(FindControl("email_origin"));
    m_star.Attach(FindControl("email_star"));
    m_avatar = UI::IEMailAvatarViewAction::CreateNew();
    m_avatar->Attach(FindControl("user_avatar"));
    m_hoverPanel.Attach(GetControl());

    m_vipFlag.Attach(FindControl("avatar_vip"));
    // Comes from the program and not from an account, so it is subscribed here and not in
    // _OnContextChanged.
    m_vipChanged =
        G::GlobalNotificationManager()->onVIPContactGroupTypeChanged.Add([this] { __SetVIPInfo(); });
    m_avatar->SetOnClickCallback([this] { __ShowContactCard(); });
    // How the time is written depends on the row's width. The size may change before there is a
    // group, which __SetTime allows for.
    SetOnSizeChanged([this] { __SetTime(); });
    m_star.SetOnCheckChanged([this](bool starred) {
        GetContext()->AppRes()->EMailActionManager()->MakeStarredForGroup(m_group->GetGroupId(), m_folderId,
                                                                          starred);
    });
}

void EMailGroupInfoCellView::_OnContextChanged() {
    m_hoverPanel.SetContext(GetContext());
    m_avatar->SetContext(GetContext());
    const auto hub = GetContext()->UINotifyManager();
    // The callbacks here read m_group when they run, so a row that is reused for another
    // conversation can keep its subscriptions.
    m_groupChanged = hub->onEMailGroupDbChange.Add([this](const auto& change) {
        const int id = m_group->GetGroupId();
        // A conversation that is also among the deleted is left alone: repainting it might find no
        // mail and start a repair.
        if (change->updateSet.contains(id) && !change->deleteSet.contains(id))
            __UpdateUIView();
    });
    m_categoryChanged =
        hub->onEMailAddressGroupChanged.Add([this](const id_set_t&) { __SetContactGroupTitle(); });
    m_mailMoved = hub->onEMailLinkerDbChange.Add([this](const auto&) {
        // The newest mail is asked for first, as __UpdateUIView would start a repair if there were
        // none.
        if (!m_folderId && AnsweredMail::Newest(*m_group, m_folderId)) // which may have been thrown away
            __UpdateUIView();
    });
    m_calendarChanged = hub->onEMailCalendarChanged.Add([this](const id_set_t& mailIds) {
        // Concerns rows that show the flag. One changed mail of the conversation is enough.
        if (m_calendarFlag.GetVisible() &&
            std::ranges::any_of(mailIds, [&](int id) { return m_group->ContainEMail(id); }))
            __UpdateUIView();
    });
}

void EMailGroupInfoCellView::SetData(const boost::shared_ptr<CEMailGroup>& group, int folderId,
                                     int categoryGroupId, bool inSent) {
    // The wait for the former conversation's text ends here and not just in __SetSummary, which
    // isn't reached if the new one has no mail.
    m_textChanged = {};
    m_group = group;
    m_folderId = folderId;
    m_categoryGroupId = categoryGroupId;
    m_inSent = inSent;
    m_hoverPanel.SetData(group, folderId);
    __UpdateUIView();
}

boost::shared_ptr<CEMailInfo> EMailGroupInfoCellView::__GetMailOrRepair() {
    const auto mail = AnsweredMail::Newest(*m_group, m_folderId);
    // A conversation without a mail here is taken for an error in the stored data and reported for
    // repair. The caller gets null and leaves the row as it is.
    if (!mail)
        CEMailDataRepair::OnGroupError(GetContext(), m_group->GetGroupId());
    return mail;
}

void EMailGroupInfoCellView::__UpdateUIView() {
    const auto mail = __GetMailOrRepair();
    if (!mail)
        return;
    m_subject.SetText(RowText::Subject(m_group->GetGroupTopic(m_folderId)));
    __SetTime();
    // Sets m_address, which the next two calls read. Were they to come first, they would show the
    // category and the VIP flag of the former address.
    __SetParticipants(*mail);
    __SetContactGroupTitle();
    __SetVIPInfo();
    m_calendarFlag.SetVisible(mail->HasCalendar());
    m_star.SetChecked(m_group->IsStarred());
    m_count.SetText(std::to_wstring(m_group->GetCount()));
    // Shown from two mails on.
    m_count.SetVisible(m_group->GetCount() > 1);

    const bool unread = !m_group->IsAllReaded();
    m_unreadDot.SetVisible(unread);
    // The checked state of the subject and the names stands for unread.
    m_subject.SetChecked(unread);
    m_participants.SetChecked(unread);
    __SetSummary(*mail);
}

void EMailGroupInfoCellView::__SetTime() {
    const int folderId = m_inSent ? 0 : m_folderId; // an answer lets the row rise, there too
    if (const auto mail = m_group ? AnsweredMail::Newest(*m_group, folderId) : nullptr)
        m_hoverPanel.SetTime(RowText::Time(mail->GetDate(), GetControl()->GetRect().width));
}

void EMailGroupInfoCellView::__SetParticipants(CEMailInfo& mail) {
    const std::string ownAddress = GetContext()->EMailAccountManager()->GetAccount();
    std::vector<EMailAddressMetaInfo> people = Participants(*m_group, m_inSent, ownAddress);
    if (people.empty()) // sent under another address, or to hidden recipients alone
        people = Recipients(*mail.GetHeader());
    // Some mails are never opened, as their first words stand here. Those of a friend's namesake, too.
    const EMailAddressMetaInfo& writer = *mail.GetHeader()->GetFrom();
    // Holds one's own address from the start, so that one isn't asked about, and grows by each
    // address asked. A writer of fifty mails thus costs one question.
    std::set<std::string> asked{ownAddress};
    const auto isNamesake = [&](const EMailAddressMetaInfo& person) {
        // The order of the tests matters: insert notes the address as asked, and WhoIsCalled runs
        // only for one that was new.
        return !m_inSent && asked.insert(person.GetEMail()).second &&
               WhoIsCalled(GetContext(), person.GetTitle(), person.GetEMail()) == bearer_t::Another;
    };
    constexpr std::size_t kMostAsked = 10; // of those who have written, be it one mail or a hundred
    // The newest mail's writer is asked first, or a long conversation could use up the limit
    // before that. The pointer leads into the mail's header or into people, so people must not
    // change from here on.
    const EMailAddressMetaInfo* namesake = isNamesake(writer) ? &writer : nullptr;
    // One's own address is counted in asked, so a size of 10 means nine others, and one more may
    // be asked. At 11 the loop ends: ten others at most, the writer among them.
    for (auto person = people.begin(); !namesake && person != people.end() && asked.size() <= kMostAsked;
         ++person)
        if (isNamesake(*person))
            namesake = &*person;
    // Strangers only have to name a friend's mail to be one conversation with it. They would push the friend
    // out of sight, whose mail is then deleted with theirs.
    const auto isKnown = [&](const std::string& address) {
        return address == ownAddress || !RecipientBook::IsStranger(GetContext(), address);
    };
    const auto shortName = [&](const std::string& name, const std::string& address) {
        return NameAmongOthers(GetContext(), name, address);
    };
    // Also true for many mails from a single address, which then gets the longer ending in Origin.
    const bool isAlone = std::ranges::all_of(people, [&](const EMailAddressMetaInfo& person) {
        return person.GetEMail() == people.front().GetEMail();
    });
    // Made before the names, as its length is passed on to them. Empty if there is no namesake.
    const std::wstring origin = namesake ? Origin(namesake->GetEMail(), isAlone) : L"";
    if (m_inSent) {
        m_participants.SetText(
            AnyFormatString(LangUtils::GetMText("To: %1%"), RowText::Names(people, ownAddress)));
    } else {
        const std::wstring names = RowText::Names(people, ownAddress, isKnown, shortName, origin.size());
        // A draft without recipients may have no names to show either, but its writer is known.
        const bool isUnsigned = names.empty() && !AnsweredMail::IsDraft(mail);
        m_participants.SetText(isUnsigned ? LangUtils::GetMText("unknown sender") : names);
    }
    m_origin.SetText(origin);
    m_origin.SetVisible(namesake != nullptr);
    // The newest mail of a conversation among those sent may be the answer, which has come to the reader.
    const EMailAddressMetaInfo& shown = m_inSent ? people.front() : writer;
    // Decides whose category, VIP flag and card the row has: the first recipient's among those
    // sent, otherwise those of the newest mail's writer.
    m_address = shown.GetEMail();
    // The name that they give themselves, which the address may not have yet: its letter is kept for good.
    m_avatar->SetContact(m_address, shown.GetDisplayName());
}

// The number of attachments is known for sure only with the text.
void EMailGroupInfoCellView::__SetSummary(CEMailInfo& mail) {
    const std::string summary = mail.GetSummary();
    m_summary.SetText(RowText::Summary(summary));
    m_attachmentFlag.SetVisible(mail.GetAttachmentCount() > 0);
    m_textChanged = {};
    // With a summary there is nothing to wait for, and the subscription dropped above stays
    // dropped.
    if (!summary.empty())
        return;

    // Subscribed before the request is pushed, so a text that arrives at once isn't missed.
    m_textChanged =
        GetContext()->UINotifyManager()->onEMailContentDbChange.Add([this](const id_set_t& mailIds) {
            // Looked up again, as another mail may have become the newest since the request.
            const auto newest = __GetMailOrRepair();
            // Without HasSummary, a change that brought no summary would lead __SetSummary to send
            // the request again.
            if (newest && mailIds.contains(newest->GetRecordId()) && newest->HasSummary())
                __SetSummary(*newest);
        });
    GetContext()->AppRes()->EMailTextRequestQueue<IEMailTextRequests>()->Push(mail.GetRecordId(), m_folderId);
}

// Among hits of all folders, a deleted one says so instead.
void EMailGroupInfoCellView::__SetContactGroupTitle() {
    const auto services = GetContext()->AppRes();
    const auto found = m_folderId ? nullptr : AnsweredMail::Newest(*m_group, m_folderId);
    if (found && AnsweredMail::IsThrownAway(*found)) {
        m_category.SetText(Wide(UI::MailJson::LabelName(*found->GetLinkList().front()->GetFolder())));
        m_category.SetVisible(true);
        return;
    }
    // In the list of a category no address is looked up, which hides the label: the rows there
    // would all repeat it.
    const auto address =
        m_categoryGroupId > 0 ? nullptr : services->EMailAddressManager()->GetEMailAddress(m_address);
    const auto category =
        address && address->GetGroupId()
            ? services->EmailContactGroupManager()->GetContactGroupById(address->GetGroupId())
            : nullptr;
    // VIP is a contact group as well, but the flag at the avatar tells of it.
    const bool shown = category && category->GetGroupType() != CEMailContactGroup::Vip;
    if (shown)
        m_category.SetText(category->GetWGroupTitle());
    m_category.SetVisible(shown);
}

void EMailGroupInfoCellView::__SetVIPInfo() {
    m_vipFlag.SetVisible(
        IABModuleMain::GetOrCreateABModule()->GetABModuleDataPart()->IsVip(GetContext(), m_address));
}

void EMailGroupInfoCellView::__ShowContactCard() {
    if (m_address.empty())
        return;
    // Inserts an address that isn't stored yet, so that there is an entry to take the card's name
    // from.
    const auto person = GetContext()->AppRes()->EMailAddressManager()->GetOrInsert(m_address);
    CEMailMenuUtils::PopupForEMailAddress(GetContext(), person->GetDisplayName(), m_address);
}

} // namespace Varnu::PluginNS
