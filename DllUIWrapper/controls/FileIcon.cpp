#include "DllUIWrapper/controls/FileIcon.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/wrapper/EMailShellIconManager.h"

namespace Varnu::UI {
namespace {

// The pages choose alike, in "common/files.js".
const char* OwnIcon(const std::string& extension) {
    constexpr std::pair<const char*, std::string_view> kKinds[] = {
        {"file_pdf", " pdf "},
        {"file_text", " doc docx odt rtf txt md pps ppsx ppt pptx odp xml "},
        {"file_table", " xls xlsx ods csv "},
        {"file_picture", " jpg jpeg png gif bmp tif tiff ico webp heic svg "},
        {"icon_packed_file", " zip rar tar iso 7z gz gzip bz2 xz "},
        {"file_media", " mp3 mp4 mpg mpeg wav ogg flac cda wma wmv avi mkv mov webm flv rmvb "},
        {"icon_program_file", " exe dll msi deb sh "},
    };
    for (const auto& [icon, extensions] : kKinds)
        if (AsciiText::ContainsNoCase(extensions, ' ' + extension + ' '))
            return icon;
    return "icon_file";
}

} // namespace

void ShowFileIcon(CImageView& view, const std::string& fileName) {
    const std::size_t dot = fileName.rfind('.');
    const std::string extension = dot == fileName.npos ? "" : fileName.substr(dot + 1);
    if (const auto icon = G::EMailShellIconManager()->GetIconByExt(extension))
        view.SetImage(icon.Get());
    else
        view.SetResourceDrawable(OwnIcon(extension));
}

} // namespace Varnu::UI
