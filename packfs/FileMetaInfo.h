#pragma once

#include "kernel/Export.h"

#include <ctime>
#include <string>

// What a package keeps of an entry beside its content, and the text form of it.
class ZORVAN_API CFileMetaInfo {
public:
    CFileMetaInfo() = default;
    CFileMetaInfo(std::string name, std::string metaName, std::string extInfo);
    virtual ~CFileMetaInfo() = default;

    std::string ToString() const;
    bool ParseFromString(const std::string& text); // false, with nothing changed, when it is no JSON

    std::string name;
    std::string metaName;
    std::string extInfo;
    std::time_t time = std::time(nullptr); // when this object was made; not in the text
};
