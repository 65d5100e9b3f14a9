#pragma once

#include "packfs/FileSystem.h"

#include <optional>

namespace FSNS {

// A damaged entry shows with empty texts.
class CFileSystem::CFileItemEnum : public IFileItemEnum {
public:
    explicit CFileItemEnum(CFileSystem& package) : m_package(package), m_entry(package.m_index.begin()) {}

    void Next() override {
        m_meta.reset();
        ++m_entry;
    }
    const char* GetFileName() override { return __Meta().name.c_str(); }
    void Release() override { delete this; }
    bool IsEnd() override { return m_entry == m_package.m_index.end(); }
    const char* GetMetaName() override { return __Meta().metaName.c_str(); }

private:
    const CFileMetaInfo& __Meta() {
        if (!m_meta) {
            Record record;
            if (!IsEnd() && m_package.__ReadRecord(*m_entry, record))
                record.meta.ParseFromString(record.metaText);
            m_meta = std::move(record.meta);
        }
        return *m_meta;
    }

    CFileSystem& m_package;
    Index::const_iterator m_entry;
    std::optional<CFileMetaInfo> m_meta;
};

} // namespace FSNS
