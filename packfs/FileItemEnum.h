#pragma once

#include "packfs/FileSystem.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace FSNS {

// Walks the entries by their place in the index, which in a freshly written package is the order of writing.
// A damaged entry shows with empty texts.
class CFileSystem::CFileItemEnum : public IFileItemEnum {
public:
    explicit CFileItemEnum(CFileSystem& package)
        : m_package(package)
        , m_entries(package.m_index.begin(), package.m_index.end()) {
        std::ranges::sort(m_entries, {}, &Entry::slotOffset);
    }

    void Next() override {
        m_meta.reset();
        ++m_at;
    }
    const char* GetFileName() override { return __Meta().name.c_str(); }
    void Release() override { delete this; }
    bool IsEnd() override { return m_at == m_entries.size(); }
    const char* GetMetaName() override { return __Meta().metaName.c_str(); }

private:
    const CFileMetaInfo& __Meta() {
        if (!m_meta) {
            Record record;
            if (!IsEnd() && m_package.__ReadRecord(m_entries[m_at], record))
                record.meta.ParseFromString(record.metaText);
            m_meta = std::move(record.meta);
        }
        return *m_meta;
    }

    CFileSystem& m_package;
    std::vector<Entry> m_entries;
    std::size_t m_at = 0;
    std::optional<CFileMetaInfo> m_meta;
};

} // namespace FSNS
