#include "packfs/FileSystem.h"

#include "packfs/FileContentItem.h"
#include "packfs/FileItemEnum.h"
#include "packfs/ZLibStreamUtils.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cstring>
#include <iterator>
#include <string_view>
#include <vector>
#include <zlib.h>

namespace FSNS {

namespace {

std::string Text(const char* text) {
    return text ? text : "";
}

std::uint32_t NameCrc(const std::string& name) {
    const auto* bytes = reinterpret_cast<const Bytef*>(name.c_str());
    return static_cast<std::uint32_t>(crc32_z(0, bytes, name.size() + 1)); // the NUL counts
}

// Every reader goes by the record, so this rule only binds what we write.
bool IsZippedName(const std::string& name) {
    static constexpr std::array<std::string_view, 6> kZipped{".png", ".jpg", ".zip", ".7z", ".gif", ".rar"};
    const std::size_t dot = name.rfind('.');
    return dot == std::string::npos ||
           std::ranges::find(kZipped, std::string_view(name).substr(dot)) != kZipped.end();
}

// A whole record as it is stored; empty when the content is too long or can't be compressed.
std::string MakeRecord(const CFileMetaInfo& meta, const char* data, std::uint64_t length, bool zip) {
    if (length > INT_MAX)
        return {};
    const std::string metaText = meta.ToString();
    fileContentHeader_t header;
    header.headerSize = static_cast<std::uint32_t>(sizeof header + metaText.size() + 1);
    header.writeTime = static_cast<std::uint32_t>(meta.time);
    header.plainLength = static_cast<std::uint32_t>(length);
    std::string zipped;
    if (zip) {
        CZLibStreamUtils::ZipStream(data, length, zipped);
        if (zipped.empty())
            return {};
        data = zipped.data();
        length = zipped.size();
        header.storage = fileContentHeader_t::kStoredZipped;
    }
    header.storedLength = static_cast<std::uint32_t>(length);

    std::string record(reinterpret_cast<const char*>(&header), sizeof header);
    record.append(metaText.c_str(), metaText.size() + 1);
    return record.append(data, length);
}

bool CopyBytes(IFileStream& from, std::uint64_t fromOffset, IFileStream& to, std::uint64_t toOffset,
               std::uint64_t length) {
    std::vector<char> part(std::min<std::uint64_t>(length, 1 << 16));
    for (std::uint64_t done = 0; done < length; done += part.size()) {
        part.resize(std::min<std::uint64_t>(part.size(), length - done));
        if (!CFileSystemReadInfo(from).ReadBytes(fromOffset + done, part.data(), part.size()) ||
            !CFileSystemReadInfo(to).WriteBytes(toOffset + done, part.data(), part.size()))
            return false;
    }
    return true;
}

} // namespace

void CFileSystem::Close() {
    if (m_stream)
        m_stream->Close();
}

bool CFileSystem::__CreateOn(std::unique_ptr<IFileStream> stream, int slotsPerBlock) {
    __Forget();
    m_header = {};
    m_header.slotsPerBlock = static_cast<std::uint16_t>(slotsPerBlock);
    CFileSystemReadInfo io(*stream);
    if (!io.Write(0, m_header) || !io.Write(sizeof m_header, pwdBlockInfo_t{}))
        return false;
    m_stream = std::move(stream);
    return true;
}

bool CFileSystem::__OpenOn(std::unique_ptr<IFileStream> stream) {
    __Forget();
    if (stream->GetSize() < static_cast<std::int64_t>(kFirstBlockOffset) ||
        !CFileSystemReadInfo(*stream).Read(0, m_header) || m_header.magic != fileHeader_t::kMagic ||
        m_header.slotsPerBlock == 0)
        return false;
    m_stream = std::move(stream);
    __ReadIndex();
    return true;
}

void CFileSystem::__Forget() {
    m_stream.reset();
    __ForgetIndex();
}

void CFileSystem::__ForgetIndex() {
    m_index.clear();
    m_freeSlots.clear();
    m_size = m_lastBlock = 0;
    m_canGrow = false;
}

std::uint64_t CFileSystem::__BlockSize() const {
    return m_header.slotsPerBlock * sizeof(headerBlockInfo_t) + sizeof(std::uint64_t);
}

// Follows the chain until it ends, breaks off, or comes back to bytes that are already part of the index.
// False when a block can't be read.
bool CFileSystem::__ReadIndex() {
    CFileSystemReadInfo io(*m_stream);
    __ForgetIndex();
    m_size = m_stream->GetSize();
    const std::uint64_t blockSize = __BlockSize();
    std::vector<headerBlockInfo_t> slots(m_header.slotsPerBlock);
    std::set<std::uint64_t> blocks;
    for (std::uint64_t block = kFirstBlockOffset; block != 0;) {
        const auto next = blocks.lower_bound(block);
        const bool overlaps = (next != blocks.end() && *next - block < blockSize) ||
                              (next != blocks.begin() && block - *std::prev(next) < blockSize);
        if (block < kFirstBlockOffset || !__LiesInside(block, blockSize) || overlaps)
            break;
        std::uint64_t link;
        if (!io.ReadBytes(block, slots.data(), slots.size() * sizeof slots[0]) ||
            !io.Read(block + blockSize - sizeof link, link))
            return false;
        const bool isLast = link < kFirstBlockOffset || !__LiesInside(link, blockSize);
        const auto leadsToRecord = [&](const headerBlockInfo_t& slot) {
            std::uint64_t length;
            return slot.recordOffset != 0 && __Measure(slot.recordOffset, length) && length > 0;
        };
        if (isLast && std::ranges::none_of(slots, leadsToRecord) && __LiesInRecord(block))
            break;
        for (std::size_t i = 0; i < slots.size(); ++i) {
            const std::uint64_t slotOffset = block + i * sizeof slots[0];
            if (slots[i].recordOffset != 0)
                m_index.insert({slotOffset, slots[i]});
            else
                m_freeSlots.insert(slotOffset);
        }
        blocks.insert(block);
        m_lastBlock = block;
        block = link;
    }
    return true;
}

// As the last block seems to do when a power cut kept the link to it and lost the block, and the package then
// grew over that place.
bool CFileSystem::__LiesInRecord(std::uint64_t offset) {
    std::uint64_t record = 0, length;
    for (const Entry& entry : m_index)
        if (entry.slot.recordOffset <= offset)
            record = std::max(record, entry.slot.recordOffset);
    return record != 0 && __Measure(record, length) && offset - record < length;
}

bool CFileSystem::__LiesInside(std::uint64_t offset, std::uint64_t length) const {
    return offset <= m_size && length <= m_size - offset;
}

bool CFileSystem::__ReadRecord(const Entry& entry, Record& record) {
    CFileSystemReadInfo io(*m_stream);
    const std::uint64_t offset = entry.slot.recordOffset;
    fileContentHeader_t& header = record.header;
    if (!__LiesInside(offset, sizeof header) || !io.Read(offset, header) ||
        header.headerSize < sizeof header || !__LiesInside(offset, header.headerSize))
        return false;
    record.metaText.resize(header.headerSize - sizeof header);
    if (!io.ReadBytes(offset + sizeof header, record.metaText.data(), record.metaText.size()))
        return false;
    record.metaText.resize(std::strlen(record.metaText.c_str()));
    return true;
}

CFileSystem::Index::const_iterator CFileSystem::__Find(const std::string& name, Damaged damaged,
                                                       Record& record) {
    if (!m_stream || m_stream->IsFailed())
        return m_index.end();
    const std::uint32_t crc = NameCrc(name);
    for (auto it = m_index.lower_bound({0, {crc}}); it != m_index.end() && it->slot.nameCrc == crc; ++it) {
        const bool isRead = __ReadRecord(*it, record);
        const bool isDamaged = !isRead || !record.meta.ParseFromString(record.metaText);
        if (isDamaged ? damaged == Damaged::IsFound : record.meta.name == name)
            return it;
        if (isRead && isDamaged && damaged == Damaged::EndsSearch)
            break;
    }
    return m_index.end();
}

bool CFileSystem::Read(const char* name, IFileContentItem** out) {
    Record record;
    const auto found = __Find(Text(name), Damaged::EndsSearch, record);
    if (found == m_index.end())
        return false;
    const fileContentHeader_t& header = record.header;
    if (header.storedLength == 0)
        return true;

    const std::uint64_t offset = found->slot.recordOffset + header.headerSize;
    if (!__LiesInside(offset, header.storedLength))
        return false;
    std::string content(header.storedLength, '\0');
    if (!CFileSystemReadInfo(*m_stream).ReadBytes(offset, content.data(), content.size()))
        return false;
    if (header.storage == fileContentHeader_t::kStoredZipped &&
        !CZLibStreamUtils::UnZipStream(content.data(), content.size(), content,
                                       std::min<std::size_t>(header.plainLength, INT_MAX)))
        return false;
    *out = new CFileContentItem(std::move(record.meta), std::move(content));
    return true;
}

bool CFileSystem::IsExists(const char* name) {
    Record record;
    return __Find(Text(name), Damaged::IsPassed, record) != m_index.end();
}

bool CFileSystem::GetEnum(IFileItemEnum** out) {
    *out = new CFileItemEnum(*this);
    return true;
}

bool CFileSystem::Add(const char* name, const char* data, std::uint64_t length) {
    return AddOrReplaceEx(name, nullptr, nullptr, data, length);
}

bool CFileSystem::AddOrReplaceEx(const char* name, const char* metaName, const char* extInfo,
                                 const char* data, std::uint64_t length) {
    const CFileMetaInfo meta(Text(name), Text(metaName), Text(extInfo));
    return __Write(meta, MakeRecord(meta, data, length, IsZippedName(meta.name)), false);
}

bool CFileSystem::Replace(const char* name, const char* metaName, const char* data, std::uint64_t length) {
    const CFileMetaInfo meta(Text(name), Text(metaName), "");
    // Stored without a single byte, an empty file could not be read back.
    return __Write(meta, MakeRecord(meta, data, length, length == 0 || IsZippedName(meta.name)), true);
}

bool CFileSystem::__Write(const CFileMetaInfo& meta, const std::string& record, bool replace) {
    if (!m_stream || m_stream->IsFailed() || record.empty())
        return false;
    // In a file that shrank meanwhile, the record would lie where older entries still lead. In one that grew,
    // another writer has taken slots that were free.
    const auto size = static_cast<std::uint64_t>(m_stream->GetSize());
    if (size < m_size)
        return false;
    if (size > m_size && !__ReadIndex()) {
        m_size = 0; // the next change reads it again
        return false;
    }
    if (!__ClearBeyondEnd())
        return false;
    // A damaged record would hide the new one, so that is what goes.
    Record found;
    const auto old = replace ? __Find(meta.name, Damaged::IsFound, found) : m_index.end();
    const bool replaces = old != m_index.end();
    if (replaces && __HoldsAlready(*old, record))
        return true;
    if (!replaces && m_freeSlots.empty() && !__AppendBlock())
        return false;

    CFileSystemReadInfo io(*m_stream);
    const headerBlockInfo_t slot{NameCrc(meta.name), 0, static_cast<std::uint64_t>(m_stream->GetSize())};
    const std::uint64_t slotOffset = replaces ? old->slotOffset : *m_freeSlots.begin();
    if (!io.WriteBytes(slot.recordOffset, record.data(), record.size()) || !io.Write(slotOffset, slot))
        return false;
    if (replaces)
        m_index.erase(old);
    m_freeSlots.erase(slotOffset);
    m_index.insert({slotOffset, slot});
    m_size = slot.recordOffset + record.size();
    return true;
}

// Caches store what they fetch, mostly the same again. Written each time, it would fill the package with dead
// bytes. Only the time of writing may differ.
bool CFileSystem::__HoldsAlready(const Entry& entry, const std::string& record) {
    std::string stored(record.size(), '\0');
    if (!__LiesInside(entry.slot.recordOffset, stored.size()) ||
        !CFileSystemReadInfo(*m_stream).ReadBytes(entry.slot.recordOffset, stored.data(), stored.size()))
        return false;
    constexpr std::size_t kTime = offsetof(fileContentHeader_t, writeTime);
    stored.replace(kTime, sizeof(std::uint32_t), record, kTime, sizeof(std::uint32_t));
    return stored == record;
}

// A power cut can keep a slot or a link and lose what it leads to. Once the package grows over that place, it
// would lead into the records there.
bool CFileSystem::__ClearBeyondEnd() {
    if (m_canGrow)
        return true;
    // While another writer is at work, it is his latest entry that seems to lie there.
    if (static_cast<std::uint64_t>(m_stream->GetSize()) != m_size)
        return false;
    CFileSystemReadInfo io(*m_stream);
    if (m_lastBlock != 0) {
        const std::uint64_t linkOffset = m_lastBlock + __BlockSize() - sizeof(std::uint64_t);
        std::uint64_t link;
        if (!io.Read(linkOffset, link) ||
            (!__LiesInside(link, __BlockSize()) && !io.Write(linkOffset, std::uint64_t{0})))
            return false;
    }
    std::vector<Entry> entries(m_index.begin(), m_index.end());
    std::ranges::sort(entries, std::greater(), [](const Entry& entry) { return entry.slot.recordOffset; });
    for (const Entry& entry : entries) {
        std::uint64_t length;
        if (!__Measure(entry.slot.recordOffset, length))
            return false;
        if (length > 0)
            break; // and so are those before it
        if (!io.Write(entry.slotOffset, headerBlockInfo_t{}))
            return false;
        m_index.erase(entry);
        m_freeSlots.insert(entry.slotOffset);
    }
    return m_canGrow = true;
}

// The first block always lies at its fixed place, even when a cut package still holds a part of one there.
bool CFileSystem::__AppendBlock() {
    const std::uint64_t block = m_lastBlock == 0 ? kFirstBlockOffset : m_stream->GetSize();
    const std::vector<char> empty(__BlockSize());
    CFileSystemReadInfo io(*m_stream);
    if (!io.WriteBytes(block, empty.data(), empty.size()))
        return false;
    if (m_lastBlock != 0 && !io.Write(m_lastBlock + __BlockSize() - sizeof block, block))
        return false;
    for (std::uint64_t i = 0; i < m_header.slotsPerBlock; ++i)
        m_freeSlots.insert(block + i * sizeof(headerBlockInfo_t));
    m_lastBlock = block;
    return true;
}

bool CFileSystem::Delete(const char* name) {
    Record record;
    const auto found = __Find(Text(name), Damaged::IsPassed, record);
    if (found == m_index.end() ||
        !CFileSystemReadInfo(*m_stream).Write(found->slotOffset, headerBlockInfo_t{}))
        return false;
    m_freeSlots.insert(found->slotOffset);
    m_index.erase(found);
    return true;
}

// The length of a whole record, 0 for one that isn't. False when it can't be read though it lies inside the
// package.
bool CFileSystem::__Measure(std::uint64_t record, std::uint64_t& length) {
    length = 0;
    fileContentHeader_t header;
    if (!__LiesInside(record, sizeof header))
        return true;
    if (!CFileSystemReadInfo(*m_stream).Read(record, header))
        return false;
    const std::uint64_t whole = std::uint64_t{header.headerSize} + header.storedLength;
    if (header.headerSize >= sizeof header && __LiesInside(record, whole))
        length = whole;
    return true;
}

bool CFileSystem::__ListLive(std::vector<LiveRecord>& live) {
    std::uint64_t total = 0;
    for (const Entry& entry : m_index) {
        std::uint64_t length;
        if (!__Measure(entry.slot.recordOffset, length))
            return false;
        if (length == 0)
            continue;
        live.push_back({entry.slot, length});
        total += length;
    }
    std::ranges::sort(live, {}, [](const LiveRecord& one) { return one.slot.recordOffset; });
    return total <= m_size; // records that overlap could grow without end
}

bool CFileSystem::__CopyCompact(IFileStream& target) {
    std::vector<LiveRecord> live;
    if (!m_stream || m_stream->IsFailed() || !__ListLive(live) ||
        !CopyBytes(*m_stream, 0, target, 0, kFirstBlockOffset))
        return false;
    const std::size_t slotsPerBlock = m_header.slotsPerBlock;
    const std::size_t blocks = (live.size() + slotsPerBlock - 1) / slotsPerBlock;
    std::uint64_t end = kFirstBlockOffset + blocks * __BlockSize();
    std::vector<headerBlockInfo_t> slots(blocks * slotsPerBlock);
    for (std::size_t i = 0; i < live.size(); ++i) {
        if (!CopyBytes(*m_stream, live[i].slot.recordOffset, target, end, live[i].length))
            return false;
        slots[i] = live[i].slot;
        slots[i].recordOffset = end;
        end += live[i].length;
    }

    CFileSystemReadInfo io(target);
    std::uint64_t block = kFirstBlockOffset;
    for (std::size_t i = 0; i < blocks; ++i) {
        const std::uint64_t next = block + __BlockSize(), link = i + 1 < blocks ? next : 0;
        if (!io.WriteBytes(block, &slots[i * slotsPerBlock], slotsPerBlock * sizeof slots[0]) ||
            !io.Write(next - sizeof link, link))
            return false;
        block = next;
    }
    return true;
}

} // namespace FSNS
