#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/controls/table/ControlCell.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/email/ui/editor/address/RecipientBook.h"

#include <memory>

namespace Varnu::PluginNS {

class CEMailSmartAddressEditor;

// One recipient in an address field: an address or a label. It belongs to the account that the field had when
// it was made, follows the address book, and leaves the field when another field takes it.
class CEMailAddressEditorSectionView : public UI::CBaseControlSelfFreeCellT<CEMailAddressEditorSectionView>,
                                       public CBaseContextObject {
public:
    // Null for a text.
    static std::unique_ptr<CEMailAddressEditorSectionView> CreateNew(CEMailSmartAddressEditor& editor,
                                                                     const CDraftAddressMetaInfo& recipient);

    // The one that the person is dragging, or null.
    static const CEMailAddressEditorSectionView* GetDragged();
    // A field has taken that one. What is dropped anywhere else is a copy.
    static void TakeDragged();
    ~CEMailAddressEditorSectionView() override;

    const CDraftAddressMetaInfo& GetRecipient() const { return m_recipient; }
    // The same label, or the same address in any letter case.
    bool StandsFor(const CDraftAddressMetaInfo& other) const;

    bool IsSelected() const { return GetControl()->IsSelected(); }
    void SetSelected(bool selected) { GetControl()->SetSelected(selected); }
    void ShowDetails();
    // The mail is written from another account by now, where a friend may have the name.
    virtual void OnSenderChanged() {}

protected:
    explicit CEMailAddressEditorSectionView(CEMailSmartAddressEditor& editor);

    // `otherAccount`: the mail is by now written from another one.
    virtual void _OnShowDetails(bool otherAccount) = 0;
    virtual void _OnContactInfoUpdated(int personId, int labelId) = 0;
    const boost::shared_ptr<CEMailContext>& _Sender() const;
    void _ShowName(const std::string& name);
    std::string _ShownName() const;

    CDraftAddressMetaInfo m_recipient;

private:
    CEMailSmartAddressEditor& m_editor;
    UI::CTextView m_title;
    UI::CButton m_remove;
    UI::CTypedNotifyWrapper m_contactUpdated;
};

} // namespace Varnu::PluginNS
