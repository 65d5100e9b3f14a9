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

// What names a part among those of all mails: "42_1.2".
std::string EMailPartGenerateKey(int mailId, const std::string& partId);
// A part that is an invitation as well as a file is stored twice. This is the file's id, and back.
std::string MakeFilePartId(const std::string& partId);
std::string GetServerPartId(const std::string& partId);

namespace EMailUtils {

// The other way round. False without an underscore; what is no number gives the mail id 0.
bool ParseAttachmentKey(const std::string& key, int& mailId, std::string& partId);

} // namespace EMailUtils
} // namespace Varnu::PluginNS
