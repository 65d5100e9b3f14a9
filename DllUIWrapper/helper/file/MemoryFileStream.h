#pragma once

#include "kernel/MiniStream.h"

#include <boost/shared_ptr.hpp>

#include <string>

// A byte string as a stream, filled by one party and then read by another. It works on the very string that
// its creator shares with it.
class CMemoryFileStream : public CBaseMiniComImplT<CMemoryFileStream, IMiniStream>,
                          public CBaseMiniComActionImplT<CMemoryFileStream, IMemoryContent> {
public:
    CMemoryFileStream();
    explicit CMemoryFileStream(boost::shared_ptr<std::string> content);
    static CMiniComPointerT<CMemoryFileStream> CreateNew();

    using CBaseMiniComImplT<CMemoryFileStream, IMiniStream>::AddRef;
    using CBaseMiniComImplT<CMemoryFileStream, IMiniStream>::Release;
    using CBaseMiniComImplT<CMemoryFileStream, IMiniStream>::QueryInterface;
    bool InternalQueryInterface(const char* interfaceName, void** out);

    int Read(void* buffer, int size) override;
    int Write(void* data, int size) override;
    void SetSize(int size) override;
    int Seek(int origin, int offset) override;
    int TellPos() override { return m_position; }
    void SetState(int state) override { m_state = state; }

    int GetFileSize() override { return int(m_content->size()); }
    const void* GetData() override { return m_content->empty() ? nullptr : m_content->data(); }

private:
    const boost::shared_ptr<std::string> m_content;
    int m_position = 0;
    int m_state = -1; // kept for the stream's users
};
