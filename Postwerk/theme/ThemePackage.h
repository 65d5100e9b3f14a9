#pragma once

#include "DllUIWrapper/helper/file/FileSystemWrapper.h"
#include "platform/json11/Json.h"

#include <string>

namespace ZQ::Services {
struct INativeImage;
}

namespace Varnu::UI {

// One installed theme: colours, images and a preview, described by its "theme.json". UI thread.
class CThemePackage {
public:
    explicit CThemePackage(const std::wstring& path);

    // Whatever the description lacks keeps its built-in look.
    void Apply();
    static void ApplyBuiltIn();
    ZQ::Services::INativeImage* GetPreview(); // new, without a reference, or null

private:
    // Null when there is no such entry, or it holds no image.
    ZQ::Services::INativeImage* __ReadImage(const std::string& entry);

    CFileSystemWrapper m_package;
    json11::Json m_description;
};

} // namespace Varnu::UI
