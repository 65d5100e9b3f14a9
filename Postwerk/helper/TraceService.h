#pragma once

#include "DllUIWrapper/helper/LazyInstance.h"
#include "kernel/MiniCom.h"
#include "platform/json11/Json.h"

#include <string>

// The component "com.zorvan.plugin.uxrecord", which others may provide.
struct ZORVAN_API IUxRecordLib : IMiniComBase {
    virtual void PostRecord(const char* record) = 0; // UTF-8
};

namespace Varnu {

namespace PluginNS {
class IEMailAccountManager;
}

// Hands on what the person does as usage records, each a JSON object of texts. Without the component they go
// nowhere.
class TraceService : public CLazyInstanceT<TraceService> {
public:
    TraceService();

    // Sends the record, with the program's version, from the application loop. Any thread.
    static void Post(json11::Json::object record);
    // The same for something done with an account. What the record doesn't say is filled in.
    static void PostEvent(PluginNS::IEMailAccountManager& account, json11::Json::object record);
    void AsyncPostTraceRecord(const char* record); // application loop
    // Where this copy of the program comes from; empty when it doesn't say. Any thread.
    static std::string GetChannelId();

private:
    const CMiniComPointerT<IUxRecordLib> m_sink;
};

} // namespace Varnu

namespace G {
Varnu::TraceService* UserTraceService();
} // namespace G
