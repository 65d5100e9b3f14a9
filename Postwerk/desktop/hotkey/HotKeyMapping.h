#pragma once

#include "DllUIWrapper/helper/LazyInstance.h"

#include <string>

namespace Varnu::HotKeyNS {

// Binds the keys that "hotkey.json" in the configuration package names. UI thread.
class CHotKeyMapping : public CLazyInstanceT<CHotKeyMapping> {
public:
    void Init(); // once: a second call binds every key again
    // A JSON array of objects with "function", "key" and, for one kind of window or one view, "window" or
    // "view".
    void Register(const std::string& table);
};

} // namespace Varnu::HotKeyNS
