#pragma once

#include <set>
#include <string>
#include <string_view>

namespace Quote {

// See EMailHtmlLib.h.
struct CleanMail {
    std::string body;
    std::string plainText;
    std::string summary;
    std::set<std::string> contentIds;
    std::string cloudFiles;
};

// Any thread.
CleanMail ProcessMail(std::string_view html, int mailId);

} // namespace Quote
