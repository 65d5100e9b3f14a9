#include "LinguaPack/DllMultiLang.h"

#include "DllUIWrapper/helper/SingletonSupport.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "LinguaPack/MultiLangManager.h"
#include "platform/viewkit/Services.h"

namespace Varnu::LangNS {

namespace {

class CDllMultiLang : public CBaseMiniComImplT<CDllMultiLang, ZQ::Services::INativeMultiLang> {
public:
    const wchar_t* GetText(const char* id) override {
        return CSingletonSupportT<MultiLangManager>::GetInstance()->GetText(id).c_str();
    }
};

} // namespace

void EnableDllMultiLangSupport() {
    auto* service = CDllApplication::GetServices()->GetMultiLangService();
    if (!service)
        return;
    const CMiniComPointerT<ZQ::Services::INativeMultiLang> provider = new CDllMultiLang;
    service->SetMultiLang(provider.Get());
}

} // namespace Varnu::LangNS
