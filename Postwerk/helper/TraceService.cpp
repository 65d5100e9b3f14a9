#include "Postwerk/helper/TraceService.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "kernel/Extcore.h"

namespace Varnu {

TraceService::TraceService()
    : m_sink(ExtcoreNS::CreateComponent<IUxRecordLib>("com.zorvan.plugin.uxrecord")) {}

void TraceService::Post(json11::Json::object record) {
    record["version"] = CCodecConvertHelper::UnicodeToUtf8(LangUtils::GetMText("detail_version"));
    LoopNS::CDbLoop::GetInstance()->Post([record = json11::Json(std::move(record))] {
        G::UserTraceService()->AsyncPostTraceRecord(record.dump().c_str());
    });
}

void TraceService::AsyncPostTraceRecord(const char* record) {
    if (m_sink)
        m_sink->PostRecord(record);
}

std::string TraceService::GetChannelId() {
    static const std::string id = [] {
        std::string error;
        const std::string file = FileContentHelper::Load(CGlobalPathManager::GetResFolderFile("channel"));
        return json11::Json::parse(file, error)["channel_id"].string_value();
    }();
    return id;
}

} // namespace Varnu

Varnu::TraceService* G::UserTraceService() {
    return Varnu::TraceService::GetInstancePtr();
}
