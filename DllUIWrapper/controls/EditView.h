#pragma once

#include "DllUIWrapper/controls/BaseControl.h"
#include "platform/viewkit/Controls.h"

namespace Varnu::UI {

// An edit field. Its callbacks may be set before it is attached.
class CEditView : public CActionControlT<CEditView, ZQ::UI::IEditViewAction> {
public:
    using KeyCallback = boost::function<void(int key, bool* handled)>;
    using CharCallback = boost::function<void(wchar_t)>;

    CEditView() : CActionControlT("IEditViewAction") {}
    void OnAttach();

    // After every change of the text, whoever made it.
    void SetOnTextChanged(const Callback& callback) { m_onTextChanged = callback; }
    // Before the field takes the key; setting *handled keeps the key from it.
    void SetOnKeyDownCallback(const KeyCallback& callback) { m_onKeyDown = callback; }
    void SetOnCharCallback(const CharCallback& callback) { m_onChar = callback; }

    int GetCaretX() const { return m_action(&Action::GetCaretX); }
    int GetCaretPos() const { return m_action(&Action::GetCaretPos); }
    void SetHint(const std::wstring& hint) { m_action(&Action::SetHint, hint.c_str()); }
    void SetReadOnly(bool readOnly) { m_action(&Action::SetReadOnly, readOnly); }

    virtual void OnTextChanged(ZQ::UI::IUIObject*) { CallCopy(m_onTextChanged); }
    virtual void OnKeyDown(int key, bool* handled) { CallCopy(m_onKeyDown, key, handled); }
    virtual void OnChar(wchar_t character) { CallCopy(m_onChar, character); }

private:
    Callback m_onTextChanged;
    KeyCallback m_onKeyDown;
    CharCallback m_onChar;
};

} // namespace Varnu::UI
