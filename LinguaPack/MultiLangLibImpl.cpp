#include "DllUIWrapper/helper/SingletonSupport.h"
#include "LinguaPack/MultiLangLib.h"
#include "LinguaPack/MultiLangManager.h"
#include "kernel/Extcore.h"

namespace {

class MultiLangLibImpl : public CBaseMiniComImplT<MultiLangLibImpl, IMultiLangLib> {
public:
    const wchar_t* GetText(const char* id) override { return Manager().GetString(id); }
    const char* GetCurrentLanguage() override { return Manager().GetLanguage().c_str(); }
    void SetLanguage(const char* code) override { Manager().ChangeLanguage(code); }

private:
    static Varnu::LangNS::MultiLangManager& Manager() {
        return *CSingletonSupportT<Varnu::LangNS::MultiLangManager>::GetInstance();
    }
};

EXTCORE_REGISTER(MultiLangLibImpl, "com.zorvan.plugin.mlanguage");

} // namespace
