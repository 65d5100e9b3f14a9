#include "DllUIWrapper/controls/EditView.h"

namespace Varnu::UI {

namespace {

class TextChangedCallbackImpl
    : public CBaseMiniComImplT<TextChangedCallbackImpl, ZQ::UI::ITextChangedCallback> {
public:
    TextChangedCallbackImpl(const CBaseControl::ControlCallback& onTextChanged,
                            const CEditView::KeyCallback& onKeyDown, const CEditView::CharCallback& onChar)
        : m_onTextChanged(onTextChanged)
        , m_onKeyDown(onKeyDown)
        , m_onChar(onChar) {}

    void OnTextChanged(ZQ::UI::IUIObject* control) override { m_onTextChanged(control); }
    void OnKeyDown(int key, bool* handled) override { m_onKeyDown(key, handled); }
    void OnChar(wchar_t character) override { m_onChar(character); }

private:
    const CBaseControl::ControlCallback m_onTextChanged;
    const CEditView::KeyCallback m_onKeyDown;
    const CEditView::CharCallback m_onChar;
};

} // namespace

void CEditView::OnAttach() {
    if (!m_action)
        return;
    m_action->SetCallback(new TextChangedCallbackImpl(
        _Guard<ControlCallback>([this](ZQ::UI::IUIObject* control) { OnTextChanged(control); }),
        _Guard<KeyCallback>([this](int key, bool* handled) { OnKeyDown(key, handled); }),
        _Guard<CharCallback>([this](wchar_t character) { OnChar(character); })));
}

} // namespace Varnu::UI
