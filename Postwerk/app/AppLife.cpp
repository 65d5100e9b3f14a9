#include "Postwerk/app/AppLife.h"

#include "DllUIWrapper/helper/AtExitManager.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/loop/FileLoop.h"
#include "DllUIWrapper/loop/PlaceLoops.h"
#include "Postwerk/account/oauth/GMailTokenProxy.h"
#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/app/UnneededCopies.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/desktop/VarnuApplication.h"
#include "Postwerk/desktop/hotkey/HotKeyMapping.h"
#include "Postwerk/desktop/trayicon/TrayIconManager.h"
#include "Postwerk/email/page/data/EMailJSDataProvider.h"
#include "Postwerk/email/send/loop/FinishSending.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/sync/action/ActionDelivery.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

namespace Varnu {
namespace {

// Those with something unsaved have their say, and whoever has just told of an unsent mail.
bool MayWindowsClose() {
    bool cancel = false;
    G::GlobalNotificationManager()->onAppCloseQuery.Fire(&cancel);
    if (!cancel)
        UI::IEMailJSDataProvider::SendRepliesOnTheirWay();
    return !cancel && PluginNS::FinishSaving();
}

class CQuitQuestion : public CBaseMiniComImplT<CQuitQuestion, ZQ::UI::INativeQuitQuestion> {
public:
    bool OnMayQuit() override { return CAppLifeImpl::MayQuit(); }
    void OnMustQuit() override {
        G::GlobalNotificationManager()->onAppMustClose.Fire();
        UI::IEMailJSDataProvider::SendRepliesOnTheirWay();
        PluginNS::FinishSendingUnasked();
    }
};

} // namespace

bool CAppLifeImpl::MayQuit() {
    // While a mail leaves, the person may go on writing, or it may fail. While windows ask, one may be sent.
    const bool wasSending = PluginNS::IsSending();
    return MayWindowsClose() &&
           (!(wasSending || PluginNS::IsSending()) || (PluginNS::FinishSending() && MayWindowsClose()));
}

void CAppLifeImpl::OnApplicationDidFinishLaunching() {
    ZQ::UI::GetApplication()->SetQuitQuestion(new CQuitQuestion);
    UI::CTrayIconManager::GetInstance()->Install();
    CAppLoop::Init();
    HotKeyNS::CHotKeyMapping::GetInstancePtr()->Init();
    DropUnneededCopies();
    LoopNS::CDbLoop::GetInstance()->Check().Post([] { G::ContextManager()->LoadFromCache(); });
}

// What the person has just done reaches the server now, if that is quick. Otherwise it waits for the next
// start.
static void FinishActions(std::chrono::seconds limit) {
    const auto deadline = std::chrono::steady_clock::now() + limit;
    const auto accounts = G::ContextManager()->GetList();
    for (const auto& context : accounts) // one may take all the time
        if (const auto services = context->AppRes())
            services->ActionDelivery()->CarryOut();
    for (const auto& context : accounts)
        if (const auto services = context->AppRes())
            services->ActionDelivery()->Finish(deadline);
}

void CAppLifeImpl::FinishWork() {
    FinishActions(std::chrono::seconds(5));
    G::FileLoop()->Stop();
    G::GMailTokenProxy()->Stop();
    CAddrBookAppResource::FinishWrites(std::chrono::seconds(30)); // contacts exist nowhere else
    // A change of the accounts may still wait there. When that takes too long, at least the current task
    // ends, which may use what stops now.
    auto* const loop = LoopNS::CDbLoop::GetInstance();
    if (!loop->RunOut(std::chrono::seconds(3)))
        loop->Run({});
    CPlaceLoops::Finish(std::chrono::seconds(10)); // half a file is worse than none
    // After that loop, whose tasks write. A draft that was just saved exists nowhere else.
    PluginNS::EMailNS::CEMailWriteDatabaseLoop::GetInstance()->Finish(std::chrono::seconds(30));
    G::ContextManager()->StopAll();
}

void CAppLifeImpl::OnApplicationWillTerminate() {
    FinishWork();
    UI::CTrayIconManager::GetInstance()->Uninstall();
    m_atExit.reset();
    UI::CVarnuApplication::GetInstance()->Free();
}

} // namespace Varnu
