/*
 * Keeps the program's switches in memory and in one JSON file. The constructor reads that file
 * once, and a text that can't be parsed leaves the defaults of AppSetting. Save writes from the
 * same table that the reading uses, so a switch added there goes both ways.
 */
#include "Postwerk/config/AppSettingManager.h"

#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/helper/PlatformCalls.h"
#include "platform/json11/Json.h"

namespace Varnu::ConfigNS {
namespace {

constexpr char kHideWhenClose[] = "bHideWhenClose";

// When the file can be parsed but lacks a key, bool_value gives false, whatever AppSetting starts
// with: bHideWhenMin begins as true and becomes false. The last two keep their true instead.
constexpr struct {
    const char* key;
    bool AppSetting::*value;
    bool staysWhenMissing; // the others become false
} kSwitches[] = {
    {"bDefaultEMailClient", &AppSetting::bDefaultEMailClient, false},
    {"bAutoStart", &AppSetting::bAutoStart, false},
    {"bHideWhenMin", &AppSetting::bHideWhenMin, false},
    {"bEnableGmailCustomize", &AppSetting::bEnableGmailCustomize, true},
    {"bFirstTimeGmailLogin", &AppSetting::bFirstTimeGmailLogin, true},
};

std::wstring SettingFile() {
    return CGlobalPathManager::GetAppFolderFile("setting");
}

} // namespace

CAppSettingManager::CAppSettingManager() {
    std::string error;
    const auto stored = json11::Json::parse(FileContentHelper::Load(SettingFile()), error);
    if (!error.empty())
        return;
    // Save writes -1 as well, so not having chosen survives a restart.
    setting.bHideWhenClose = stored[kHideWhenClose].int_value();
    for (const auto& [key, value, staysWhenMissing] : kSwitches)
        if (!staysWhenMissing || !stored[key].is_null())
            setting.*value = stored[key].bool_value();
}

bool CAppSettingManager::Save() const {
    json11::Json::object stored{{kHideWhenClose, setting.bHideWhenClose}};
    for (const auto& [key, value, staysWhenMissing] : kSwitches)
        stored[key] = setting.*value;
    return FileContentHelper::Save(SettingFile(), json11::Json(stored).dump());
}

void CAppSettingManager::ConfirmSetting() {
    const bool starts = CAppConfigFunction::IsAutoStart();
    // The file is written only when the two differ.
    if (starts == setting.bAutoStart)
        return;
    setting.bAutoStart = starts;
    Save();
}

} // namespace Varnu::ConfigNS
