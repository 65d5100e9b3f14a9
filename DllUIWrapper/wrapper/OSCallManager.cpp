#include "DllUIWrapper/wrapper/OSCallManager.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/Services.h"

#include <boost/algorithm/string/predicate.hpp>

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

void OSCallWrapper::OpenLink(const std::string& url) {
    for (const char* scheme : {"http:", "https:", "mailto:", "tel:"})
        if (boost::istarts_with(url, scheme))
            OpenUrl(CCodecConvertHelper::Utf8ToUnicode(url));
}

void OSCallWrapper::GetImageByExt(const std::wstring& extension, ZQ::Services::INativeImage** out) {
    Desktop()->GetIconByExt(extension.c_str(), out);
}

} // namespace Varnu
