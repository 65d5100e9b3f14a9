/*
 * Runs the program from start to end on the calling thread. The tables of services and actions are
 * filled first, before the application and the theme are initialised and the main window is made;
 * Run then returns when the program has ended.
 */
#include "Postwerk/app/AppModule.h"

#include "DllUIWrapper/helper/AtExitManager.h"
#include "LinguaPack/DllMultiLang.h"
#include "Postwerk/app/AppLife.h"
#include "Postwerk/app/Wiring.h"
#include "Postwerk/desktop/VarnuApplication.h"
#include "Postwerk/email/page/scheme/ChromeProtocols.h"
#include "Postwerk/main/MainForm.h"
#include "Postwerk/theme/ThemeManager.h"

#include <boost/make_shared.hpp>

namespace Varnu {

int AppModuleImpl::RunApp(void* host, const char*, int) {
    InstallAccountServices();
    InstallAppActions();
    const auto application = UI::CVarnuApplication::GetInstance();
    application->Init(host);
    G::ThemeManager()->Init();
    // Destroys the singletons that are made from here on, when this function returns.
    const auto atExit = boost::make_shared<CAtExitManager>();
    LangNS::EnableDllMultiLangSupport();
    // It shares atExit; as the later local it is released first, so atExit goes after it.
    const CMiniComPointerT<CAppLifeImpl> life = new CAppLifeImpl(atExit);
    RegisterChromeProtocol();
    UI::CXmlForm* const mainForm = UI::CreateMailForm();
    application->SetMainMenu(mainForm, "menu/main_menu.xml");
    application->SetDockMenu("menu/mac_dock_menu.xml");
    application->SetMainWindow(mainForm);
    application->Run(mainForm, life.Get());
    return 0;
}

} // namespace Varnu
