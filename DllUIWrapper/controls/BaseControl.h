#pragma once

#include "DllUIWrapper/controls/ControlAction.h"
#include "DllUIWrapper/helper/Callback.h"

#include <string>

namespace Varnu::UI {

// Drives one control of a layout, mostly as a member of a form, which attaches it in BuildUI:
//     m_send.Attach(FindControl("send"), [this] { __Send(); });
// Attached to nothing, or to a control of another kind, it does nothing and answers with empty values. It
// never owns the control. UI thread only.
class CBaseControl {
public:
    using Callback = boost::function<void()>;
    using ControlCallback = boost::function<void(ZQ::UI::IUIObject*)>;

    CBaseControl() = default;
    CBaseControl(const CBaseControl&) = delete;
    CBaseControl& operator=(const CBaseControl&) = delete;
    virtual ~CBaseControl() = default;

    virtual void Attach(ZQ::UI::IUIObject* control) = 0;
    void Attach(ZQ::UI::IUIObject* control, const Callback& onClick) {
        Attach(control);
        SetOnClick(onClick);
    }
    ZQ::UI::IUIObject* GetControl() const { return m_control.Get(); }
    // The first control of that name inside this one, or null.
    ZQ::UI::IUIObject* FindControl(const std::string& name) const {
        return m_control(&ZQ::UI::IUIObject::FindChild, name.c_str());
    }

    // One callback for each event, set after attaching; a new one replaces it.
    void SetOnClick(const Callback& callback) { __SetEvent(ZQ::UI::GuiEvent::Click, callback); }
    void SetRClick(const Callback& callback) { __SetEvent(ZQ::UI::GuiEvent::RightClick, callback); }
    void SetOnDbClick(const Callback& callback) { __SetEvent(ZQ::UI::GuiEvent::DoubleClick, callback); }
    void SetOnSizeChanged(const Callback& callback) { __SetEvent(ZQ::UI::GuiEvent::SizeChanged, callback); }
    void SetOnVisibleChanged(const Callback& callback) {
        __SetEvent(ZQ::UI::GuiEvent::VisibleChanged, callback);
    }
    void SetOnGotFocusCallback(const Callback& callback) { __SetEvent(ZQ::UI::GuiEvent::GotFocus, callback); }
    void SetOnLoseFocusCallback(const ControlCallback& callback);
    void SetOnGotHoverCallback(const Callback& callback) {
        __SetEvent(ZQ::UI::GuiEvent::MouseEntered, callback);
    }
    void SetOnLoseHoverCallback(const Callback& callback) {
        __SetEvent(ZQ::UI::GuiEvent::MouseLeft, callback);
    }

    void SetText(const std::wstring& text) { m_control(&ZQ::UI::IUIObject::SetText, text.c_str()); }
    std::wstring GetText() const { return m_control ? m_control->GetText() : L""; }
    void SetToolTip(const std::wstring& text) { m_control(&ZQ::UI::IUIObject::SetToolTip, text.c_str()); }
    // 1 shown, 0 hidden, 2 hidden with its space kept.
    void SetVisible(ZQ::UI::visibility_type_t visible) { m_control(&ZQ::UI::IUIObject::SetVisible, visible); }
    ZQ::UI::visibility_type_t GetVisible() const { return m_control(&ZQ::UI::IUIObject::GetVisible); }
    void SetEnabled(bool enabled) { m_control(&ZQ::UI::IUIObject::SetEnabled, enabled); }
    void SetFocus() { m_control(&ZQ::UI::IUIObject::SetFocus); }

    ZQ::Types::ZQRect GetScreenRect() const;
    void ChangeLayoutWidth(int width);
    void RemoveFromParent();

protected:
    void _SetControl(ZQ::UI::IUIObject* control) {
        m_control.Set(control, control ? control->GetLife() : nullptr);
    }
    // For every function that goes to the control, which can outlive its wrapper.
    template <class Function>
    Function _Guard(const Function& function) const {
        return m_life.Guard(function);
    }

private:
    void __SetEvent(ZQ::UI::GuiEvent event, const Callback& callback);

    CLifeToken m_life;
    COptionalT<ZQ::UI::IUIObject> m_control;
};

// The base of the wrapper Control, whose OnAttach runs after each attaching.
template <class Control>
class CBaseControlT : public CBaseControl {
public:
    using CBaseControl::Attach;
    void Attach(ZQ::UI::IUIObject* control) override {
        _SetControl(control);
        static_cast<Control*>(this)->OnAttach();
    }
    void OnAttach() {}
};

// The base of a wrapper that drives its control through one action interface:
//     m_action(&Action::SetPosition, 5);
template <class Control, class Interface, class Base = CBaseControlT<Control>>
class CActionControlT : public Base {
public:
    using Base::Attach;
    void Attach(ZQ::UI::IUIObject* control) override {
        m_action.Take(control);
        Base::Attach(control);
    }

protected:
    using Action = Interface;
    explicit CActionControlT(const char* actionName) : m_action(actionName) {}

    CControlActionT<Action> m_action;
};

} // namespace Varnu::UI
