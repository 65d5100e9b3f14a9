#include "DllUIWrapper/wrapper/OSCallManager.h"

#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/Services.h"

namespace Varnu {

namespace {

CMiniComPointerT<ZQ::Services::INativePlatformService> Desktop() {
    CMiniComPointerT<ZQ::Services::INativePlatformService> service;
    CDllApplication::GetApplication()->QueryInterface("INativePlatformService", service.ReceiveVoid());
    return service;
}

} // namespace

bool OSCallWrapper::OpenFile(const std::wstring& path) {
    return Desktop()->OpenFile(path.c_str());
}

void OSCallWrapper::OpenUrl(const std::wstring& url) {
    Desktop()->OpenUrl(url.c_str());
}

void OSCallWrapper::GetImageByExt(const std::wstring& extension, ZQ::Services::INativeImage** out) {
    Desktop()->GetIconByExt(extension.c_str(), out);
}

} // namespace Varnu
