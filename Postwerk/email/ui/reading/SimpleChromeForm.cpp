/*
 * Keeps small browser windows that callers can open, close and send scripts to. The three
 * functions share one registry, so a script or a close reaches a window only under the context and
 * id it was opened with.
 */
#include "Postwerk/email/ui/reading/SimpleChromeForm.h"

#include "DllUIWrapper/wrapper/ChromeView.h"
#include "Postwerk/context/AccountForms.h"
#include "Postwerk/context/BaseAppXmlForm.h"
#include "Postwerk/email/page/bridge/EMailJavascriptAction.h"

namespace Varnu::PluginNS {
namespace {

using context_t = boost::shared_ptr<CEMailContext>;

class CSimpleChromeForm : public UI::CBaseAppXmlFormT<CSimpleChromeForm> {
public:
    explicit CSimpleChromeForm(const context_t& context)
        : CBaseAppXmlFormT("email/simple_chrome_form.xml", context) {}

    void BuildUI() override {
        CBaseAppXmlFormT::BuildUI();
        // The view gets its control before the bridge is set up on it.
        m_view->Attach(FindControl("email_content"));
        m_bridge = UI::CreateEMailJavascriptAction(GetContext());
        m_bridge->Init(m_view);
    }

    UI::CChromeView& View() const { return *m_view; }

private:
    const boost::shared_ptr<UI::CChromeView> m_view = boost::make_shared<UI::CChromeView>();
    boost::shared_ptr<UI::IEMailJavascriptAction> m_bridge; // without it no picture, menu or mail link works
};

UI::CAccountFormsT<CSimpleChromeForm> g_chromeForms;

} // namespace

void PopupChromeForm(const context_t& context, int windowId, const std::wstring& url,
                     const std::wstring& title) {
    // The lambda borrows the title and the address by reference, so it is good only during this
    // call.
    g_chromeForms.Open(context, windowId, [&](CSimpleChromeForm& form) {
        if (!title.empty())
            form.SetWindowsText(title, true);
        form.View().OpenUrl(url);
    });
}

void CloseChromePopedForm(const context_t& context, int windowId) {
    g_chromeForms.Close(context, windowId);
}

void CallChromeJS(const context_t& context, int windowId, const std::string& script) {
    // Without such a window the script is dropped, not kept for a later one.
    if (const auto form = g_chromeForms.Find(context, windowId))
        form->View().CallJS(script);
}

} // namespace Varnu::PluginNS
