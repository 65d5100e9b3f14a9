#pragma once

#include "kernel/Export.h"

#include <cstdint>
#include <memory>

// A package is one file that holds named entries, each with its content and two short texts of its writer.
// Its objects count no references: whoever receives one ends it with Release, for which PackagePointer is
// there. One thread at a time uses a package and what it handed out.

struct ZORVAN_API IFileContentItem {
    virtual ~IFileContentItem() = default;
    virtual void Release() = 0;
    virtual int GetLength() = 0;
    virtual const char* GetData() = 0; // null when the content is empty
    virtual const char* GetMetaName() = 0;
    virtual const char* GetMetaExtInfo() = 0;
};

// Walks all entries. Dead once the package is changed or gone. Texts live until Next.
struct ZORVAN_API IFileItemEnum {
    virtual ~IFileItemEnum() = default;
    virtual void Next() = 0;
    virtual const char* GetFileName() = 0;
    virtual void Release() = 0;
    virtual bool IsEnd() = 0;
    virtual const char* GetMetaName() = 0;
};

struct ZORVAN_API IFileSystem {
    virtual ~IFileSystem() = default;
    virtual void Close() = 0; // afterwards the package may only be released
    // An entry stored without a single byte gives true and leaves *out alone.
    virtual bool Read(const char* name, IFileContentItem** out) = 0;
    virtual bool GetEnum(IFileItemEnum** out) = 0;
    virtual bool IsExists(const char* name) = 0;
    virtual bool Add(const char* name, const char* data, std::uint64_t length) = 0;
    virtual void Rebuild() = 0; // drops the dead bytes that deletes leave behind
    virtual bool Delete(const char* name) = 0;
    // Adds one more entry even when the name exists.
    virtual bool AddOrReplaceEx(const char* name, const char* metaName, const char* extInfo, const char* data,
                                std::uint64_t length) = 0;
    // Takes the place of the entry of that name, if there is one. When it fails, the old entry stays.
    virtual bool Replace(const char* name, const char* metaName, const char* data, std::uint64_t length) = 0;
};

struct ZORVAN_API IFileFileSystem {
    virtual ~IFileFileSystem() = default;
    virtual bool Open(const wchar_t* path, bool readOnly) = 0;
    virtual bool Create(const wchar_t* path, int slotsPerBlock) = 0; // empties an existing file
    virtual void Release() = 0;
    // The package itself for "IFileSystem", valid as long as this object; null for any other name.
    virtual IFileSystem* QueryInterface(const char* name) = 0;
    // To read and write. Empties a file that is no package, but none that just can't be opened.
    virtual bool OpenOrCreate(const wchar_t* path, int slotsPerBlock) = 0;
};

struct ZORVAN_API IMemoryFileSystem {
    virtual ~IMemoryFileSystem() = default;
    virtual bool Create(int slotsPerBlock) = 0;
    virtual bool Open(const void* data, int length) = 0;
    virtual void Release() = 0;
    virtual const void* GetResultData() = 0; // null when there is none
    virtual int GetResultLength() = 0;
    virtual IFileSystem* QueryInterface(const char* name) = 0;
};

extern "C" ZORVAN_API IFileFileSystem* CreateFileFileSystem();
extern "C" ZORVAN_API IMemoryFileSystem* CreateMemoryFileSystem();

struct ReleasePackageObject {
    template <class T>
    void operator()(T* object) const {
        object->Release();
    }
};
template <class T>
using PackagePointer = std::unique_ptr<T, ReleasePackageObject>;
