/*
 * Converts transfer encodings between name and index, and builds and takes apart the texts that
 * name a mail part. The latter are simply joined, so taking them apart relies on the first
 * underscore or on the mark at the end.
 */
#include "Postwerk/email/protocol/EMailUtils.h"

#include "DllUIWrapper/helper/AsciiText.h"

#include <algorithm>
#include <charconv>

namespace Varnu::PluginNS {

// Stored indexes refer to this order, so a new name can only go at the end.
const std::vector<std::string> kEncodingArray = {"7bit", "8bit", "binary", "base64", "quoted-printable"};

int EncodingUtils::StrConvert(const std::string& name) {
    const auto found = std::ranges::find(kEncodingArray, AsciiText::Lower(name));
    return found == kEncodingArray.end() ? 0 : static_cast<int>(found - kEncodingArray.begin());
}

std::string EncodingUtils::ConvertToStr(int index) {
    const bool exists = index >= 0 && index < static_cast<int>(kEncodingArray.size());
    return kEncodingArray[exists ? static_cast<std::size_t>(index) : 0];
}

static const std::string kFileMark = "-file";

std::string EMailPartGenerateKey(int mailId, const std::string& partId) {
    return std::to_string(mailId) + "_" + partId;
}

std::string MakeFilePartId(const std::string& partId) {
    return partId + kFileMark;
}

// 1.2-file becomes 1.2, and an id without the mark comes back unchanged.
std::string GetServerPartId(const std::string& partId) {
    return partId.ends_with(kFileMark) ? partId.substr(0, partId.size() - kFileMark.size()) : partId;
}

bool EMailUtils::ParseAttachmentKey(const std::string& key, int& mailId, std::string& partId) {
    const std::size_t underscore = key.find('_');
    if (underscore == std::string::npos)
        return false;
    const char* const end = key.data() + underscore;
    int number = 0;
    // The number has to reach right up to the underscore: 42_1.2 gives 42, while 4x_1 stops at the
    // x and gives 0. One too large for an int leaves 0 as well.
    mailId = std::from_chars(key.data(), end, number).ptr == end ? number : 0;
    partId = key.substr(underscore + 1);
    return true;
}

} // namespace Varnu::PluginNS
