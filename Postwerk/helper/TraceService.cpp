#include "Postwerk/helper/TraceService.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "kernel/Extcore.h"
#include "platform/json11/ParseOrNull.h"

namespace Varnu {

TraceService::TraceService()
    : m_sink(ExtcoreNS::CreateComponent<IUxRecordLib>("com.zorvan.plugin.uxrecord")) {}

void TraceService::Post(json11::Json::object record) {
    record["version"] = CCodecConvertHelper::UnicodeToUtf8(LangUtils::GetMText("detail_version"));
    LoopNS::CDbLoop::GetInstance()->Post([record = json11::Json(std::move(record))] {
        G::UserTraceService()->AsyncPostTraceRecord(record.dump().c_str());
    });
}

void TraceService::PostEvent(PluginNS::IEMailAccountManager& account, json11::Json::object record) {
    record.insert({{"type", "EVENT"},
                   {"zorvan_id", account.GetAccount()},
                   {"user_email", account.GetAccount()},
                   {"domain_id", account.GetDomainId()},
                   {"module", "Postwerk"},
                   {"error_code", "0"},
                   {"OS", "mac"}});
    Post(std::move(record));
}

void TraceService::AsyncPostTraceRecord(const char* record) {
    if (m_sink)
        m_sink->PostRecord(record);
}

std::string TraceService::GetChannelId() {
    static const std::string id = [] {
        const std::string file = FileContentHelper::Load(CGlobalPathManager::GetResFolderFile("channel"));
        return json11::ParseOrNull(file)["channel_id"].string_value();
    }();
    return id;
}

} // namespace Varnu

Varnu::TraceService* G::UserTraceService() {
    return Varnu::TraceService::GetInstancePtr();
}
