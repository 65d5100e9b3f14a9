/*
 * Shows the name, address count and members of one contact label, and lets the person rename it,
 * write to it or change its members. Show and the label notification both lead to __Refresh, which
 * reads the label anew by m_labelId; an id that finds no label leaves the card as it is. Renaming
 * is a state, m_editing, that swaps two panels and must be left or confirmed before another label
 * is shown. The window class at the end wraps the same card, read-only.
 */
#include "Postwerk/addrbook/ui/card/GrpCntctCardForm.h"

#include "Postwerk/addrbook/model/ContactLabelManager.h"
#include "Postwerk/addrbook/ui/AddrBookForm.h"
#include "Postwerk/addrbook/ui/AddrBookTexts.h"
#include "Postwerk/addrbook/ui/list/AddrBookListSectionData.h"
#include "Postwerk/addrbook/ui/list/BuddyCells.h"
#include "Postwerk/addrbook/ui/select/EmailSelectAddressForm.h"
#include "Postwerk/helper/JoinChanges.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {

using namespace AddrBook;
using LangUtils::GetMText;
using Card = CAddrBookGrpCntctCardForm;

void Card::InitUI(ZQ::UI::IUIObject* host) {
    m_panel.Attach(host ? host->FindChild("group_contact_info_card") : nullptr);
    m_tools.Attach(m_panel.FindControl("group_card_tools"));
    m_avatar.Attach(m_panel.FindControl("avatar"));
    m_name.Attach(m_panel.FindControl("contact_group_name"));
    m_count.Attach(m_panel.FindControl("contact_group_number"));
    m_namePanel.Attach(m_panel.FindControl("label_normal_panel"));
    m_renamePanel.Attach(m_panel.FindControl("label_rename_panel"));
    m_rename.Attach(m_panel.FindControl("label_rename_edit"));
    m_rename.SetOnKeyDownCallback([this](int key, bool* handled) {
        *handled = key == ZQ::Types::KeyReturn || key == ZQ::Types::KeyEscape;
        if (*handled)
            key == ZQ::Types::KeyReturn ? __SaveName() : __SetEditing(false);
    });

    // Each button gets a lambda that holds a plain this, so the card has to outlive its controls'
    // clicks.
    const auto bind = [this](CButton& button, const char* name, const CBaseControl::Callback& onClick) {
        button.Attach(m_panel.FindControl(name), onClick);
    };
    bind(m_send, "grpcontact_btn_send", [this] { __Send(); });
    // One button has two roles: it starts the renaming, and while that goes on it saves.
    bind(m_edit, "grpcontact_btn_edit", [this] { m_editing ? __SaveName() : __SetEditing(true); });
    bind(m_cancel, "grpcontact_btn_cancel", [this] { __SetEditing(false); });
    bind(m_renameCancel, "label_rename_cancel", [this] { __SetEditing(false); });
    bind(m_add, "btn_add_email_address", [this] { __AddMembers(); });

    m_filter.Attach(m_panel, m_panel.FindControl("member_list"),
                    [this](const std::wstring& text) { m_members.SetFilter(Utf8(text)); });
    m_members.Attach(m_panel.FindControl("member_list"));
    // This can fire before a context is set, since the stand-alone window sets it only after
    // InitUI; __Refresh therefore checks for one.
    m_labelChanged =
        G::GlobalNotificationManager()->onRequestUpdtGrpCntctCrdList.Add([this] { __Refresh(); });
    // It writes to the controls, so it comes after all of them are attached.
    __Clean();
}

// Call it before Show: the members learn of it only when __Refresh loads them.
void Card::SetReadOnly() {
    m_readOnly = true;
    m_tools.SetVisible(0);
}

void Card::Show(int labelId) {
    // The label already on show returns before the question is asked, so choosing it again leaves
    // a half-typed name alone.
    if (labelId == m_labelId || !__CheckEditing())
        return;
    m_panel.SetVisible(1);
    // __Clean sets m_labelId to 0 and ends the renaming, so the new id can be stored only after
    // it.
    __Clean();
    m_labelId = labelId;
    __Refresh();
}

bool Card::Hide(bool force) {
    if (!force && !__CheckEditing())
        return false;
    // With the id back at 0, a later Show of the same label isn't taken for one already on show,
    // and loads it again.
    __Clean();
    m_panel.SetVisible(0);
    return true;
}

// It only asks. The renaming itself ends in __Clean, which both callers run after a yes.
bool Card::__CheckEditing() const {
    return !m_editing || Confirm(GetMText("Leave editing page?"));
}

void Card::__Clean() {
    m_labelId = 0;
    m_name.SetText(L"");
    m_count.SetText(L"");
    m_filter.Clear();
    __SetEditing(false);
}

void Card::__Refresh() {
    const auto label = GetABContext() ? _Labels()->GetContactLabelById(m_labelId) : nullptr;
    if (!label)
        return;
    m_name.SetText(label->GetWTitle());
    // A label with 12 addresses shows "[12]".
    m_count.SetText(AnyFormatString(L"[%1%]", label->GetAddressList().size()));
    Cell::ShowLabelAvatar(m_avatar, label->GetTitle());
    m_members.Load(m_labelId, m_readOnly);
}

void Card::__SetEditing(bool editing) {
    m_editing = editing;
    // The box starts from the shown name, and __SaveName compares with that same text to see
    // whether anything changed.
    m_rename.SetText(editing ? m_name.GetText() : L"");
    m_edit.SetText(GetMText(editing ? "Save" : "Change Contact Group Name"));
    m_cancel.SetVisible(editing);
    m_namePanel.SetVisible(!editing);
    m_renamePanel.SetVisible(editing);
    if (editing)
        m_rename.SetFocus();
}

void Card::__SaveName() {
    const std::wstring name = m_rename.GetText();
    if (name.empty())
        return Tell(GetMText("Pls fill in new contact group name"));
    // An unchanged name stores nothing and tells nobody; it just ends the renaming. An empty one
    // was refused above, with the box still open.
    if (name != m_name.GetText()) {
        _Labels()->UpdateLabelName(m_labelId, Utf8(name));
        __Refresh();
        // The first number is for a person and the second for a label, so 0 here means that no
        // person changed.
        G::GlobalNotificationManager()->onContactInfoUpdated.Fire(0, m_labelId);
    }
    __SetEditing(false);
}

void Card::__Send() const {
    if (const auto label = _Labels()->GetContactLabelById(m_labelId))
        IZorvan2ABExport::For(GetContext())->GetZorvanUIPart()->ShowEMailEditor(m_labelId, label->GetTitle());
}

// The answer is for this label, whichever the card shows by then.
void Card::__AddMembers() const {
    using Dialog = PluginNS::IEMailSelectAddressFormAction;
    // The list as the dialog opens. JoinChanges gets it with the chosen one and the label's list
    // at the time of the answer, since the label may change while the dialog is open.
    const auto before = m_members.GetAddressList();
    const auto store = [book = GetABContext(), labelId = m_labelId, labels = _Labels(),
                        before](bool confirmed, const Dialog::list_ptr& chosen) {
        // Null when the person cancels or the label was deleted meanwhile, and then nothing is
        // stored. The title is read here too, so a rename made in between isn't undone.
        const auto label = confirmed ? labels->GetContactLabelById(labelId) : nullptr;
        if (const auto data = label ? IAddrBookListDataAction::GetAddrBookDataAction(book) : nullptr)
            data->UpdateLabel(labelId, label->GetTitle(),
                              JoinChanges(before, Dialog::AddressesOf(*chosen), label->GetAddressList()));
    };
    Dialog::PopupForContactGroup(GetABContext(), nullptr, before, store, true);
}

namespace {

class CAbGrpCntctCardStandAloneForm : public CAddrBookFormT<CAbGrpCntctCardStandAloneForm>,
                                      public IABGrpCntctCardStandAloneFormAction {
public:
    explicit CAbGrpCntctCardStandAloneForm(const ab_context_ptr& context)
        : CAddrBookFormT("addrbook/group_contact_info_card_form_frame.xml", context) {}

    void BuildUI() override {
        CAddrBookFormT::BuildUI();
        m_card.InitUI(FindControl("card_host"));
        m_card.SetReadOnly();
        // It comes after InitUI, as _OnContextChanged hands the context on to the member list.
        m_card.SetABContext(GetABContext());
    }

    void ShowLabel(int labelId) override {
        m_card.Show(labelId);
        Show();
    }

private:
    Card m_card;
};

} // namespace

boost::shared_ptr<IABGrpCntctCardStandAloneFormAction>
IABGrpCntctCardStandAloneFormAction::CreateGrpCntctCardStandAloneForm(const ab_context_ptr& context) {
    const auto form = boost::make_shared<CAbGrpCntctCardStandAloneForm>(context);
    // BuildUI is virtual, so it is called on the finished object; from a base constructor the call
    // wouldn't reach this class.
    form->BuildUI();
    return form;
}

} // namespace Varnu::UI
