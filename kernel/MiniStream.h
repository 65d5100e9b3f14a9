#pragma once

#include "kernel/MiniCom.h"

// A readable and writable stream that crosses library boundaries. Seek origins: 0 from the position, 1 from
// the start, 2 back from the end.
struct ZORVAN_API IMiniStream : IMiniComBase {
    virtual int Read(void* buffer, int size) = 0;
    virtual int Write(void* data, int size) = 0;
    virtual void SetSize(int size) = 0;
    virtual int Seek(int origin, int offset) = 0;
    virtual int TellPos() = 0;
    virtual void SetState(int state) = 0;
};

// The whole content of a stream that lies in memory; asked of a stream as "IMemoryContent".
struct ZORVAN_API IMemoryContent : IMiniComBase {
    virtual int GetFileSize() = 0;
    virtual const void* GetData() = 0;
};
