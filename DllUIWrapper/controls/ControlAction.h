#pragma once

#include "platform/viewkit/Object.h"

#include <utility>

namespace Varnu::UI {

// An interface of the toolkit that may be missing; then calls do nothing and answer with an empty value.
template <class Interface>
class COptionalT {
public:
    explicit operator bool() const { return m_object != nullptr; }
    Interface* operator->() const { return m_object; }
    Interface* Get() const { return m_object; }
    void Set(Interface* object) { m_object = object; }

    template <class Result, class Base, class... Params, class... Args>
    Result operator()(Result (Base::*operation)(Params...), Args&&... args) const {
        return m_object ? (m_object->*operation)(std::forward<Args>(args)...) : Result();
    }

private:
    Interface* m_object = nullptr;
};

// An action interface, asked of a control by its name.
template <class Action>
class CControlActionT : public COptionalT<Action> {
public:
    explicit CControlActionT(const char* name) : m_name(name) {}
    void Take(ZQ::UI::IQueryObject* object) {
        this->Set(object ? static_cast<Action*>(object->GetAction(m_name)) : nullptr);
    }

private:
    const char* const m_name;
};

} // namespace Varnu::UI
