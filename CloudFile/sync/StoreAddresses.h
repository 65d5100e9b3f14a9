#pragma once

#include "CloudFile/StoreSettings.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// How objects are named in requests and in links. Any thread.
namespace Varnu::StoreAddresses {

// Encoded, so that no element can change the request, or be more than one element.
std::string MakePath(const std::vector<std::string>& elements);
// The value of a request's line "Authorization:".
std::string Sign(const CloudFileNS::CStoreHost& host, const char* method, const std::string& path,
                 const std::string& query = {});
// An address from which anybody can fetch the object, for kLinkSeconds from that time on.
std::string MakeLink(const std::string& path, const std::string& timestamp);
// For links of older record files, whose paths weren't encoded.
std::string WithEncodedPath(const std::string& link);

// Between seconds since 1970 and "2016-03-05T09:07:02Z".
std::string FormatTime(std::int64_t seconds);
std::optional<std::int64_t> ParseTime(const std::string& text);

} // namespace Varnu::StoreAddresses
