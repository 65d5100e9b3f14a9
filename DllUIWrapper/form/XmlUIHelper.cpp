#include "DllUIWrapper/form/XmlUIHelper.h"

#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/Services.h"

namespace Varnu {

namespace UI {

namespace {

ZQ::UI::INativeXmlUIService* Layouts() {
    return CDllApplication::GetServices()->GetXmlUIService();
}

} // namespace

ZQ::UI::IUIObject* CXmlUIHelper::CreateXmlViewFromFile(const std::string& layout) {
    return Layouts()->CreateView(layout.c_str());
}

ZQ::UI::IQueryObject* CXmlUIHelper::CreateObject(const std::string& className) {
    return CDllApplication::GetApplication()->CreateObject(className.c_str());
}

void CXmlUIHelper::ChangeControlStyle(ZQ::UI::IUIObject* control, const std::string& style) {
    Layouts()->ChangeStyle(control, style.c_str());
}

bool CXmlUIHelper::ReadTopLevelXmlInfo(const std::string& layout, int& width, int& height) {
    return Layouts()->GetLayoutSize(layout.c_str(), &width, &height);
}

int CXmlUIHelper::ReadCellHeight(const std::string& layout) {
    int width = 0, height = 0;
    ReadTopLevelXmlInfo(layout, width, height);
    return height;
}

} // namespace UI

bool ResHelper::LoadResourceDrawable(const std::string& name, ZQ::UI::INativeDrawable** out) {
    return CDllApplication::GetServices()->GetResourceService()->LoadDrawable(name.c_str(), out);
}

} // namespace Varnu
