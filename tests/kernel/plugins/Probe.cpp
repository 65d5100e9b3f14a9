/*
 * Implements a small component that names its plug-in and counts through a singleton, registered
 * once under the plug-in's own id and once under a common one.
 */
#include "tests/kernel/plugins/Probe.h"

#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/SingletonSupport.h"
#include "kernel/Extcore.h"

// Built as several plug-ins, so that they hold classes of one name.
struct Counter {
    int count = 0;
};

class ProbeImpl : public CBaseMiniComImplT<ProbeImpl, IProbe> {
public:
    void GetPluginName(IDllStringA** out) override {
        Varnu::DllUtils::StringToDllString(std::string(PLUGIN_NAME), out);
    }
    int CountUp() override { return ++CSingletonSupportT<Counter>::GetInstance()->count; }
};
EXTCORE_REGISTER(ProbeImpl, "test." PLUGIN_NAME);

// Gives the plug-ins an id to collide on, as it doesn't contain PLUGIN_NAME.
class SharedProbeImpl : public ProbeImpl {};
EXTCORE_REGISTER(SharedProbeImpl, "test.shared");
