#include "DllUIWrapper/helper/SystemSettings.h"

#include "DllUIWrapper/helper/FileContentHelper.h"
#include "DllUIWrapper/helper/RawLogger.h"
#include "kernel/Extcore.h"

namespace Varnu {

namespace {

json11::Json Read() {
    const std::string path = ExtcoreNS::BundleResourceFolder() + "/system.json";
    std::string error;
    const auto settings = json11::Json::parse(FileContentHelper::Load(path), error);
    if (!error.empty())
        LOG_LINE(error) << path << ": " << error;
    return settings;
}

} // namespace

const json11::Json& CSystemSettings::Get(const std::string& name) {
    static const json11::Json settings = Read();
    return settings[name];
}

} // namespace Varnu
