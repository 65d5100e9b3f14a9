/*
 * Keeps the callbacks of hot keys in one map and runs the narrowest one that fits a key press. The
 * registrations for application, window and view differ only in scope and name, and all end in
 * Register, which parses the text of the key. Run lets FindNarrowest search from the receiver's
 * controls outward, asks KeyAim whether the press counts, and hands the callback a KeyTarget that
 * leads to the window.
 */
#include "platform/viewkit/system/HotKeyService.h"

#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/system/KeyAim.h"
#include "platform/viewkit/window/Window.h"

#include <cstring>

namespace Viewkit {
namespace {

// What OnKey gets: leads to the window of the key.
class KeyTarget : public CBaseMiniComImplT<KeyTarget, ZQ::UI::IQueryObject> {
public:
    explicit KeyTarget(ZQ::UI::INativeWindow* window) : m_window(window) {}
    void* GetAction(const char* name) override {
        return std::strcmp(name, "INativeWindow") == 0 ? m_window.Get() : nullptr;
    }

private:
    const CMiniComPointerT<ZQ::UI::INativeWindow> m_window;
};

const ProvidesService<ZQ::Services::INativeHotKeyService, HotKeyService> provider;

} // namespace

void HotKeyService::RegisterForApplication(const char* key, Callback* callback) {
    Register(key, Scope::Application, "", callback);
}

void HotKeyService::RegisterForWindow(const char* key, const char* windowId, Callback* callback) {
    Register(key, Scope::Window, windowId, callback);
}

void HotKeyService::RegisterForView(const char* key, const char* viewName, Callback* callback) {
    Register(key, Scope::View, viewName, callback);
}

void HotKeyService::Register(const char* key, Scope scope, const char* name, Callback* callback) {
    const CMiniComPointerT<Callback> held(callback); // a new one goes when it is not kept
    const auto sequence = QKeySequence::fromString(QString::fromUtf8(key), QKeySequence::PortableText);
    // Text that gives no key is dropped without a word. The same key, scope and name registered
    // again replace the former callback.
    if (!sequence.isEmpty())
        m_callbacks[{sequence, scope, name}] = held;
}

CMiniComPointerT<HotKeyService::Callback> HotKeyService::Find(const QKeySequence& key, Scope scope,
                                                              const char* name) const {
    const auto found = m_callbacks.find({key, scope, name});
    return found == m_callbacks.end() ? nullptr : found->second;
}

CMiniComPointerT<HotKeyService::Callback>
HotKeyService::FindNarrowest(const QKeySequence& key, const QWidget& receiver, Window& window) const {
    // The innermost view wins: if a list and the pane around it both bind the key, the list's
    // callback is returned and the pane's is not looked up.
    for (Control* control = Control::Of(&receiver); control; control = control->Container())
        if (const auto callback = Find(key, Scope::View, control->GetName()))
            return callback;
    if (const auto callback = Find(key, Scope::Window, window.GetId()))
        return callback;
    return Find(key, Scope::Application, "");
}

bool HotKeyService::Run(const QKeySequence& key, const QWidget& receiver, Window& window) const {
    const auto callback = FindNarrowest(key, receiver, window);
    if (!callback)
        return false;
    // A press that KeyAim turns down still counts as handled. With false, the caller would go on
    // to the main menu and might run an item with the same key.
    if (!KeyAim::RunsHotKey(receiver.window(), key[0]))
        return true;
    const CMiniComPointerT<ZQ::UI::IQueryObject> target(new KeyTarget(&window));
    Guarded("hot key", [&] { callback->OnKey(target.Get()); });
    return true;
}

} // namespace Viewkit
