/*
 * Keeps desktop icons as PNG files, one for each extension. The methods of the manager go through
 * ___CheckExtIcon, which returns the path of a stored icon or first asks the desktop and saves the
 * answer. The getters then read that file, so a missing icon shows up as a failed load.
 */
#include "DllUIWrapper/wrapper/EMailShellIconManager.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/SingletonSupport.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/PathUtils.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/wrapper/ImageProcessor.h"
#include "DllUIWrapper/wrapper/OSCallManager.h"

namespace Varnu::PluginNS {
namespace {

// What can't be a file's name is an unknown type.
std::string Usable(const std::string& extension) {
    constexpr std::size_t kLongest = 64;
    // The length 3 is needed to get the zero character into the set; a plain literal would end
    // before it.
    const bool isName =
        extension.size() <= kLongest && extension.find_first_of(std::string("/\\\0", 3)) == std::string::npos;
    return isName ? extension : std::string();
}

// Gives the icon's path; the file is missing when the desktop has no icon.
std::wstring ___CheckExtIcon(const std::string& anyExtension) {
    const std::string extension = Usable(anyExtension);
    // The extension is used as it comes: "pdf" is kept in "pdf.png" and ".pdf" in ".pdf.png". An
    // empty one shares "blank.png".
    const std::wstring path = PathUtils::Combine(CGlobalPathManager::GetShellIconFolder(),
                                                 (extension.empty() ? "blank" : extension) + ".png");
    if (FileActionUtils::IsExists(path))
        return path;
    CImageProcessor::Image icon;
    OSCallWrapper::GetImageByExt(CCodecConvertHelper::Utf8ToUnicode(extension), icon.Receive());
    std::vector<unsigned char> png;
    // Nothing is saved when a step fails, so the next call asks the desktop again.
    if (icon && CImageProcessor::ConvertToPng(icon.Get(), png) && !png.empty())
        FileContentHelper::Save(path, std::string(png.begin(), png.end()));
    return path;
}

} // namespace

void IEMailShellIconManager::Check(const std::vector<std::string>& extensions) {
    for (const std::string& extension : extensions)
        ___CheckExtIcon(extension);
}

CImageProcessor::Image IEMailShellIconManager::GetIconByExt(const std::string& extension) {
    return CImageProcessor::LoadImageFromFile(___CheckExtIcon(extension));
}

bool IEMailShellIconManager::GetIconBufferByExt(const std::string& extension, std::string& bytes) {
    // The answer is true even without an icon; callers have to look at whether the bytes are
    // empty.
    bytes = FileContentHelper::Load(___CheckExtIcon(extension));
    return true;
}

} // namespace Varnu::PluginNS

Varnu::PluginNS::IEMailShellIconManager* G::EMailShellIconManager() {
    return CSingletonSupportT<Varnu::PluginNS::IEMailShellIconManager>::GetInstance();
}
