/*
 * Lets the user name a category and choose its members, working on a copy that reaches the store
 * only with OK. Popup finds or builds the one window for an account and a category id, and
 * SetCategory fills it. Edits change m_members, and __ShowMembers redraws the list from it. OK
 * takes over what is still in the address editor, checks the name, joins in changes made
 * elsewhere, and stores. A round trip through the database loop then leads to __OnWritten, which
 * compares the store with the window and closes it or reports a failure.
 */
#include "Postwerk/email/ui/category/ContactCategoryForm.h"

#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/addrbook/ui/ABModuleMain.h"
#include "Postwerk/context/AccountForms.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/BaseAppXmlForm.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/ui/category/ContactCategoryListView.h"
#include "Postwerk/email/ui/editor/address/EMailSmartAddressEditor.h"
#include "Postwerk/helper/JoinChanges.h"
#include "Postwerk/helper/Questions.h"
#include "Postwerk/helper/TypedText.h"

#include <boost/make_shared.hpp>

#include <deque>

namespace Varnu::PluginNS {
namespace {

using json11::Json;
using members_t = std::map<std::string, boost::shared_ptr<CEMailAddress>>; // by address

// The map sorts the members by address and keeps one entry for each, so an address listed twice
// counts once.
members_t MembersOf(CEMailContactGroup& category) {
    members_t members;
    for (const auto& member : category.GetAddressList())
        members[member->GetEMail()] = member;
    return members;
}

std::set<std::string> AddressesOf(const members_t& members) {
    std::set<std::string> addresses;
    for (const auto& entry : members)
        addresses.insert(entry.first);
    return addresses;
}

class CContactCategoryForm : public UI::CBaseAppXmlFormT<CContactCategoryForm>,
                             public IContactCategryFormAction {
public:
    explicit CContactCategoryForm(const boost::shared_ptr<CEMailContext>& context)
        : CBaseAppXmlFormT("contact/contact_categoty_form.xml", context) {}

    void BuildUI() override {
        CBaseAppXmlFormT::BuildUI();
        __AttachName();
        __AttachAddressEditor();
        __AttachMembers();
        __Bind("btn_ok", [this] { __OnBtnOK(); });
        __Bind("btn_cancel", [this] { __CloseForGood(); });
    }

    // Needs the controls that BuildUI attaches. An id whose category cannot be found is treated
    // like 0 here: the window offers a new category, though m_categoryId keeps the id.
    void SetCategory(int categoryId) {
        m_categoryId = categoryId;
        if (const auto category = __GetCategory()) {
            m_name.SetText(category->GetWGroupTitle());
            // An existing name stays locked until the rename button calls __EditName, and only a
            // custom category shows that button.
            m_name.SetEnabled(false);
            m_rename.SetVisible(category->GetGroupType() == CEMailContactGroup::Custom);
            // Both start from the same snapshot. m_before must stay as it is from here on, since
            // __JoinChanges measures the user's edits and those of others against it.
            m_members = m_before = MembersOf(*category);
        } else {
            SetWindowsText(LangUtils::GetMText("New category"), false);
            __EditName();
        }
        __ShowMembers();
        // The key carries the category id, such as "category/7" for category 7, and "category/0"
        // for a new one.
        m_typed.Attach(GetContext(), "category/" + std::to_string(m_categoryId),
                       {.owner = weak_from_this(),
                        .read = [this] { return __ReadText(); },
                        .write = [this](const Json& text) { __WriteText(text); },
                        .save = [this] { return __SaveAndWait(); },
                        .raise = [this] { BringWindowToTop(); },
                        .close = [this] { GetNativeWindow() ? Close() : void(); }});
    }

    void ShowFront() override { Show(); }

    void Closing(bool& cancel) override {
        if (!m_forceClose)
            m_typed.OnClosing(cancel);
    }

    // While an address is being typed, both keys belong to its completion.
    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        if (m_typedAddress.GetControl()->HasFocus() && !m_typedAddress.GetText().empty())
            return;
        handled = info.key == ZQ::Types::KeyEscape || info.key == ZQ::Types::KeyReturn;
        if (info.key == ZQ::Types::KeyEscape)
            Close();
        else if (info.key == ZQ::Types::KeyReturn)
            __OnBtnOK();
    }

private:
    // Members are written as bare addresses, so __WriteText has to look each one up again. Entries
    // still in the address editor are kept apart under "typed", as they are not members yet.
    Json __ReadText() const {
        Json::array members;
        for (const auto& entry : m_members)
            members.push_back(entry.first);
        return Json::object{{"name", CCodecConvertHelper::UnicodeToUtf8(m_name.GetText())},
                            {"members", members},
                            {"typed", m_editor.GetExistAddressList()->ToJson()}};
    }

    void __WriteText(const Json& text) {
        m_name.SetText(CCodecConvertHelper::Utf8ToUnicode(text["name"].string_value()));
        m_members.clear();
        // An address that the account no longer knows is dropped, because m_members must hold no
        // null pointer: __Store reads a record id from every entry.
        for (const Json& address : text["members"].array_items())
            if (const auto member =
                    GetContext()->AppRes()->EMailAddressManager()->GetEMailAddress(address.string_value()))
                m_members[member->GetEMail()] = member;
        __ShowMembers();
        m_editor.SetText(boost::make_shared<CDraftAddressMetaInfoList>(text["typed"].string_value()));
    }

    void __Bind(const char* name, const UI::CBaseControl::Callback& onClick) {
        // A deque leaves its elements in place when it grows at the end, so buttons attached
        // earlier keep their addresses. A vector would move them.
        UI::CButton& button = m_buttons.emplace_back();
        button.Attach(FindControl(name), onClick);
    }

    void __AttachName() {
        m_name.Attach(FindControl("category_text"));
        m_nameFrame.Attach(FindControl("category_text_containder"), [this] { m_name.SetFocus(); });
        m_rename.Attach(FindControl("btn_modify_category_name"), [this] { __EditName(); });
    }

    void __AttachAddressEditor() {
        m_editor.SetContext(GetContext());
        m_editor.Attach(FindControl("smart_edit"), this);
        m_editorButtons.Attach(FindControl("editor_btns_panel"));
        m_typedAddress.Attach(FindControl("editor_text"));
        m_typedAddress.SetOnGotFocusCallback([this] { m_editorButtons.SetVisible(1); });
        __Bind("add_account_cancel_btn", [this] {
            m_editor.ClearAll();
            m_editor.ClearEditorText();
            m_editorButtons.SetVisible(0);
        });
        __Bind("add_account_btn", [this] { __ChooseMembers(); });
    }

    void __AttachMembers() {
        m_noMembers.Attach(FindControl("txt_no_content"));
        m_list.Attach(FindControl("address_list"));
        // This changes only the window's copy. The member leaves the stored category when __Store
        // passes on the remaining ids.
        m_list.SetOnCellDeleteCallback([this](const auto& member) {
            m_members.erase(member->GetEMail());
            __ShowMembers();
        });
        m_filter.Attach(FindControl("filter_edit"));
        m_searchIcon.Attach(FindControl("search_icon_img"));
        m_clearFilter.Attach(FindControl("search_close_btn"), [this] { m_filter.SetText(L""); });
        // Focus alone marks the filter as in use, even while it is empty. Losing the focus takes
        // the mark away only if no text is left.
        m_filter.SetOnGotFocusCallback([this] { __MarkFilter(true); });
        m_filter.SetOnLoseFocusCallback([this](auto*) { __MarkFilter(!m_filter.GetText().empty()); });
        m_filter.SetOnTextChanged([this] {
            __MarkFilter(!m_filter.GetText().empty());
            m_list.Filter(m_filter.GetText());
        });
        // The Down key leads from the filter into the list; other keys are left unhandled for the
        // edit field.
        m_filter.SetOnKeyDownCallback([this](int key, bool* handled) {
            *handled = key == ZQ::Types::KeyDown;
            if (*handled)
                m_list.GoInto();
        });
    }

    // Asks the manager anew at each call, so a category deleted while the window is open gives
    // null. Callers have to expect that as well as the null for id 0.
    boost::shared_ptr<CEMailContactGroup> __GetCategory() const {
        return m_categoryId
                   ? GetContext()->AppRes()->EmailContactGroupManager()->GetContactGroupById(m_categoryId)
                   : nullptr;
    }

    void __EditName() {
        m_name.SetEnabled(true);
        m_name.SetFocus();
        m_rename.SetVisible(0);
        m_nameFrame.GetControl()->SetStyle("flat_edit");
    }

    // The search icon and the clearing button trade places: in use, the icon gets 2 and the button
    // 1, otherwise the other way round.
    void __MarkFilter(bool inUse) {
        m_searchIcon.SetVisible(inUse ? 2 : 1);
        m_clearFilter.SetVisible(inUse ? 1 : 2);
    }

    // The list view works on a list of its own, so a change of m_members is not seen until this
    // has run.
    void __ShowMembers() {
        email_address_list_t members;
        for (const auto& entry : m_members)
            members.push_back(entry.second);
        m_list.SetAddressList(members);
        m_noMembers.SetVisible(members.empty());
    }

    void __ChooseMembers() {
        // The callback holds only a weak pointer, as the window or the account's services may be
        // gone by the time the choice is confirmed. Chosen entries that the account does not know
        // are passed over without a message.
        IABModuleMain::GetOrCreateABModule()->GetABModuleUIPart()->PopupEmailAddrSelectForm(
            GetContext(), this, std::vector<std::string>(),
            [weak = weak_from_this()](bool confirmed, const recipient_list_ptr& chosen) {
                if (const auto self = weak.lock(); self && confirmed && self->GetContext()->AppRes())
                    self->__AddMembers(*chosen);
            });
    }

    // Only an address that the account has seen can have a category. Gives the first entry that is none.
    recipient_ptr __AddMembers(const CDraftAddressMetaInfoList& recipients) {
        const auto addresses = GetContext()->AppRes()->EMailAddressManager();
        recipient_ptr unknown;
        // One unknown entry does not stop the rest. From a known, an unknown and another known
        // address, the first and third become members and the second is returned. An entry that is
        // not a plain address counts as unknown without a lookup.
        for (const recipient_ptr& recipient : recipients.GetList()) {
            const auto member = recipient->GetType() == CDraftAddressMetaInfo::type_address
                                    ? addresses->GetEMailAddress(recipient->GetEMail())
                                    : nullptr;
            if (member)
                m_members[member->GetEMail()] = member;
            else if (!unknown)
                unknown = recipient;
        }
        __ShowMembers();
        return unknown;
    }

    void __OnBtnOK() {
        using UI::Dlg::CToastDialog;
        // Addresses typed but not yet added count as members too, so they are taken over before
        // the checks below look at m_members.
        if (const recipient_ptr unknown = __AddMembers(*m_editor.GetAddressList()))
            return CToastDialog::ShowMessage(
                AnyFormatString(LangUtils::GetMText("%1% is none of your correspondents."),
                                CCodecConvertHelper::Utf8ToUnicode(unknown->GetInputFormat())));
        const std::wstring name = m_name.GetText();
        // An empty name is refused for an existing category and for a new one that has members. A
        // new one with neither name nor members holds nothing to store, so OK just closes the
        // window.
        if (name.empty() && (m_categoryId || !m_members.empty()))
            return CToastDialog::ShowMessage(LangUtils::GetMText("Please enter category name."));
        if (name.empty())
            return __CloseForGood();
        // A second OK during a write does nothing. The flag is set only after the checks above,
        // since a refused input starts no write that would clear it again.
        if (std::exchange(m_isSaving, true))
            return;
        __Store(name);
        const auto look = BindWeak(weak_from_this(), &CContactCategoryForm::__OnWritten, name);
        // The check goes to the write loop first and from there back to the UI loop, so it runs
        // behind work that is already queued in both.
        EMailNS::CEMailWriteDatabaseLoop::GetInstance()->SafePost([look] { UILoop::Post(look); });
    }

    // After the store's listeners.
    void __OnWritten(const std::wstring& name) {
        const auto services = GetContext()->AppRes();
        if (!GetNativeWindow() || !services)
            return;
        const auto all = services->EmailContactGroupManager()->GetContactGroupList();
        // Success is read from the store itself: some category must have this name and these
        // members. The id is no help, since a new category's id is not known here. After a success
        // the flag stays set while the window closes; after a failure it is false, and OK can be
        // tried again.
        m_isSaving = std::ranges::any_of(
            all, [&](const auto& entry) { return entry->GetWGroupTitle() == name && __HasMembers(*entry); });
        if (m_isSaving)
            __CloseForGood();
        else
            Inform("The text could not be saved. The disk may be full, or the account's data damaged.");
    }

    // A hidden sender can be a member, but is not listed.
    bool __HasMembers(CEMailContactGroup& category) const {
        const auto addresses = GetContext()->AppRes()->EMailAddressManager();
        // Both directions are checked. With a and b in the window and only a listed, b still
        // passes if its stored group id is this category's. If the category also lists c, the
        // second test fails.
        return std::ranges::all_of(m_members,
                                   [&](const auto& entry) {
                                       const auto stored = addresses->GetEMailAddress(entry.first);
                                       return !stored || stored->GetGroupId() == category.GetRecordId();
                                   }) &&
               std::ranges::all_of(category.GetAddressList(), [this](const auto& member) {
                   return m_members.contains(member->GetEMail());
               });
    }

    bool __SaveAndWait() {
        __OnBtnOK();
        // Keeps the UI loop running until __OnWritten closes the window or clears the flag, since
        // blocking here would keep __OnWritten from ever running. If OK was refused, the flag is
        // false and the loop is skipped. The result is true only when the window is gone.
        while (m_isSaving && GetNativeWindow() && CDllApplication::RunLoop()) {
        }
        return !GetNativeWindow();
    }

    void __CloseForGood() {
        // The typed text is forgotten first, because closing leads to Closing, where m_typed may
        // still cancel.
        m_typed.Forget();
        Close();
    }

    // Others may have come and gone, by mail that has come or by hand.
    void __JoinChanges(CEMailContactGroup& category) {
        members_t now = MembersOf(category);
        // The join has to be computed before merge, which moves entries out of now. Say the window
        // has a and c, and the store a, b and d: merge makes a, b, c and d, and a joined set of a,
        // c and d then removes b.
        const auto joined = JoinChanges(AddressesOf(m_before), AddressesOf(m_members), AddressesOf(now));
        m_members.merge(now);
        std::erase_if(m_members, [&](const auto& entry) { return !joined.contains(entry.first); });
    }

    void __Store(const std::wstring& name) {
        const auto category = __GetCategory();
        // Joined before the ids are collected, as the whole member list is handed over below;
        // otherwise members added elsewhere in the meantime would be lost.
        if (category)
            __JoinChanges(*category);
        std::vector<int> addressIds;
        for (const auto& entry : m_members)
            addressIds.push_back(entry.second->GetRecordId());
        const auto categories = GetContext()->AppRes()->EmailContactGroupManager();
        const std::string title = CCodecConvertHelper::UnicodeToUtf8(name);
        if (!category) // also one that was deleted while this window was open
            return categories->CreateAddressGroup(title, addressIds);
        // Only a custom category can be renamed, and an unchanged title causes no write.
        if (category->GetGroupType() == CEMailContactGroup::Custom && name != category->GetWGroupTitle())
            categories->UpdateContactGroupTitle(title, m_categoryId);
        categories->ChangeAddressInGroup(m_categoryId, addressIds);
    }

    int m_categoryId = 0;
    members_t m_members;
    members_t m_before; // as the window opened
    UI::CEditView m_name, m_filter;
    UI::CPanelView m_nameFrame, m_typedAddress, m_editorButtons, m_noMembers;
    UI::CButton m_rename, m_clearFilter;
    UI::CImageView m_searchIcon;
    std::deque<UI::CButton> m_buttons;
    CEMailSmartAddressEditor m_editor;
    CContactCategoryListView m_list;
    CTypedText m_typed;
    bool m_isSaving = false;
};

} // namespace

void IContactCategryFormAction::Popup(const boost::shared_ptr<CEMailContext>& context, int categoryId) {
    static UI::CAccountFormsT<CContactCategoryForm> forms;
    // Negative ids become 0, so -1 and 0 lead to the same window for a new category.
    categoryId = std::max(categoryId, 0);
    // A window that is already open is only raised. Calling SetCategory again would overwrite what
    // the user has changed in it.
    if (const auto open = forms.Find(context, categoryId))
        return open->BringWindowToTop();
    const auto form = forms.Build(context, categoryId);
    form->SetCategory(categoryId);
    form->ShowFront();
}

} // namespace Varnu::PluginNS
