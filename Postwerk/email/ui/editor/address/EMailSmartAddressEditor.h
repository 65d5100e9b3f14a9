#pragma once

#include "DllUIWrapper/controls/ContainerControl.h"
#include "DllUIWrapper/controls/EditView.h"
#include "Postwerk/email/ui/editor/address/RecipientBook.h"

#include <memory>

namespace Varnu::PluginNS {

class CEMailAddressEditorSectionView;

// A field of recipients: tokens, each address and label once, and behind them the text that is being typed.
// Its view is the layout "email/address_field.xml". UI thread.
class CEMailSmartAddressEditor : public CBaseContextObject {
public:
    CEMailSmartAddressEditor();
    ~CEMailSmartAddressEditor() override;

    void Attach(ZQ::UI::IUIObject* view, UI::CXmlForm* form);
    void SetFocus() { m_input.SetFocus(); }
    // Gets the Tab key.
    void SetEditViewKeyDownCB(const UI::CEditView::KeyCallback& callback) { m_onTab = callback; }
    // After each token that comes or goes.
    void SetOnChanged(const std::function<void()>& callback) { m_onChanged = callback; }

    // Adds a stored list. Its labels get the members that they have now; one that is deleted stays as those
    // that it had.
    void SetText(const recipient_list_ptr& list);
    // Makes the tokens those of the list, whose labels are that account's. The typed text stays.
    void SetEMailAddressList(const recipient_list_ptr& list, const boost::shared_ptr<CEMailContext>& knownTo);
    void AddItem(const std::string& name, const std::string& address);
    void AddItem(const recipient_ptr& recipient);
    void RemoveItem(const CDraftAddressMetaInfo& recipient);
    // For the next key, which the field gets: in the text, Backspace would take a letter, and the mail still
    // go to whom the person has picked.
    void SelectByClick(const CDraftAddressMetaInfo& recipient);
    void ClearAll();
    void ClearEditorText() { m_input.SetText(L""); }

    // First turns what can be read of the typed text into tokens.
    recipient_list_ptr GetAddressList();
    recipient_list_ptr GetExistAddressList() const;
    // Appends the tokens' addresses and the typed text.
    void GetAllAddress(std::vector<std::string>& addresses) const;

private:
    using token_t = CEMailAddressEditorSectionView;

    void _OnContextChanged() override;
    void __AddMembers(const CDraftAddressMetaInfo& label, const boost::shared_ptr<CEMailContext>& knownTo);
    token_t* __Find(const CDraftAddressMetaInfo& recipient) const;
    void __RemoveIf(const std::function<bool(const token_t&)>& test);
    std::vector<int> __Selected() const;
    bool __Select(int position);

    std::string __TypedText() const;
    void __SetText(const std::string& text);
    void __CommitLater();
    void __CommitWhole();
    void __OnTextChanged();
    bool __Suggest(const std::wstring& text, std::size_t from);
    void __OnSuggestionChosen(const recipient_ptr& recipient);
    bool __OnKeyDown(int key);
    bool __OnKeyAtStart(int key);
    std::vector<recipient_ptr> __ReadDragged(const std::string& text) const;
    bool __OnDrag(const std::string& text, bool dropped);

    UI::CEditView m_input;
    UI::CControlPanel m_list;
    UI::CXmlForm* m_form = nullptr;
    UI::CEditView::KeyCallback m_onTab;
    std::function<void()> m_onChanged;
    std::vector<std::unique_ptr<token_t>> m_tokens;
    bool m_isClicked = false;     // the selected token
    std::size_t m_queryStart = 0; // of what the suggestions are for
    CLifeToken m_life;
};

} // namespace Varnu::PluginNS
