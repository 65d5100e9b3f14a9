#pragma once

#include "platform/json11/Json.h"
#include "platform/viewkit/Types.h"

#include <boost/shared_ptr.hpp>

#include <cstdint>
#include <map>
#include <string>
#include <vector>

// Where windows and regions in them were, as the file "globals" keeps it.
namespace Varnu::ConfigNS {

class CRegionBean {
public:
    CRegionBean(const std::string& id, const ZQ::Types::ZQRect& rect) : regionid(id), rect(rect) {}
    CRegionBean(const std::string& id, const std::string& rectText);
    explicit CRegionBean(const json11::Json& stored);
    json11::Json ToJsonObject() const;

    std::string regionid;
    ZQ::Types::ZQRect rect;
};

class CWindowBean {
public:
    using region_list_t = std::vector<boost::shared_ptr<CRegionBean>>;

    CWindowBean(const std::string& id, std::uint32_t length, std::uint32_t flags, std::uint32_t showCmd,
                const ZQ::Types::ZQPoint& minPosition, const ZQ::Types::ZQPoint& maxPosition,
                const ZQ::Types::ZQRect& normalPosition, const region_list_t& regions);
    explicit CWindowBean(const json11::Json& stored);
    json11::Json ToJsonObject() const;

    std::string windowid;
    std::uint32_t length, flags, showCmd;
    ZQ::Types::ZQPoint ptMinPosition, ptMaxPosition;
    ZQ::Types::ZQRect rcNormalPosition;
    region_list_t regions;

    // The program doesn't call what follows.

    // Takes the place of one with the same id, at the end of the list.
    void AddRegionBean(const boost::shared_ptr<CRegionBean>& region);
};

class CWindowStateBean {
public:
    // Takes the place of one with the same id, at the end of the list.
    void AddWindowBean(const boost::shared_ptr<CWindowBean>& window);
    std::vector<json11::Json> GetWinList() const;
    // Adds what the member "windowstate" holds.
    static void JsonObj2StateBean(const json11::Json& stored, CWindowStateBean& out);

    // The program doesn't call what follows.
    boost::shared_ptr<CWindowBean> GetWinBeanById(const std::string& id) const; // null when there is none

private:
    std::vector<boost::shared_ptr<CWindowBean>> m_windows;
};

// The file with the states of the windows, and a few named values. Used by one thread.
class CGlobalSettingConfig {
public:
    CGlobalSettingConfig(); // writes the file when there is none

    void Save();
    // Takes over the window states that another object has saved meanwhile.
    void Sync();

    CWindowStateBean windowState;

    // The program doesn't call what follows.
    int GetFirstSetTheme() const;
    void SetFirstSetTheme(int value);

private:
    std::map<std::string, std::string> m_values;
};

} // namespace Varnu::ConfigNS
