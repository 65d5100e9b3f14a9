#pragma once

#include "platform/viewkit/Object.h"

#include <utility>

namespace Varnu::UI {

// An interface of the toolkit that may be missing, or gone with its control, as when a task comes after the
// end of its window; then calls do nothing and answer with an empty value.
template <class Interface>
class COptionalT {
public:
    explicit operator bool() const { return m_object && (!m_life || m_life->IsAlive()); }
    Interface* operator->() const { return m_object; }
    Interface* Get() const { return *this ? m_object : nullptr; }
    // Without a life, the caller makes sure that the object stays.
    void Set(Interface* object, ZQ::UI::IGuiObjectLife* life) {
        m_object = object;
        m_life = life;
    }

    template <class Result, class Base, class... Params, class... Args>
    Result operator()(Result (Base::*operation)(Params...), Args&&... args) const {
        return *this ? (m_object->*operation)(std::forward<Args>(args)...) : Result();
    }

private:
    Interface* m_object = nullptr;
    CMiniComPointerT<ZQ::UI::IGuiObjectLife> m_life;
};

// An action interface, asked of a control or a menu by its name.
template <class Action>
class CControlActionT : public COptionalT<Action> {
public:
    explicit CControlActionT(const char* name) : m_name(name) {}
    void Take(ZQ::UI::IUIObject* control) { __Take(control, control ? control->GetLife() : nullptr); }
    void Take(ZQ::UI::IQueryObject* menu) { __Take(menu, nullptr); }

private:
    void __Take(ZQ::UI::IQueryObject* object, ZQ::UI::IGuiObjectLife* life) {
        this->Set(object ? static_cast<Action*>(object->GetAction(m_name)) : nullptr, life);
    }

    const char* const m_name;
};

} // namespace Varnu::UI
