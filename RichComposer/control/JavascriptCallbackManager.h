/*
 * Keeps a table of named handlers and passes each call from the page to the one that its text
 * names. Handlers are registered first, then the browser calls OnCall(), which leaves the work to
 * JSCall(). After Stop() the table is empty and calls count as not handled.
 */
#pragma once

#include "platform/viewkit/Browser.h"

#include <boost/function.hpp>

#include <map>
#include <string>

namespace Varnu::UI {

// Hands page calls of the form "command=value" to the handler of their command. UI thread.
class CJavascriptCallbackManager : public CBaseMiniComImplT<CJavascriptCallbackManager, IJavascriptCallback> {
public:
    using Handler = boost::function<void(const std::string& value, IJavascriptCallbackAsync* reply)>;

    // A second handler for the same command replaces the first.
    void Register(const std::string& command, const Handler& handler) { m_handlers[command] = handler; }
    // No further call is handled.
    void Stop() { m_handlers.clear(); }

    void JSCall(std::string_view text, bool& handled, IJavascriptCallbackAsync* reply) {
        // Only the first sign divides the text: "link=a=b" gives the command "link" and the value
        // "a=b". Without a sign the whole text is the command and the value is empty.
        const auto sign = text.find('=');
        const auto found = m_handlers.find(text.substr(0, sign));
        handled = found != m_handlers.end();
        // The handler is copied before it runs, because it may call Stop() or Register() and so
        // destroy the one in the table. An unknown command leaves the reply untouched.
        if (handled)
            Handler(found->second)(std::string(sign == text.npos ? "" : text.substr(sign + 1)), reply);
    }
    void OnCall(const char*, const char* text, bool* handled, IJavascriptCallbackAsync* reply) override {
        JSCall(text, *handled, reply);
    }

private:
    std::map<std::string, Handler, std::less<>> m_handlers;
};

inline CMiniComPointerT<CJavascriptCallbackManager> CreateJavascriptCallbackManager() {
    return new CJavascriptCallbackManager;
}

} // namespace Varnu::UI
