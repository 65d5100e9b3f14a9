#pragma once

#include "DllUIWrapper/helper/SingletonSupport.h"

#include <set>
#include <string>
#include <vector>

namespace Varnu::PluginNS {

// The fonts of the editor's menu: those that the person has picked before, then the program's selection as
// far as it is installed. UI thread.
class CCommonFontManager : public CSingletonSupportT<CCommonFontManager> {
public:
    CCommonFontManager();

    void GetDisplayFontList(std::vector<std::wstring>& names) const { names = m_display; }
    // Puts an installed font that the menu lacks at its top, for good. False for any other.
    bool DoUserSelect(const std::wstring& name);

private:
    std::vector<std::wstring> m_display, m_used;
    std::set<std::wstring> m_installed;
};

} // namespace Varnu::PluginNS
