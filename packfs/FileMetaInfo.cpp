#include "packfs/FileMetaInfo.h"

#include "platform/json11/Json.h"

CFileMetaInfo::CFileMetaInfo(std::string name, std::string metaName, std::string extInfo)
    : name(std::move(name))
    , metaName(std::move(metaName))
    , extInfo(std::move(extInfo)) {}

std::string CFileMetaInfo::ToString() const {
    return json11::Json(json11::Json::object{{"f", name}, {"t", metaName}, {"x", extInfo}}).dump();
}

bool CFileMetaInfo::ParseFromString(const std::string& text) {
    std::string error;
    const json11::Json json = json11::Json::parse(text, error);
    if (!error.empty())
        return false;
    name = json["f"].string_value();
    metaName = json["t"].string_value();
    extInfo = json["x"].string_value();
    return true;
}
