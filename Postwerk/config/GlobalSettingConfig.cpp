/*
 * Turns the JSON file "globals" into window and region objects and back. Each object reads itself
 * in a constructor that takes JSON and writes itself in ToJsonObject, with numbers, points and
 * rectangles kept as text. CGlobalSettingConfig reads the file when it is created, and Save
 * replaces it with what is in memory. To keep the states that another object has saved, call Sync
 * before adding one's own window and Save after it: in Sync the file's version of an id wins over
 * the one in memory.
 */
#include "Postwerk/config/GlobalSettingConfig.h"

#include "DllUIWrapper/helper/CommonUtils.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/algorithm/string.hpp>
#include <boost/lexical_cast/try_lexical_convert.hpp>
#include <boost/make_shared.hpp>

#include <algorithm>

namespace Varnu::ConfigNS {
namespace {

using json11::Json;
using ZQ::Types::ZQPoint;
using ZQ::Types::ZQRect;

constexpr char kFirstSetTheme[] = "firstSetBgTheme";

std::wstring GlobalsFile() {
    return CGlobalPathManager::GetAppFolderFile("globals");
}

Json ReadGlobals() {
    return json11::ParseOrNull(FileContentHelper::Load(GlobalsFile()));
}

// -1 for what is no whole number.
int ToNumber(const std::string& text) {
    int number = -1;
    return boost::conversion::try_lexical_convert(text, number) ? number : -1;
}

// Gives two numbers whatever the text holds: "12,40" becomes 12 and 40, "12" becomes 12 and -1,
// and an empty text becomes -1 twice.
ZQPoint ToPoint(const std::string& text) {
    std::vector<std::string> parts;
    boost::split(parts, text, boost::is_any_of(","), boost::token_compress_on);
    parts.resize(2);
    return {ToNumber(parts[0]), ToNumber(parts[1])};
}

std::string ToText(const ZQPoint& point) {
    return std::to_string(point.x) + "," + std::to_string(point.y);
}

ZQRect ToRect(const std::string& text) {
    ZQRect rect;
    CommonUtils::StringToRect(text, rect);
    return rect;
}

// An item replaces the first one with its id and goes to the end.
template <class Bean>
void Replace(std::vector<boost::shared_ptr<Bean>>& list, const boost::shared_ptr<Bean>& bean,
             std::string Bean::*id) {
    // With a, b and c listed, a new a leaves b, c, a. The erasing comes before push_back, which
    // may invalidate the iterator.
    const auto former =
        std::ranges::find_if(list, [&](const auto& listed) { return (*listed).*id == (*bean).*id; });
    if (former != list.end())
        list.erase(former);
    list.push_back(bean);
}

// Keeps the order of the list and dereferences each entry, so a list may not hold null.
template <class Bean>
std::vector<Json> ToJsonList(const std::vector<boost::shared_ptr<Bean>>& list) {
    std::vector<Json> items;
    for (const auto& bean : list)
        items.push_back(bean->ToJsonObject());
    return items;
}

} // namespace

CRegionBean::CRegionBean(const std::string& id, const std::string& rectText)
    : CRegionBean(id, ToRect(rectText)) {}

CRegionBean::CRegionBean(const Json& stored)
    : CRegionBean(stored["regionid"].string_value(), stored["regionrect"].string_value()) {}

Json CRegionBean::ToJsonObject() const {
    return Json::object{{"regionid", regionid}, {"regionrect", CommonUtils::RectToString(rect)}};
}

CWindowBean::CWindowBean(const std::string& id, std::uint32_t length, std::uint32_t flags,
                         std::uint32_t showCmd, const ZQPoint& minPosition, const ZQPoint& maxPosition,
                         const ZQRect& normalPosition, const region_list_t& regions)
    : windowid(id)
    , length(length)
    , flags(flags)
    , showCmd(showCmd)
    , ptMinPosition(minPosition)
    , ptMaxPosition(maxPosition)
    , rcNormalPosition(normalPosition)
    , regions(regions) {}

// In the three unsigned members, a value that is missing, or a JSON number instead of text,
// becomes -1 and thus 4294967295. ToJsonObject writes that number as it is; being too large for an
// int, it is read as -1 again, so it stays the same from one run to the next.
CWindowBean::CWindowBean(const Json& stored)
    : windowid(stored["windowid"].string_value())
    , length(ToNumber(stored["length"].string_value()))
    , flags(ToNumber(stored["flags"].string_value()))
    , showCmd(ToNumber(stored["showCmd"].string_value()))
    , ptMinPosition(ToPoint(stored["ptMinPosition"].string_value()))
    , ptMaxPosition(ToPoint(stored["ptMaxPosition"].string_value()))
    , rcNormalPosition(ToRect(stored["rcNormalPosition"].string_value())) {
    for (const Json& region : stored["regionstate"].array_items())
        regions.push_back(boost::make_shared<CRegionBean>(region));
}

Json CWindowBean::ToJsonObject() const {
    return Json::object{
        {"windowid", windowid},
        {"length", std::to_string(length)},
        {"flags", std::to_string(flags)},
        {"showCmd", std::to_string(showCmd)},
        {"ptMinPosition", ToText(ptMinPosition)},
        {"ptMaxPosition", ToText(ptMaxPosition)},
        {"rcNormalPosition", CommonUtils::RectToString(rcNormalPosition)},
        {"regionstate", ToJsonList(regions)},
    };
}

void CWindowBean::AddRegionBean(const boost::shared_ptr<CRegionBean>& region) {
    Replace(regions, region, &CRegionBean::regionid);
}

void CWindowStateBean::AddWindowBean(const boost::shared_ptr<CWindowBean>& window) {
    Replace(m_windows, window, &CWindowBean::windowid);
}

// The window is shared, not copied: a change to it goes into the next Save.
boost::shared_ptr<CWindowBean> CWindowStateBean::GetWinBeanById(const std::string& id) const {
    const auto found =
        std::ranges::find_if(m_windows, [&](const auto& window) { return window->windowid == id; });
    return found == m_windows.end() ? nullptr : *found;
}

std::vector<Json> CWindowStateBean::GetWinList() const {
    return ToJsonList(m_windows);
}

// Appends without looking for the same id, which suits a state that is still empty. Sync goes
// through AddWindowBean instead, or known windows would be listed twice.
void CWindowStateBean::JsonObj2StateBean(const Json& stored, CWindowStateBean& out) {
    for (const Json& window : stored["windowstate"].array_items())
        out.m_windows.push_back(boost::make_shared<CWindowBean>(window));
}

CGlobalSettingConfig::CGlobalSettingConfig() {
    // The new file has no "windowstate", which reads as an empty list.
    if (!FileActionUtils::IsExists(GlobalsFile()))
        FileActionUtils::WriteToDisk(GlobalsFile(), Json(Json::object{{kFirstSetTheme, "1"}}).dump());
    const Json stored = ReadGlobals();
    // After this return there are neither values nor windows, and GetFirstSetTheme gives 0.
    if (stored.is_null())
        return;
    const std::string& first = stored[kFirstSetTheme].string_value();
    m_values[kFirstSetTheme] = first.empty() ? "1" : first;
    CWindowStateBean::JsonObj2StateBean(stored, windowState);
}

int CGlobalSettingConfig::GetFirstSetTheme() const {
    const auto found = m_values.find(kFirstSetTheme);
    return found != m_values.end() && found->second == "1";
}

void CGlobalSettingConfig::SetFirstSetTheme(int value) {
    m_values[kFirstSetTheme] = value ? "1" : "0";
    Save();
}

void CGlobalSettingConfig::Save() {
    // Only these two members are written. The [] adds an empty text when no value was read, which
    // the constructor takes as "1" the next time.
    const Json stored =
        Json::object{{kFirstSetTheme, m_values[kFirstSetTheme]}, {"windowstate", windowState.GetWinList()}};
    FileActionUtils::WriteToDisk(GlobalsFile(), stored.dump());
}

void CGlobalSettingConfig::Sync() {
    const Json stored = ReadGlobals();
    // Windows that are only in memory stay.
    for (const Json& window : stored["windowstate"].array_items())
        windowState.AddWindowBean(boost::make_shared<CWindowBean>(window));
}

} // namespace Varnu::ConfigNS
