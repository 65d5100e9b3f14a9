#include "platform/mailwire/mime/PartHeader.h"

namespace Mailwire {

using json11::Json;

Json PartHeader::ToRecord() const {
    Json::object contentType{{"mime", type}};
    if (!charset.empty())
        contentType["charset"] = charset;
    if (!name.empty())
        contentType["name"] = name;
    Json::object header{{"content-type", contentType}};
    if (!id.empty())
        header["partid"] = id;
    if (length)
        header["length"] = static_cast<int>(*length);
    if (hasDisposition) {
        header["content-disposition"] =
            fileName.empty() ? Json::object{} : Json::object{{"filename", fileName}};
        header["content-disposition.inline"] = isInline ? 1 : 0;
    }
    if (!encoding.empty())
        header["content-transfer-encoding"] = Json::object{{"encoding", encoding}};
    if (!contentId.empty())
        header["content-id"] = contentId;
    return header;
}

std::string ChildId(const std::string& parentId, int number) {
    return parentId.empty() ? std::to_string(number) : parentId + "." + std::to_string(number);
}

} // namespace Mailwire
