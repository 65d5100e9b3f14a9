#include "Postwerk/email/ui/correspondent/DialogaDisplayForm.h"

#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "DllUIWrapper/wrapper/ChromeView.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/BaseAppXmlForm.h"
#include "Postwerk/email/page/PageAddress.h"
#include "Postwerk/email/page/bridge/EMailJavascriptAction.h"
#include "Postwerk/email/page/data/EMailJSDataProvider.h"
#include "Postwerk/email/send/reply/ReplyUtils.h"
#include "Postwerk/email/ui/correspondent/DialogaManager.h"
#include "Postwerk/email/ui/reading/LastKeys.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {
namespace {

class CDialogaDisplayForm : public UI::CBaseAppXmlFormT<CDialogaDisplayForm>,
                            public IDialogaDisplayFormAction {
public:
    CDialogaDisplayForm(const boost::shared_ptr<CEMailContext>& context, int key)
        : CBaseAppXmlFormT("dialoga_chrome_form.xml", context)
        , m_key(key) {}

    void BuildUI() override {
        CBaseAppXmlFormT::BuildUI();
        SetWindowsText(LangUtils::GetMText("Dialoga"), false);
        m_view->Attach(FindControl("email_content"));
        m_bridge = UI::CreateEMailJavascriptAction(GetContext());
        m_bridge->Init(m_view);
        m_bridge->SetChatPop(true);
        m_lastKeys.Attach(m_view);
        auto* const hub = G::GlobalNotificationManager();
        m_quitQuestion = hub->onAppCloseQuery.Add([this](bool* cancel) {
            if (!*cancel)
                m_lastKeys.Await();
        });
        m_forcedQuit = hub->onAppMustClose.Add([this] { m_lastKeys.Await(); });

        m_account.Attach(FindControl("account_info"));
        m_account.SetText(CCodecConvertHelper::Utf8ToUnicode(ReplyUtils::GetSender(*GetContext())));
    }

    void ShowFront() override { BringWindowToTop(); }
    void ShowFirst() override { Show(); }

    void ShowAddrList(const id_set_t& addressIds) override {
        if (addressIds.empty() || addressIds == m_addressIds)
            return;
        m_addressIds = addressIds;
        const UI::session_page_t page = UI::CorrespondentPage(*GetContext(), addressIds);
        const auto provider = GetContext()->AppRes()->EMailJSDataProvider();
        provider->DelMapping(std::exchange(m_sessionId, page.sessionId));
        provider->SetDialogaRenderSession(m_sessionId, m_view, addressIds);
        m_view->OpenUrl(page.address);
    }

    void Closing(bool& cancel) override {
        cancel = !m_forceClose && !m_isReplyKept;
        if (cancel && !std::exchange(m_isClosing, true))
            UILoop::Post(BindWeak(weak_from_this(), &CDialogaDisplayForm::__CloseWithReply));
    }

private:
    void __CloseWithReply() {
        m_lastKeys.Await();
        m_isReplyKept = true;
        if (GetNativeWindow())
            Close();
    }

    void _OnFormDestroy() override {
        if (const auto services = GetContext()->AppRes()) {
            services->DialogaManager()->OnChatDestroy(m_key);
            services->EMailJSDataProvider()->DelMapping(m_sessionId);
        }
        CBaseAppXmlFormT::_OnFormDestroy();
    }

    const int m_key;
    const boost::shared_ptr<UI::CChromeView> m_view = boost::make_shared<UI::CChromeView>();
    boost::shared_ptr<UI::IEMailJavascriptAction> m_bridge;
    UI::CTextView m_account;
    id_set_t m_addressIds;
    std::string m_sessionId;
    CLastKeys m_lastKeys;
    bool m_isClosing = false, m_isReplyKept = false;
    UI::CTypedNotifyWrapper m_quitQuestion, m_forcedQuit;
};

} // namespace

boost::shared_ptr<IDialogaDisplayFormAction>
IDialogaDisplayFormAction::CreateDialogaDisplayForm(const boost::shared_ptr<CEMailContext>& context,
                                                    const id_set_t& addressIds, int key) {
    const auto form = boost::make_shared<CDialogaDisplayForm>(context, key);
    form->BuildUI();
    form->ShowAddrList(addressIds);
    return form;
}

} // namespace Varnu::PluginNS
