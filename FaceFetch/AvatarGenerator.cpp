#include "FaceFetch/AvatarGenerator.h"

#include "DllUIWrapper/helper/file/FileSystemWrapper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/wrapper/ImageCanvas.h"
#include "DllUIWrapper/wrapper/ImageProcessor.h"
#include "FaceFetch/IFaceFetch.h"

namespace Varnu {
namespace {

struct scale_t {
    const char* logoSuffix;
    const char* letterSuffix;
    int textSize;
};

scale_t GetScale() {
    const double scale = ZQ::UI::GetApplication()->GetScaleFactor();
    return scale < 1.5 ? scale_t{"", "@1x", int(18 * scale)}
           : scale < 2 ? scale_t{".m", "@1.5x", int(14 * scale)}
                       : scale_t{".h", "@2x", int(10 * scale)};
}

image_bytes_t LoadPackaged(const std::string& entry) {
    CFileSystemWrapper package;
    if (!package.Open(CGlobalPathManager::GetResFolderFile("logo_db.data"), true))
        return nullptr;
    const auto bytes = ToImageBytes("");
    package.Read(entry, *bytes);
    return bytes;
}

} // namespace

wchar_t CAvatarGenerator::LetterOf(const std::wstring& displayName, const std::string& email) {
    if (!displayName.empty())
        return displayName[0];
    return email.empty() ? L' ' : std::toupper(static_cast<unsigned char>(email[0]));
}

image_bytes_t CAvatarGenerator::LoadLetterImage(wchar_t letter) {
    return LoadPackaged("letter_avatar/" + std::string(1, char(letter)) + GetScale().letterSuffix + ".png");
}

image_bytes_t CAvatarGenerator::LoadCompanyLogo(const std::string& name) {
    return LoadPackaged("avatar/" + name + GetScale().logoSuffix + ".png");
}

image_bytes_t CAvatarGenerator::Generate(const std::wstring& displayName, const std::string& email) {
    const wchar_t letter = LetterOf(displayName, email);
    const int color = AvatarColorOf(letter);
    const std::string frameName = color == 1 ? "email_frame" : "email_frame_" + std::to_string(color);
    const CImageProcessor::Image frame =
        CDllApplication::GetServices()->GetImageService()->GetImageByName(frameName.c_str());
    if (!frame)
        return nullptr;
    const int width = frame->GetWidth(), height = frame->GetHeight(), size = GetScale().textSize;
    CImageCanvas canvas;
    canvas.Init(width, height);
    canvas.DrawImage(0, 0, width, height, frame.Get(), true);
    canvas.SetTextColor({250, 250, 250, 255});
    canvas.DrawText((width - size) / 2, (height - size) / 2, size, size, {letter});
    const auto bytes = ToImageBytes("");
    return CImageProcessor::ConvertToPng(canvas.GetResult().Get(), *bytes) ? bytes : nullptr;
}

} // namespace Varnu
