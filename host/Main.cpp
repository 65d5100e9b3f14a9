#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/app/AppModule.h"
#include "host/Desktop.h"
#include "host/SingleInstance.h"
#include "kernel/Extcore.h"

#include <exception>
#include <iostream>
#include <malloc.h>

namespace {

// Each of the many threads would get an arena of its own, which keeps for it what it has once freed.
constexpr int kArenas = 4;

// Names what could not be loaded. The others go on.
class CLoadReport : public CBaseMiniComImplT<CLoadReport, IExtcoreCallback> {
public:
    void OnLoadFailed(const wchar_t* path, int) override {
        std::cerr << "This plug-in can't be loaded, the system log says why: "
                  << Varnu::CCodecConvertHelper::UnicodeToUtf8(path) << '\n';
    }
    void OnBeforeLoad(const wchar_t*) override {}
    void OnAfterLoad(const wchar_t*, bool) override {}
};

} // namespace

int main() {
    mallopt(M_ARENA_MAX, kArenas);
    CSingleInstance instance;
    const auto dataFolder = Varnu::CGlobalPathManager::GetAppDataFolder();
    if (!instance.Claim(Varnu::CCodecConvertHelper::UnicodeToUtf8(dataFolder), Desktop::RaiseMainWindow))
        return 0;

    IExtcore* const kernel = GetExtcore();
    kernel->SetPluginLoadCallback(new CLoadReport);
    kernel->LoadPluginInFolder(L"../PlugIns", false);

    const auto module = ExtcoreNS::CreateComponent<IAppModule>("com.zorvan.app.core.IMModule");
    if (!module) {
        std::cerr << "The mail module is missing: there is nothing to run.\n";
        return 1;
    }
    try {
        Desktop::ChooseFirstLanguage();
        Desktop::WarnIfNothingCanBeKept();
        return module->RunApp(nullptr, nullptr, 0);
    } catch (const std::exception& error) {
        std::cerr << "The program can't run: " << error.what() << '\n';
        return 1;
    }
}
