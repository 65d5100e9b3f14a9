#pragma once

#include "DllUIWrapper/helper/AtExitManager.h"

namespace Varnu {

// Base of T itself, for an object that is made on first use and deleted by the at-exit manager, before those
// that were made earlier. It must not be used after that.
template <class T>
class CLazyInstanceT {
public:
    static T* GetInstancePtr() {
        static T* const p = __Create();
        return p;
    }
    static T* GetInstance() { return GetInstancePtr(); }

protected:
    CLazyInstanceT() = default;
    CLazyInstanceT(const CLazyInstanceT&) = delete;
    CLazyInstanceT& operator=(const CLazyInstanceT&) = delete;
    virtual ~CLazyInstanceT() = default;

private:
    // Registers after the constructor, which may throw.
    static T* __Create() {
        T* const made = new T;
        CAtExitManager::RegisterCallback([made] { delete static_cast<CLazyInstanceT*>(made); });
        return made;
    }
};

} // namespace Varnu
