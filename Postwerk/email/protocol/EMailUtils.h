#pragma once

#include <string>
#include <vector>

namespace Varnu::PluginNS {

// The transfer encodings by their index, which is what part rows store.
extern const std::vector<std::string> kEncodingArray;

namespace EncodingUtils {

int StrConvert(const std::string& name); // upper and lower case are the same; 0 when it is unknown
std::string ConvertToStr(int index);     // the first name when there is no such index

} // namespace EncodingUtils
} // namespace Varnu::PluginNS
