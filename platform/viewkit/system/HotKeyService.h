#pragma once

#include "platform/viewkit/HotKeys.h"

#include <QKeySequence>

#include <string>
#include <vector>

class QWidget;

namespace Viewkit {

class Window;

class HotKeyService : public ZQ::Services::INativeHotKeyService {
public:
    using Callback = ZQ::Services::INativeHotKeyCallback;

    void RegisterForApplication(const char* key, Callback* callback) override;
    void RegisterForWindow(const char* key, const char* windowId, Callback* callback) override;
    void RegisterForView(const char* key, const char* viewName, Callback* callback) override;

    // Runs the narrowest binding of the key; false when there is none.
    bool Run(const QKeySequence& key, const QWidget& receiver, Window& window) const;

private:
    enum class Scope { View, Window, Application };
    struct Binding {
        QKeySequence key;
        Scope scope;
        std::string name; // of the view, or id of the window
        CMiniComPointerT<Callback> callback;
    };

    void Register(const char* key, Scope scope, const char* name, Callback* callback);
    const Binding* Find(const QKeySequence& key, Scope scope, const char* name) const;
    const Binding* FindNarrowest(const QKeySequence& key, const QWidget& receiver, Window& window) const;

    std::vector<Binding> m_bindings;
};

} // namespace Viewkit
