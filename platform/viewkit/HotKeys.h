#pragma once

#include "kernel/MiniCom.h"

namespace ZQ::UI {
struct IQueryObject;
}

namespace ZQ::Services {

constexpr int kGoneUnasked = 2;

struct ZORVAN_API INativeHotKeyCallback : IMiniComBase {
    // The object offers "INativeWindow", the window that the key was pressed in.
    virtual void OnKey(ZQ::UI::IQueryObject* object) = 0;
};

// Keys are written like "Ctrl+Shift+R", "F5" or "Del". Of several bindings that match a key press only the
// narrowest runs: view, then window, then application. A key without Ctrl, Alt or Meta that would type or
// edit text is left to the control while it takes text. One that is held down runs once, and so does one
// without Ctrl, Alt or Meta that is pressed twice within a quarter of a second. One with them, held down or
// pressed again within half a second, does nothing in another window that has come up meanwhile. None without
// them runs for a second after the window in front has gone by INativeWindow::Close(kGoneUnasked) and left
// another one there. An empty key binds nothing.
struct ZORVAN_API INativeHotKeyService {
    virtual ~INativeHotKeyService() = default;
    virtual void RegisterForApplication(const char* key, INativeHotKeyCallback* callback) = 0;
    virtual void RegisterForWindow(const char* key, const char* windowId,
                                   INativeHotKeyCallback* callback) = 0;
    virtual void RegisterForView(const char* key, const char* viewName, INativeHotKeyCallback* callback) = 0;
};

} // namespace ZQ::Services
