#include "DllUIWrapper/wrapper/OSCallManager.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/Services.h"

#include <boost/algorithm/string/predicate.hpp>

#include <algorithm>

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

// Pages and browsers take "\" for "/" there. The desktop doesn't, and would go to the host behind an "@"
// where a page has told of the one before it.
void OSCallWrapper::OpenLink(const std::string& url) {
    std::string link = url;
    if (boost::istarts_with(url, "http"))
        std::replace(link.begin(), link.begin() + std::min(url.find_first_of("?#"), url.size()), '\\', '/');
    for (const char* scheme : {"http:", "https:", "mailto:", "tel:"})
        if (boost::istarts_with(link, scheme))
            OpenUrl(CCodecConvertHelper::Utf8ToUnicode(link));
}

void OSCallWrapper::GetImageByExt(const std::wstring& extension, ZQ::Services::INativeImage** out) {
    Desktop()->GetIconByExt(extension.c_str(), out);
}

} // namespace Varnu
