#include "platform/mailwire/mime/PartHeader.h"

#include "platform/mailwire/mime/MailReading.h"

namespace Mailwire {

using json11::Json;

Json PartHeader::ToRecord() const {
    const auto add = [](Json::object& object, const char* key, const std::string& value) {
        if (!value.empty())
            object.emplace(key, ToValidUtf8(value));
    };
    Json::object contentType;
    add(contentType, "mime", type);
    add(contentType, "charset", charset);
    add(contentType, "name", name);
    Json::object header;
    header.emplace("content-type", std::move(contentType));
    add(header, "partid", id);
    add(header, "content-id", contentId);
    if (length)
        header.emplace("length", static_cast<int>(*length));
    if (hasDisposition) {
        Json::object disposition;
        add(disposition, "filename", fileName);
        header.emplace("content-disposition", std::move(disposition));
        header.emplace("content-disposition.inline", isInline ? 1 : 0);
    }
    if (!encoding.empty()) {
        Json::object transfer;
        add(transfer, "encoding", encoding);
        header.emplace("content-transfer-encoding", std::move(transfer));
    }
    return header;
}

std::string ChildId(const std::string& parentId, int number) {
    return parentId.empty() ? std::to_string(number) : parentId + "." + std::to_string(number);
}

} // namespace Mailwire
