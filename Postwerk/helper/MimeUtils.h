#pragma once

#include <string>
#include <string_view>

namespace Varnu {

inline const std::string kMimeTextString = "text/plain";
inline const std::string kMimeHtmlString = "text/html";
inline const std::string kMimeCalendarString = "text/calendar";
inline const std::string kMimeCalendarFile = "application/ics"; // which asks nobody for anything

// Upper and lower case are the same, extensions carry their dot. Any thread.
namespace MimeUtils {

std::string GetMimeType(const std::string& extension); // GetBinaryMime when it is unknown
std::string GetExtByMime(const std::string& mime);     // GetUnknownFileExt when it is unknown
std::string GetUnknownFileExt();
std::string GetBinaryMime();
bool IsCalendar(const std::string& mime);
bool IsHtml(const std::string& mime);
bool IsImage(const std::string& mime);
// Whether a page can show it. By its name's ending, where that is known: the type is only what a sender says.
bool IsPicture(const std::string& fileName, const std::string& mime);
// By the bytes alone, as pages decide what they show. Empty for what is no picture.
std::string GetPictureType(std::string_view content);

} // namespace MimeUtils
} // namespace Varnu
