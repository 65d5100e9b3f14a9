#pragma once

#include "DllUIWrapper/helper/SingletonSupport.h"

#include <string>

namespace ZQ::Services {
struct INativeImage;
}

namespace Varnu {

// Hands files and addresses to the desktop. UI thread only.
class OSCallWrapper {
public:
    static bool OpenFile(const std::wstring& path); // false when the system refuses
    static void OpenUrl(const std::wstring& url);
    // For a UTF-8 address from outside: only http, https, mailto and tel are opened.
    static void OpenLink(const std::string& url);
    // The desktop's icon for such files; the result stays as it is when there is none.
    static void GetImageByExt(const std::wstring& extension, ZQ::Services::INativeImage** out);
    static void PlayTypedSound(int) {}
};

class COSCallManager : public CSingletonSupportT<COSCallManager> {
public:
    bool OpenFile(const std::wstring& path) { return OSCallWrapper::OpenFile(path); }
    void OpenUrl(const std::wstring& url) { OSCallWrapper::OpenUrl(url); }
    void ExecSelf() {}
    // Where a link file leads. There are none here, so the path itself counts.
    bool GetLinkInfo(const std::wstring&, std::wstring&) { return false; }
};

} // namespace Varnu
