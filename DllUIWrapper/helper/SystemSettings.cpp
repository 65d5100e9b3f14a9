#include "DllUIWrapper/helper/SystemSettings.h"

#include "DllUIWrapper/helper/RawLogger.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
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

json11::Json::object& Settings() {
    static json11::Json::object settings = Read().object_items();
    return settings;
}

} // namespace

const json11::Json& CSystemSettings::Get(const std::string& name) {
    static const json11::Json none;
    const auto found = Settings().find(name);
    return found == Settings().end() ? none : found->second;
}

void CSystemSettings::Set(const std::string& name, const json11::Json& value) {
    Settings()[name] = value;
}

} // namespace Varnu
