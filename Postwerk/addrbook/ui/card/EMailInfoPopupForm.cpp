#include "Postwerk/addrbook/ui/card/EMailInfoPopupForm.h"

#include "DllUIWrapper/controls/Checkbox.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/form/FormScreenUtils.h"
#include "DllUIWrapper/form/PopupBaseForm.h"
#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/model/ContactGroupManager.h"
#include "Postwerk/addrbook/model/ContactLabelManager.h"
#include "Postwerk/addrbook/ui/AddrBookForm.h"
#include "Postwerk/addrbook/ui/AddrBookTexts.h"
#include "Postwerk/addrbook/ui/card/AbookContactCardManager.h"
#include "Postwerk/addrbook/ui/edit/ContactEditForm.h"
#include "Postwerk/addrbook/ui/list/AddrBookListSectionData.h"
#include "Postwerk/avatar/ui/EMailAvatarView.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"

#include <list>

namespace Varnu::UI {

using namespace AddrBook;
using namespace PluginNS;
using ZQ::Types::ZQPoint;

namespace {

class CEMailInfoPopupForm : public CAddrBookFormT<CEMailInfoPopupForm, CPopupBaseForm> {
public:
    static boost::shared_ptr<CEMailInfoPopupForm> Create(const ab_context_ptr& context, bool readOnly) {
        const auto form = boost::make_shared<CEMailInfoPopupForm>(context);
        form->SetReadOnly(readOnly);
        form->BuildUI();
        return form;
    }

    explicit CEMailInfoPopupForm(const ab_context_ptr& context)
        : CAddrBookFormT("email/popup_email.xml", context) {}

    void BuildUI() override {
        CAddrBookFormT::BuildUI();
        m_avatar->SetContext(GetContext());
        m_avatar->Attach(FindControl("avatar"));
        __BindLeaving("btn_edit", [this] {
            IABDetailInfoCardFormAction::CreateNew(GetABContext())->ShowPerson(m_person->GetPersonId());
        });
        __BindLeaving("detail_info", [this] {
            IAbookContactCardManager::CreateOrGet()->ShowStandAloneLabelContactCard(GetABContext(),
                                                                                    m_label->GetLabelId());
        });
        __BindLeaving("reply_email", [this] {
            m_label ? __Mail()->ShowEMailEditor(m_label->GetLabelId(), m_label->GetTitle())
                    : __Mail()->ShowEMailEditor(m_address);
        });
        __BindLeaving("dialoga", [this] { __Mail()->ShowDialoga(m_address); });
        __BindLeaving("invite_user", [this] { __Mail()->InviteUser(m_address); });
        m_add.Attach(FindControl("add_user"), [this] { __AddToContacts(); });
        m_vip.Attach(FindControl("chxVIP"));
        m_vip.SetOnCheckChanged([this](bool ticked) { __OnVipCheckboxChanged(ticked); });
    }

    void OnClickOnOtherWin(ZQ::UI::INativeWindow*) override { Close(); }
    void SetReadOnly(bool readOnly) { m_readOnly = readOnly; }

    void SetPersonInfo(const person_ptr& person, const std::string& name, const std::string& address) {
        m_person = person;
        m_name = name;
        m_address = address;
        const std::string shown = person && !person->GetName().empty() ? person->GetName() : name;
        __SetText("name", Wide(shown.empty() ? address : shown));
        __SetText("nickname", person ? Wide(person->GetNickName()) : L"");
        __SetText("address", Wide(address));
        m_avatar->SetContact(address, shown);
        __SetupUI();
    }

    void SetLabelInfo(const label_ptr& label) {
        constexpr std::size_t kLines = 3;
        m_label = label;
        const auto& members = label->GetAddressList();
        for (std::size_t i = 0; i < std::min(members.size(), kLines); ++i) {
            const std::string line = "address_" + std::to_string(i + 1);
            __SetText(line, Wide(members[i]) + (i + 1 == kLines && members.size() > kLines ? L" ..." : L""));
            __SetVisible(line, true);
        }
        __SetText("name", label->GetWTitle());
        __SetText("address", AnyFormatString(LangUtils::GetMText("Address Number: %1%"), members.size()));
        m_avatar->SetAvatarRes("avatar_contact_group_big");
        __SetupUI();
    }

    void ShowAt(ZQPoint place) {
        constexpr int kBelow = 14;
        MoveTo(place.x, place.y + kBelow);
        CFormScreenUtils::LimitInWorkSpace(this);
        ShowNoActive();
    }

private:
    boost::shared_ptr<IZorvanUIProvider> __Mail() const {
        return IZorvan2ABExport::For(GetContext())->GetZorvanUIPart();
    }

    void __BindLeaving(const char* name, const CBaseControl::Callback& action) {
        CButton& button = m_buttons.emplace_back();
        button.Attach(FindControl(name), [this, action] {
            const auto self = shared_from_this();
            Close();
            action();
        });
    }

    void __SetText(const std::string& name, const std::wstring& text) {
        FindControl(name)->SetText(text.c_str());
    }
    void __SetVisible(const std::string& name, bool visible) { FindControl(name)->SetVisible(visible); }

    void __SetupUI() {
        const auto account = GetContext()->EMailAccountManager();
        const bool isOwn = account && AsciiText::Lower(account->GetAccount()) == AsciiText::Lower(m_address);
        const bool ofAnother = !m_readOnly && !m_label && !isOwn;
        const auto vips = _Groups()->GetVip();
        const bool isVip = vips && m_person && m_person->GetGroupId() == vips->GetGroupId();

        m_vip.SetChecked(isVip);
        __SetVisible("avatar_vip", isVip && !m_readOnly);
        __SetVisible("nickname_edt_panel", m_person && !m_person->GetNickName().empty() && !isOwn);
        __SetVisible("btn_edit", ofAnother && m_person);
        __SetVisible("reply_email", !m_readOnly);
        __SetVisible("dialoga_panel", ofAnother);
        __SetVisible("invite_user", !m_label);
        __SetVisible("func_btns_panel", !m_label || !m_readOnly);
        __SetVisible("detail_info_panel", m_label && !m_readOnly);
        __SetVisible("add_user_panel", ofAnother && !m_person);
        __SetVisible("vip_panel", ofAnother && m_person && vips);
        __FitHeight();
    }

    // The window does not shrink by itself when controls are hidden.
    void __FitHeight() {
        constexpr int kFrameAndName = 48, kLine = 18, kEntry = 28, kRule = 9, kAvatarsExtra = 2;
        const auto countShown = [this](std::initializer_list<const char*> names) {
            return int(std::ranges::count_if(
                names, [this](const char* name) { return FindControl(name)->GetVisible() == 1; }));
        };
        Resize(GetWindowRect().width,
               kFrameAndName + kAvatarsExtra +
                   kLine *
                       countShown({"nickname_edt_panel", "address", "address_1", "address_2", "address_3"}) +
                   kRule * countShown({"func_btns_panel", "add_user_panel", "vip_panel"}) +
                   kEntry * countShown({"reply_email", "dialoga_panel", "invite_user", "detail_info_panel",
                                        "add_user_panel", "vip_panel"}));
    }

    void __AddToContacts() {
        const auto data = IAddrBookListDataAction::GetAddrBookDataAction(GetABContext());
        if (!data)
            return;
        m_add.SetEnabled(false);
        data->CreateNewPerson(m_name, "", m_address, "",
                              BindWeak(weak_from_this(), &CEMailInfoPopupForm::__OnAdded));
    }

    void __OnAdded(const person_ptr& person) {
        m_add.SetEnabled(true);
        if (!person || !GetNativeWindow())
            return;
        m_person = person;
        __SetupUI();
    }

    void __OnVipCheckboxChanged(bool ticked) {
        const auto group = _Groups()->GetContactGroupByType(ticked ? contact_vip : contact_buddies);
        if (const auto data =
                group ? IAddrBookListDataAction::GetAddrBookDataAction(GetABContext()) : nullptr)
            data->MoveAddress(m_address, group->GetGroupId());
        __SetupUI();
    }

    const boost::shared_ptr<IEMailAvatarViewAction> m_avatar = IEMailAvatarViewAction::CreateNew();
    std::list<CButton> m_buttons;
    CButton m_add;
    CCheckbox m_vip;
    bool m_readOnly = false;
    std::string m_name, m_address;
    person_ptr m_person; // at most one of the two
    label_ptr m_label;
};

} // namespace

void IEMailInfoPopupFormAction::ShowEMailInfo(const ab_context_ptr& context, const std::string& name,
                                              const std::string& address, bool readOnly) {
    constexpr int kBesideThePointer = 7;
    const auto person = context->ABAppRes()->ContactPersonManager()->GetContactPersonByAddr(address);
    const auto form = CEMailInfoPopupForm::Create(context, readOnly);
    form->SetPersonInfo(person, person ? person->GetNickName() : name, AsciiText::Lower(address));
    const ZQPoint pointer = CFormScreenUtils::GetPointerPosition();
    form->ShowAt({pointer.x + kBesideThePointer, pointer.y - kBesideThePointer});
}

void IEMailInfoPopupFormAction::ShowLabelInfo(const ab_context_ptr& context, int labelId, bool readOnly) {
    const auto label = context->ABAppRes()->ContactLabelManager()->GetContactLabelById(labelId);
    if (!label)
        return;
    const auto form = CEMailInfoPopupForm::Create(context, readOnly);
    form->SetLabelInfo(label);
    form->ShowAt(CFormScreenUtils::GetPointerPosition());
}

boost::shared_ptr<CXmlForm> IEMailInfoPopupFormAction::ShowHoverForm(const ab_context_ptr& context,
                                                                     const std::string&,
                                                                     const std::string& address, int x, int y,
                                                                     bool readOnly) {
    const auto person = context->ABAppRes()->ContactPersonManager()->GetContactPersonByAddr(address);
    if (!person)
        return nullptr;
    const auto form = CEMailInfoPopupForm::Create(context, readOnly);
    form->SetPersonInfo(person, person->GetName(), AsciiText::Lower(address));
    form->ShowAt({x, y});
    return form;
}

} // namespace Varnu::UI
