#pragma once

#include "packfs/FileMetaInfo.h"
#include "packfs/IFileSystem.h"

#include <string>

namespace FSNS {

class CFileContentItem : public IFileContentItem {
public:
    CFileContentItem(CFileMetaInfo meta, std::string content)
        : m_meta(std::move(meta))
        , m_content(std::move(content)) {}

    void Release() override { delete this; }
    int GetLength() override { return static_cast<int>(m_content.size()); }
    const char* GetData() override { return m_content.empty() ? nullptr : m_content.data(); }
    const char* GetMetaName() override { return m_meta.metaName.c_str(); }
    const char* GetMetaExtInfo() override { return m_meta.extInfo.c_str(); }

private:
    CFileMetaInfo m_meta;
    std::string m_content;
};

} // namespace FSNS
