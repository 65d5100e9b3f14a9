#pragma once

#include "platform/viewkit/Object.h"

#include <string>

namespace ZQ::UI {
struct INativeDrawable;
}

namespace Varnu {

namespace UI {

class CBaseControl;

// Makes views and toolkit objects by name. Results are null when the name is unknown, and carry no reference.
class CXmlUIHelper {
public:
    static ZQ::UI::IUIObject* CreateXmlViewFromFile(const std::string& layout);
    static ZQ::UI::IQueryObject* CreateObject(const std::string& className);
    static ZQ::UI::IQueryObject* CreateControl(const std::string& className) {
        return CreateObject(className);
    }
    static ZQ::UI::IQueryObject* CreateCommonObject(const std::string& className) {
        return CreateObject(className);
    }
    static void ChangeControlStyle(ZQ::UI::IUIObject* control, const std::string& style);

    // The size that the layout's top element states. False, with both as they were, when it can't be read.
    static bool ReadTopLevelXmlInfo(const std::string& layout, int& width, int& height);
    // 0 when the layout can't be read.
    static int ReadCellHeight(const std::string& layout);
};

class CUIPanelThemeUtils {
public:
    static void ChangeStyle(CBaseControl&, const std::string&) {}
};

} // namespace UI

class UIHelper {
public:
    static int ReadXmlHeight(const std::string& layout) { return UI::CXmlUIHelper::ReadCellHeight(layout); }
};

class ResHelper {
public:
    static bool LoadResourceDrawable(const std::string& name, ZQ::UI::INativeDrawable** out);
};

} // namespace Varnu
