#pragma once

#include "DllUIWrapper/controls/BaseControl.h"
#include "platform/viewkit/Lists.h"

namespace Varnu::UI {

// A short list whose rows are views.
class CSimpleListBoxWrapper : public CActionControlT<CSimpleListBoxWrapper, ZQ::UI::ISimpleListBoxAction> {
public:
    using RowCallback = boost::function<void(int index)>;

    CSimpleListBoxWrapper() : CActionControlT("ISimpleListBoxAction") {}
    virtual void OnAttach() {}

    void AddItem(ZQ::UI::IUIObject* view) { m_action(&Action::AddItem, view); }
    void InsertItemAt(int index, ZQ::UI::IUIObject* view) { m_action(&Action::InsertItemAt, index, view); }
    void RemoveItem(int index) { m_action(&Action::RemoveItem, index); }
    ZQ::UI::IUIObject* GetItem(int index) const { return m_action(&Action::GetItem, index); }
    int GetCount() const { return m_action(&Action::GetCount); }
    void Clear() { m_action(&Action::Clear); }

    void SelectItemIndex(int index) { m_action(&Action::SelectItemIndex, index); }
    void ClearItemSelect(int index) { m_action(&Action::ClearItemSelect, index); }
    // Negative when no row is selected.
    int GetSelectedItemIndex() const { return m_action ? m_action->GetSelectedItemIndex() : -1; }
    // For each row that becomes selected. Set it after attaching.
    void SetCallback(const RowCallback& callback);
};

// The same with rows of text.
class CSimpleTextListBoxWrapper : public CSimpleListBoxWrapper {
public:
    void OnAttach() override { m_textAction.Take(GetControl()); }

    using CSimpleListBoxWrapper::AddItem;
    void AddItem(const std::wstring& text, void* data) { AddItemEx(text, data, 0); }
    // Height 0 and no font: as usual.
    void AddItemEx(const std::wstring& text, void* data, int height, ZQ::UI::INativeFont* font = nullptr) {
        m_textAction(&ZQ::UI::ISimpleTextListBoxAction::AddTextItem, text.c_str(), data, height, font);
    }
    // False, with both as they were, when there is no text row at the index.
    bool GetItemInfo(int index, std::wstring& text, void** data) const;

private:
    CControlActionT<ZQ::UI::ISimpleTextListBoxAction> m_textAction{"ISimpleTextListBoxAction"};
};

} // namespace Varnu::UI
