#include "Postwerk/account/ChromeInit.h"

#include "DllUIWrapper/platform/DllApplication.h"
#include "Postwerk/account/oauth/GMailTokenProxy.h"
#include "platform/viewkit/Browser.h"

namespace Varnu {
namespace {

void SetSwitch(const std::string& text) {
    CMiniComPointerT<IChromeAppFeature> browser;
    if (CDllApplication::GetApplication()->QueryInterface("IChromeAppFeature", browser.ReceiveVoid()))
        browser->SetSwitch(text.c_str());
}

} // namespace

void CChromeInit::Init() {
    if (G::GMailTokenProxy()->Start())
        SetSwitch("proxy-server=https=http://127.0.0.1:" + std::to_string(G::GMailTokenProxy()->GetPort()));
}

void CChromeInit::StopForWebToken() {
    SetSwitch("");
}

} // namespace Varnu
