/*
 * Translates between file extensions and mime types and tells which files are pictures. The
 * lookups walk two tables from the top: mimeTypes serves both directions, namedTypes gives
 * extensions to types and helps to judge names. IsPicture goes by name and declared type,
 * GetPictureType by the content's first bytes; neither calls the other, so their answers can
 * differ for one file.
 */
#include "Postwerk/helper/MimeUtils.h"

#include <boost/algorithm/string/predicate.hpp>

#include <algorithm>
#include <span>

namespace Varnu::MimeUtils {
namespace {

using boost::algorithm::iequals;

// One pair of the tables. An extension or a type may stand in several rows, so the order of the
// rows is part of the meaning.
struct mime_type_t {
    const char* extension;
    const char* mime;
};

// The first that fits counts, in both directions.
const mime_type_t mimeTypes[] = {
    {".html", "text/html"},
    {".htm", "text/html"},
    {".gif", "image/gif"},
    {".png", "image/png"},
    {".jpg", "image/jpeg"},
    {".jpeg", "image/jpeg"},
    {".jpg", "image/pjpeg"},
    {".png", "image/x-png"},
    {".bmp", "image/bmp"},
    {".css", "text/css"},
    {".js", "text/javascript"},
    {".txt", "text/plain"},
    {".xml", "text/xml"},
    {".ppt", "application/vnd.ms-powerpoint"},
    {".pptx", "application/vnd.openxmlformats-officedocument.presentationml.presentation"},
    {".docx", "application/vnd.openxmlformats-officedocument.wordprocessingml.document"},
    {".xlsx", "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet"},
    {".xls", "application/vnd.ms-excel"},
    {".doc", "application/msword"},
};

// What only gives a name to a file that has none. To send it with its type would mean more than "a file".
const mime_type_t namedTypes[] = {
    {".eml", "message/rfc822"},
    {".ics", "text/calendar"},
    {".ics", "application/ics"},
    {".vcf", "text/vcard"},
    {".vcf", "text/x-vcard"},
    {".pdf", "application/pdf"},
    {".zip", "application/zip"},
    {".webp", "image/webp"},
    {".heic", "image/heic"},
    {".heif", "image/heif"},
    {".tiff", "image/tiff"},
    {".tif", "image/tiff"},
    {".csv", "text/csv"},
    {".md", "text/markdown"},
    {".rtf", "application/rtf"},
    {".rtf", "text/rtf"},
    {".wav", "audio/wav"},
    {".wav", "audio/x-wav"},
    {".mp3", "audio/mpeg"},
    {".m4a", "audio/mp4"},
    {".amr", "audio/amr"},
    {".mp4", "video/mp4"},
    {".3gp", "video/3gpp"},
    {".txt", "message/delivery-status"},
    {".txt", "message/disposition-notification"},
    {".txt", "text/rfc822-headers"},
};

// Cameras, scanners and drawing programs write many others, and only their programs show them.
bool IsShownByPages(const std::string& mime) {
    // IsPicture rests on this list. Types such as "image/heic" and "image/tiff" are missing from
    // it on purpose: they are images, but not shown.
    constexpr const char* types[] = {"image/jpeg",
                                     "image/jpg",
                                     "image/pjpeg",
                                     "image/png",
                                     "image/x-png",
                                     "image/apng",
                                     "image/gif",
                                     "image/bmp",
                                     "image/x-ms-bmp",
                                     "image/webp",
                                     "image/avif",
                                     "image/x-icon",
                                     "image/vnd.microsoft.icon"};
    return std::ranges::any_of(types, [&](const char* type) { return iequals(mime, type); });
}

} // namespace

// ".jpg" gives "image/jpeg", as that row stands above the one with "image/pjpeg". ".pdf" stands in
// namedTypes alone, which isn't searched here, so it gives the binary type.
std::string GetMimeType(const std::string& extension) {
    for (const auto& type : mimeTypes)
        if (iequals(extension, type.extension))
            return type.mime;
    return GetBinaryMime();
}

// "text/html" gives ".html" and not ".htm", by the order of the rows. The whole string is
// compared: with a parameter behind it, as in "text/html; charset=utf-8", a type isn't found.
std::string GetExtByMime(const std::string& mime) {
    for (const auto& type : mimeTypes)
        if (iequals(mime, type.mime))
            return type.extension;
    for (const auto& type : namedTypes)
        if (iequals(mime, type.mime))
            return type.extension;
    return GetUnknownFileExt();
}

std::string GetUnknownFileExt() {
    return ".data";
}

std::string GetBinaryMime() {
    return "application/octet-stream";
}

bool IsCalendar(const std::string& mime) {
    return iequals(mime, kMimeCalendarString);
}

bool IsHtml(const std::string& mime) {
    return iequals(mime, kMimeHtmlString);
}

// Wider than IsShownByPages: "image/svg+xml" is an image here, yet not on that list.
bool IsImage(const std::string& mime) {
    return boost::algorithm::istarts_with(mime, "image/");
}

bool IsPicture(const std::string& fileName, const std::string& mime) {
    // The first known ending settles it. "a.pdf" sent as "image/png" is no picture; "a.heic" sent
    // as "image/jpeg" is one, because both the name and the type speak of an image and pages show
    // the latter.
    for (const auto& types :
         {std::span<const mime_type_t>(mimeTypes), std::span<const mime_type_t>(namedTypes)})
        for (const auto& type : types)
            if (boost::algorithm::iends_with(fileName, type.extension))
                // A phone that has converted a photo may keep its name.
                return IsShownByPages(type.mime) || (IsImage(type.mime) && IsShownByPages(mime));
    // No known ending: the declared type decides, and a missing type counts as a picture.
    return mime.empty() || IsShownByPages(mime);
}

std::string GetPictureType(std::string_view content) {
    using namespace std::string_view_literals;
    // The marks are string views because some hold zero bytes: as a plain C string the icon's mark
    // would be empty and fit any content.
    constexpr struct {
        std::size_t position;
        std::string_view mark;
        const char* mime;
    } marks[] = {
        {0, "\x89PNG"sv, "image/png"},     {0, "\xff\xd8\xff"sv, "image/jpeg"},
        {0, "GIF8"sv, "image/gif"},        {8, "WEBPVP8"sv, "image/webp"},
        {4, "ftypavi"sv, "image/avif"},    {0, "BM"sv, "image/bmp"},
        {0, "\0\0\1\0"sv, "image/x-icon"}, {4, "ftyphei"sv, "image/heic"},
        {4, "ftypmif1"sv, "image/heif"},   {0, "II*\0"sv, "image/tiff"},
        {0, "MM\0*"sv, "image/tiff"},
    };
    // substr throws when it starts behind the end, hence the min: three bytes tested at position 8
    // give an empty rest, which fits no mark. Only beginnings are compared, so "ftyphei" covers
    // "ftypheic" and "ftypheix" alike.
    for (const auto& [position, mark, mime] : marks)
        if (content.substr(std::min(position, content.size())).starts_with(mark))
            return mime;
    return "";
}

} // namespace Varnu::MimeUtils
