#pragma once

#include "DllUIWrapper/helper/NotifyItem.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "platform/json11/Json.h"

#include <boost/weak_ptr.hpp>

#include <functional>
#include <string>

namespace Varnu {

class CEMailContext;

// What a person types into a form that is stored only at its end. Before the form closes or the program quits
// it is asked about. Against a crash it is kept in the account's folder, and the next form of that key shows
// it again, if what is stored is still what it was typed over: the key's number may be another's by then. UI
// thread.
class CTypedText {
public:
    struct form_t {
        boost::weak_ptr<void> owner;
        std::function<json11::Json()> read;             // all that can be typed
        std::function<void(const json11::Json&)> write; // what `read` has given
        // Closes the form, too. False: the person knows why not. It handles events while it waits.
        std::function<bool()> save;
        std::function<void()> raise;
        std::function<void()> close; // unless it has closed
    };

    // When the form shows what is stored.
    void Attach(const boost::shared_ptr<CEMailContext>& context, const std::string& key, const form_t& form);
    // For the form's closing, which is put off until the person has answered.
    void OnClosing(bool& cancel);
    // The text is stored, or given up.
    void Forget();

    // For a text that asks about itself: what was kept in the account's folder, or null, which also removes
    // it.
    static json11::Json Find(const boost::shared_ptr<CEMailContext>& context, const std::string& key);
    static bool Keep(const boost::shared_ptr<CEMailContext>& context, const std::string& key,
                     const json11::Json& text);

private:
    bool __IsChanged() const { return m_form.read && m_form.read() != m_stored; }
    bool __MayClose();
    void __Keep(const json11::Json& text);
    void __KeepNow();

    form_t m_form;
    std::string m_key;
    boost::shared_ptr<CEMailContext> m_context;
    json11::Json m_stored, m_kept;
    bool m_isAsking = false;
    CDelayPostProxy m_keeping;
    UI::CTypedNotifyWrapper m_quitQuestion, m_forcedQuit;
};

} // namespace Varnu
