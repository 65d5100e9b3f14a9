#include "CloudFile/sync/StoreAddresses.h"

#include "CloudFile/manager/CloudFileInfoBean.h"
#include "CloudFile/sync/BceAuthentication.h"

#include <boost/algorithm/string.hpp>
#include <boost/date_time/posix_time/posix_time.hpp>

namespace Varnu::StoreAddresses {
namespace {

constexpr std::string_view kScheme = "http://";
constexpr const char* kAuthorization = "?authorization=";

} // namespace

std::string MakePath(const std::vector<std::string>& elements) {
    std::string path;
    for (const std::string& element : elements)
        path += "/" + BceAuthentication::__UriEncode(element);
    return path;
}

std::string Sign(const CloudFileNS::CStoreHost& host, const char* method, const std::string& path,
                 const std::string& query) {
    return GenerateSignature({method, path, query, {{"host", host.GetAuthority()}}}, kLinkSeconds);
}

std::string MakeLink(const std::string& path, const std::string& timestamp) {
    const std::string host = CloudFileNS::CStoreHost::Front().GetAuthority();
    return std::string(kScheme) + host + path + kAuthorization +
           GenerateSignature({"GET", path, "", {{"host", host}}}, timestamp, kLinkSeconds);
}

std::string WithEncodedPath(const std::string& link) {
    const std::size_t begin = link.find('/', kScheme.size()), end = link.rfind(kAuthorization);
    if (end == std::string::npos || begin >= end)
        return link;
    return link.substr(0, begin) +
           BceAuthentication::__UriEncodeExceptSlash(link.substr(begin, end - begin)) + link.substr(end);
}

std::string FormatTime(std::int64_t seconds) {
    return to_iso_extended_string(boost::posix_time::from_time_t(seconds)) + "Z";
}

std::optional<std::int64_t> ParseTime(const std::string& text) {
    try {
        const auto time = boost::posix_time::time_from_string(
            boost::replace_all_copy(boost::erase_all_copy(text, "Z"), "T", " "));
        return time.is_special() ? std::nullopt : std::optional(to_time_t(time));
    } catch (const std::exception&) {
        return std::nullopt;
    }
}

} // namespace Varnu::StoreAddresses
