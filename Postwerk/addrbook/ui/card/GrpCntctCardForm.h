#pragma once

#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/addrbook/ui/FilterBox.h"
#include "Postwerk/addrbook/ui/card/ContactGroupAddressList.h"

namespace Varnu::UI {

// The card of one label: it shows the members, and lets the person write to them, choose them and rename the
// label. UI thread.
class CAddrBookGrpCntctCardForm : public CAddrBookContextObject {
public:
    void InitUI(ZQ::UI::IUIObject* host);
    void SetReadOnly();

    // Both ask before they give up a name that is being typed.
    void Show(int labelId);
    bool Hide(bool force); // false when the person stays

private:
    void _OnContextChanged() override { m_members.SetABContext(GetABContext()); }
    bool __CheckEditing() const;
    void __Clean();
    void __Refresh();
    void __SetEditing(bool editing);
    void __SaveName();
    void __Send() const;
    void __AddMembers() const;

    CPanelView m_panel, m_tools, m_namePanel, m_renamePanel;
    CImageView m_avatar;
    CTextView m_name, m_count;
    CButton m_send, m_edit, m_cancel, m_renameCancel, m_add;
    CEditView m_rename;
    AddrBook::CFilterBox m_filter;
    CContactGroupAddressListView m_members;
    CTypedNotifyWrapper m_labelChanged;
    int m_labelId = 0;
    bool m_readOnly = false;
    bool m_editing = false;
};

// The same card in a window of its own, to look at. It holds itself until it closes.
class IABGrpCntctCardStandAloneFormAction {
public:
    static boost::shared_ptr<IABGrpCntctCardStandAloneFormAction>
    CreateGrpCntctCardStandAloneForm(const ab_context_ptr& context);

    virtual void ShowLabel(int labelId) = 0;

protected:
    ~IABGrpCntctCardStandAloneFormAction() = default;
};

} // namespace Varnu::UI
