#pragma once

#include "DllUIWrapper/helper/LazyInstance.h"
#include "platform/viewkit/HotKeys.h"

#include <map>
#include <string>

namespace Varnu::HotKeyNS {

// What a key can do, by the names that "hotkey.json" uses. UI thread.
class CHotKeyFuncUtils : public CLazyInstanceT<CHotKeyFuncUtils> {
public:
    using callback_ptr = CMiniComPointerT<ZQ::Services::INativeHotKeyCallback>;

    CHotKeyFuncUtils();
    callback_ptr Get(const std::string& name) const; // empty for an unknown name

private:
    const std::map<std::string, callback_ptr> m_callbacks;
};

} // namespace Varnu::HotKeyNS
