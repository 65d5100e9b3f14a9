/*
 * Fills one correspondent's row with the person, the address, the unread count and the latest
 * mail. OnAttach wires the controls, SetData then binds a correspondent, and a contact change
 * after that redraws just the person's part from the address book. The avatar click and the
 * contact callback read the correspondent when they run, so a row that is given other data acts
 * for the new one.
 */
#include "Postwerk/email/ui/correspondent/EMailAddressCellView.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/avatar/ui/EMailAvatarView.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/store/EMailDataRepair.h"
#include "Postwerk/email/ui/correspondent/KnownPeople.h"
#include "Postwerk/email/ui/list/RowText.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

namespace Varnu::PluginNS {

static constexpr std::size_t kRoom = 36; // letters that a row has for an address

void CEMailAddressCellView::OnAttach() {
    _AttachRow(GetControl());
    m_avatar = UI::IEMailAvatarViewAction::CreateNew();
    m_avatar->Attach(FindControl("avatar"));
    m_avatar->SetOnClickCallback([this] {
        CEMailMenuUtils::PopupForEMailAddress(
            GetContext(), CCodecConvertHelper::UnicodeToUtf8(m_name.GetText()), m_correspondent->GetEMail());
    });
    // A row without a context, or whose context has no AppRes, stays as it is, since __ShowPerson
    // looks the person up through the context.
    m_contactChanged = G::GlobalNotificationManager()->onContactInfoUpdated.Add([this](int, int) {
        if (GetContext() && GetContext()->AppRes())
            __ShowPerson();
    });
}

void CEMailAddressCellView::SetData(const boost::shared_ptr<CEMailContext>& context,
                                    const boost::shared_ptr<CContactAddressRenderItem>& item) {
    SetContext(context);
    _SetItem(item);
    m_correspondent = item->address;
    m_avatar->SetContext(context);
    m_address.SetText(RowText::OneLine(EndInSight(m_correspondent->GetEMail(), kRoom)));
    // A count below zero is shown as 0.
    m_unread.SetBareCount(std::max(m_correspondent->GetUnreadCount(), 0));
    __ShowPerson();
    __ShowLatestMail();
}

// The name from the address book goes before the address's own display name. The avatar gets the
// same choice, so the two agree.
void CEMailAddressCellView::__ShowPerson() {
    const KnownPeople::person_t person = KnownPeople::Find(GetContext(), m_correspondent->GetEMail());
    const std::string name = person.name.empty() ? m_correspondent->GetDisplayName() : person.name;
    m_name.SetText(RowText::OneLine(name));
    m_avatar->SetContact(m_correspondent->GetEMail(), name);
    m_vipMark.SetVisible(person.vip ? 1 : 2);
}

// An id of 0 or less means no latest mail: the subject is empty and the time 0. An id above 0
// without a stored mail looks the same, but the address record is also reported for repair.
void CEMailAddressCellView::__ShowLatestMail() {
    const int mailId = m_correspondent->GetLatestEMailId();
    const auto mail = mailId > 0 ? GetContext()->AppRes()->EMailInfoManager()->GetEMail(mailId) : nullptr;
    if (mailId > 0 && !mail)
        CEMailDataRepair::OnAddressError(GetContext(), m_correspondent->GetRecordId());
    m_subject.SetText(mail ? RowText::Subject(CCodecConvertHelper::UnicodeToUtf8(mail->GetSubject())) : L"");
    _SetTime(mail ? mail->GetDate() : 0);
}

} // namespace Varnu::PluginNS
