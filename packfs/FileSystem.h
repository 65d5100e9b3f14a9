#pragma once

#include "packfs/FileMetaInfo.h"
#include "packfs/FileSystemReadInfo.h"
#include "packfs/IFileSystem.h"
#include "packfs/PackageFormat.h"

#include <cstdint>
#include <memory>
#include <set>
#include <string>
#include <tuple>
#include <vector>

namespace FSNS {

// A package over any stream. Packages also come from outside: no offset or length in them is believed before
// it is held against the size of the stream.
//
// A change is written so that a process may die at any point: new blocks and records first, then the one slot
// or link that makes them count.
class CFileSystem : public IFileSystem {
public:
    void Close() override;
    bool Read(const char* name, IFileContentItem** out) override;
    bool GetEnum(IFileItemEnum** out) override;
    bool IsExists(const char* name) override;
    bool Add(const char* name, const char* data, std::uint64_t length) override;
    bool Delete(const char* name) override;
    bool AddOrReplaceEx(const char* name, const char* metaName, const char* extInfo, const char* data,
                        std::uint64_t length) override;
    bool Replace(const char* name, const char* metaName, const char* data, std::uint64_t length) override;

protected:
    static bool __IsSlotCount(int slotsPerBlock) { return slotsPerBlock > 0 && slotsPerBlock <= 0xFFFF; }
    bool __CreateOn(std::unique_ptr<IFileStream> stream, int slotsPerBlock);
    bool __OpenOn(std::unique_ptr<IFileStream> stream);
    // Frees what leads beyond the end of the package; false when that can't be done.
    bool __ClearBeyondEnd();
    // Writes this package without its dead bytes to an empty stream. Entries whose record lies outside the
    // package are left behind.
    bool __CopyCompact(IFileStream& target);

private:
    class CFileItemEnum;

    // An occupied slot, ordered as lookups go: by name, then by place in the index.
    struct Entry {
        std::uint64_t slotOffset = 0;
        headerBlockInfo_t slot;
        bool operator<(const Entry& other) const {
            return std::tie(slot.nameCrc, slotOffset) < std::tie(other.slot.nameCrc, other.slotOffset);
        }
    };
    using Index = std::set<Entry>;

    struct Record {
        fileContentHeader_t header;
        std::string metaText;
        CFileMetaInfo meta; // what __Find read from the text
    };

    struct LiveRecord {
        headerBlockInfo_t slot;
        std::uint64_t length;
    };

    // What a damaged record means to a search for the name that its slot is filed under. One without a
    // readable header never ends it.
    enum class Damaged { EndsSearch, IsPassed, IsFound };

    void __Forget();
    void __ForgetIndex();
    bool __LiesInside(std::uint64_t offset, std::uint64_t length) const;
    bool __LiesInRecord(std::uint64_t offset);
    bool __Measure(std::uint64_t record, std::uint64_t& length);
    bool __ListLive(std::vector<LiveRecord>& live);
    std::uint64_t __BlockSize() const;
    bool __ReadIndex();
    bool __AppendBlock();
    // Into the slot of the entry of that name, if it is to be replaced and there is one, or into a free one.
    bool __Write(const CFileMetaInfo& meta, const std::string& record, bool replace);
    bool __HoldsAlready(const Entry& entry, const std::string& record);
    bool __ReadRecord(const Entry& entry, Record& record);
    Index::const_iterator __Find(const std::string& name, Damaged damaged, Record& record);

    std::unique_ptr<IFileStream> m_stream;
    std::uint64_t m_size = 0; // of the stream, after the last change to the index
    fileHeader_t m_header;
    Index m_index;
    std::set<std::uint64_t> m_freeSlots; // their offsets
    std::uint64_t m_lastBlock = 0;       // its offset, 0 while there is no block
    bool m_canGrow = false;              // nothing leads beyond the end
};

} // namespace FSNS
