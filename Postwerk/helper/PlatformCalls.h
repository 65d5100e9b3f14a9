#pragma once

#include "platform/viewkit/Types.h"

#include <boost/shared_ptr.hpp>

#include <string>
#include <vector>

// What the module would like to do on other desktops. This one doesn't offer it, so the answers are fixed.
namespace Varnu {

namespace UI {
class CXmlForm;
}

namespace ConfigNS {

class CRegionBean;

class CAppConfigFunction {
public:
    static bool SetAutoStart(bool) { return false; }
    static bool IsAutoStart() { return false; }
    static void SetDefaultEmailClient(bool) {}
};

} // namespace ConfigNS

class CFormDisplayUtils {
public:
    static void AdjustFormProperty(UI::CXmlForm*) {}
    static void SaveWinSize(UI::CXmlForm*, const std::vector<boost::shared_ptr<ConfigNS::CRegionBean>>&) {}
};

namespace Helper {

class CMonitorHelper {
public:
    static bool GetCurrentMonitor(ZQ::Types::ZQRect&) { return true; }
};

} // namespace Helper
} // namespace Varnu

class CWinErrorMessageHelper {
public:
    static void ShowWinErrorMessage() {}
};

// The letter under which a contact's name is listed.
class CWordCategory {
public:
    static std::wstring GetWordCategory(const std::wstring&) { return L"A"; }
    static bool GetWordCategory(const std::wstring& word, std::wstring& category) {
        category = GetWordCategory(word);
        return true;
    }
};
