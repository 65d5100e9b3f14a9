#pragma once

#include "kernel/MiniCom.h"

#include <boost/function.hpp>
#include <memory>
#include <utility>

// Callbacks between objects that may go at any time.
namespace Varnu {

// Calls a copy of the function, unless it is empty: the callee may replace it or destroy the object that
// holds it.
template <class Function, class... Args>
void CallCopy(Function function, Args&&... args) {
    if (function)
        function(std::forward<Args>(args)...);
}

// A member of an object that hands out callbacks which may outlive it: a guarded one does nothing once the
// object has gone. Object and callbacks belong to one thread.
class CLifeToken {
public:
    CLifeToken() = default;
    CLifeToken(const CLifeToken&) = delete;
    CLifeToken& operator=(const CLifeToken&) = delete;

    // An empty function stays empty.
    template <template <class> class Function, class... Args>
    Function<void(Args...)> Guard(const Function<void(Args...)>& function) const {
        if (!function)
            return function;
        return [life = std::weak_ptr<const char>(m_life), function](Args... args) {
            if (!life.expired())
                function(std::forward<Args>(args)...);
        };
    }

private:
    const std::shared_ptr<const char> m_life = std::make_shared<const char>();
};

// A component object around one function, for callback interfaces with a single operation: Impl declares that
// operation and answers it with _Call.
template <class Impl, class Interface, class Function>
class CFunctionObjectT : public CBaseMiniComImplT<Impl, Interface> {
public:
    explicit CFunctionObjectT(Function function) : m_function(std::move(function)) {}

protected:
    template <class... Args>
    void _Call(Args&&... args) const {
        if (m_function)
            m_function(std::forward<Args>(args)...);
    }

private:
    const Function m_function;
};

} // namespace Varnu
