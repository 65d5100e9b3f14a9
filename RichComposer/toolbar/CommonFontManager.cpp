#include "RichComposer/toolbar/CommonFontManager.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/file/FSOrFileContentHelper.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/platform/InstalledFonts.h"
#include "platform/json11/ParseOrNull.h"

#include <algorithm>

namespace Varnu::PluginNS {
namespace {

std::wstring UsedFontFile() {
    return CGlobalPathManager::GetAppFolderFile("usedfont.json");
}

std::vector<std::wstring> ___parseJson(const std::string& text) {
    const json11::Json list = json11::ParseOrNull(text);
    std::vector<std::wstring> names;
    for (const json11::Json& name : list["fontnames"].array_items())
        names.push_back(CCodecConvertHelper::Utf8ToUnicode(name.string_value()));
    return names;
}

} // namespace

CCommonFontManager::CCommonFontManager() : m_used(___parseJson(FileContentHelper::Load(UsedFontFile()))) {
    std::ranges::copy(InstalledFonts(), std::inserter(m_installed, m_installed.end()));
    const std::string selection =
        FSOrFileContentHelper::Load(CGlobalPathManager::GetResFolderFile("config.fs@font_mac.json"));
    if (selection.empty()) {
        m_display.assign(m_installed.begin(), m_installed.end());
    } else {
        std::vector<std::wstring> names = ___parseJson(selection);
        std::ranges::sort(names);
        m_display = m_used;
        std::ranges::set_intersection(names, m_installed, std::back_inserter(m_display));
    }
    if (m_display.empty())
        m_display = {L"Arial"};
}

bool CCommonFontManager::DoUserSelect(const std::wstring& name) {
    if (std::ranges::count(m_display, name) || !m_installed.contains(name))
        return false;
    m_display.insert(m_display.begin(), name);
    m_used.insert(m_used.begin(), name);
    json11::Json::array names;
    for (const std::wstring& used : m_used)
        names.push_back(CCodecConvertHelper::UnicodeToUtf8(used));
    FileContentHelper::Save(UsedFontFile(), json11::Json(json11::Json::object{{"fontnames", names}}).dump());
    return true;
}

} // namespace Varnu::PluginNS
