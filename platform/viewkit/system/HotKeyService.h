#pragma once

#include "platform/viewkit/HotKeys.h"

#include <QKeySequence>

#include <map>
#include <string>
#include <tuple>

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
    // The key, its scope, and the name of the view or the id of the window.
    using Place = std::tuple<QKeySequence, Scope, std::string>;

    void Register(const char* key, Scope scope, const char* name, Callback* callback);
    CMiniComPointerT<Callback> Find(const QKeySequence& key, Scope scope, const char* name) const;
    CMiniComPointerT<Callback> FindNarrowest(const QKeySequence& key, const QWidget& receiver,
                                             Window& window) const;

    std::map<Place, CMiniComPointerT<Callback>> m_callbacks;
};

} // namespace Viewkit
