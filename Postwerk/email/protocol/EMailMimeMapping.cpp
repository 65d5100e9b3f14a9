/*
 * Chooses a MIME type by a file name's extension, with the general binary type for whatever the
 * table lacks.
 */
#include "Postwerk/email/protocol/EMailMimeMapping.h"

#include "Postwerk/helper/MimeUtils.h"

#include <algorithm>
#include <boost/algorithm/string/case_conv.hpp>
#include <iterator>

namespace Varnu::PluginNS {

namespace {

// Extensions are in lower case with their dot, at most seven characters.
constexpr struct {
    char extension[8];
    char mime[30];
} MIME_ARR[] = {
    {".png", "image/png"},
    {".jpg", "image/jpeg"},
    {".jpeg", "image/jpeg"},
    {".txt", "application/octet-stream"},
    {".htm", "application/octet-stream"},
    {".html", "application/octet-stream"},
    {".gif", "image/gif"},
    {".pdf", "application/pdf"},
};

} // namespace

std::string CEMailMimeMapping::GetMime(const std::string& path) {
    // The folders go first, so that their dots don't count: "a.png/readme" has no extension, while
    // "x/Scan.PDF" gives ".pdf". Without a slash, npos + 1 is 0 and the whole path remains.
    const std::string name = path.substr(path.find_last_of('/') + 1);
    const std::size_t dot = name.rfind('.');
    const std::string extension = dot == std::string::npos ? "" : boost::to_lower_copy(name.substr(dot));
    const auto* found =
        std::ranges::find(MIME_ARR, extension, [](const auto& entry) { return entry.extension; });
    return found == std::end(MIME_ARR) ? MimeUtils::GetBinaryMime() : found->mime;
}

} // namespace Varnu::PluginNS
