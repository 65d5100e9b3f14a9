#include "Postwerk/app/AppModule.h"

#include "DllUIWrapper/helper/AtExitManager.h"
#include "Postwerk/app/AppLife.h"
#include "Postwerk/app/VarnuApplication.h"

#include <boost/make_shared.hpp>

namespace Varnu {

int AppModuleImpl::RunApp(void* host, const char*, int) {
    const auto application = UI::CVarnuApplication::GetInstance();
    application->Init(host);
    // Destroys the singletons that are made from here on, when this function returns.
    const auto atExit = boost::make_shared<CAtExitManager>();
    const CMiniComPointerT<CAppLifeImpl> life = new CAppLifeImpl(atExit);
    application->Run(nullptr, life.Get());
    return 0;
}

} // namespace Varnu
