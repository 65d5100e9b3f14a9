#pragma once

#include <boost/weak_ptr.hpp>

namespace Varnu {

// A callback that calls a method of the object for as long as that lives, with the bound arguments first and
// then its own: UILoop::Post(BindWeak(weak_from_this(), &CForm::__Show, text)).
template <class Object, class Method, class... Bound>
auto BindWeak(const boost::weak_ptr<Object>& weak, Method method, Bound... bound) {
    return [weak, method, bound...](auto&&... args) {
        if (const auto object = weak.lock())
            (object.get()->*method)(bound..., std::forward<decltype(args)>(args)...);
    };
}

} // namespace Varnu
