#include "packfs/MemoryFileSystem.h"

#include <string_view>

namespace FSNS {

bool CMemoryFileSystem::Create(int slotsPerBlock) {
    auto bytes = std::make_unique<CMemoryStream>();
    m_bytes = bytes.get();
    if (!__IsSlotCount(slotsPerBlock) || !__CreateOn(std::move(bytes), slotsPerBlock))
        m_bytes = nullptr;
    return m_bytes != nullptr;
}

bool CMemoryFileSystem::Open(const void* data, int length) {
    auto bytes = std::make_unique<CMemoryStream>();
    if (length > 0)
        bytes->Open(data, length);
    m_bytes = bytes.get();
    if (!__OpenOn(std::move(bytes)))
        m_bytes = nullptr;
    return m_bytes != nullptr;
}

IFileSystem* CMemoryFileSystem::QueryInterface(const char* name) {
    return name && std::string_view(name) == "IFileSystem" ? this : nullptr;
}

void CMemoryFileSystem::Rebuild() {
    CMemoryStream compact;
    if (m_bytes && __CopyCompact(compact))
        Open(compact.GetData(), static_cast<int>(compact.GetSize()));
}

} // namespace FSNS

IMemoryFileSystem* CreateMemoryFileSystem() {
    return new FSNS::CMemoryFileSystem;
}
