#include "Postwerk/app/AppLife.h"

#include "DllUIWrapper/helper/AtExitManager.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/loop/FileLoop.h"
#include "Postwerk/app/VarnuApplication.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/hotkey/HotKeyMapping.h"
#include "Postwerk/trayicon/TrayIconManager.h"

namespace Varnu {

void CAppLifeImpl::OnApplicationDidFinishLaunching() {
    UI::CTrayIconManager::GetInstance()->Install();
    CAppLoop::Init();
    HotKeyNS::CHotKeyMapping::GetInstancePtr()->Init();
    LoopNS::CDbLoop::GetInstance()->Check().Post([] { G::ContextManager()->LoadFromCache(); });
}

void CAppLifeImpl::OnApplicationWillTerminate() {
    G::FileLoop()->Stop();
    // The application loop finishes its current task, which may use what stops now.
    LoopNS::CDbLoop::GetInstance()->Run({});
    G::ContextManager()->StopAll();
    UI::CTrayIconManager::GetInstance()->Uninstall();
    m_atExit.reset();
    UI::CVarnuApplication::GetInstance()->Free();
}

} // namespace Varnu
