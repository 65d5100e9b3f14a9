/*
 * Shows the mail report page in a window and keeps track of the latest one. A request first tries
 * to raise that window and builds another only if it is gone. Building connects the page to the
 * mail bridge, arranges for the waiting control to be hidden once loading ends, and then opens the
 * address.
 */
#include "Postwerk/email/ui/report/EmailReportForm.h"

#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/wrapper/ChromeView.h"
#include "Postwerk/context/BaseAppXmlForm.h"
#include "Postwerk/email/page/PageAddress.h"
#include "Postwerk/email/page/bridge/EMailJavascriptAction.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {
namespace {

// Calls the same function on success and on failure, so that a page that can't load doesn't leave
// the window waiting.
class CPageShown : public CFunctionObjectT<CPageShown, IDocumentEventCb, boost::function<void()>> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnTitleChanged(const wchar_t*) override {}
    void OnLoadError(const char*) override { _Call(); }
    void OnLoadFinished() override { _Call(); }
};

class CEmailReportForm : public CBaseAppXmlFormT<CEmailReportForm> {
public:
    explicit CEmailReportForm(const boost::shared_ptr<CEMailContext>& context)
        : CBaseAppXmlFormT("email/email_report_form.xml", context) {}

    static void ShowForm(const boost::shared_ptr<CEMailContext>& context) {
        // The object can outlive its native window; then there is nothing to raise, and a new form
        // takes its place.
        if (const auto open = g_form.lock(); open && open->GetNativeWindow())
            return open->BringWindowToTop();
        const auto form = boost::make_shared<CEmailReportForm>(context);
        form->BuildUI();
        form->Show();
        g_form = form;
    }

    void BuildUI() override {
        CBaseAppXmlFormT::BuildUI();
        SetWindowsText(LangUtils::GetMText("email report"), false);
        m_view->Attach(FindControl("email_statistic"));
        m_bridge = CreateEMailJavascriptAction(GetContext());
        m_bridge->Init(m_view);
        // Set before the address is opened, so that the end of even a quick load is heard.
        m_view->SetDocumentEventCallback(new CPageShown(
            m_life.Guard(boost::function<void()>([this] { FindControl("page_awaited")->SetVisible(0); }))));
        m_view->OpenUrl(CPageAddress("report/emailreport").AddLocale().Get());
    }

    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        handled = _CloseOnEscape(info);
    }

private:
    // Weak, so that this pointer doesn't keep a closed form alive.
    static inline boost::weak_ptr<CEmailReportForm> g_form;

    const boost::shared_ptr<CChromeView> m_view = boost::make_shared<CChromeView>();
    boost::shared_ptr<IEMailJavascriptAction> m_bridge;
    CLifeToken m_life;
};

} // namespace

void IEmailReportFormAction::ShowReportForm(const boost::shared_ptr<CEMailContext>& context) {
    if (context)
        CEmailReportForm::ShowForm(context);
}

} // namespace Varnu::UI
