#pragma once

#include "kernel/MiniCom.h"

// Strings and collections that cross library boundaries. They are made by CreateCommonData only, carry no
// lock, and are filled by one thread before others read them.

struct ZORVAN_API IDllPlainList : IMiniComBase {
    virtual void Add(void* item) = 0;
    virtual int GetCount() = 0;
    virtual void* GetItem(int index) = 0;
};

struct ZORVAN_API IDllList : IMiniComBase {
    virtual void Add(IMiniComBase* item) = 0;
    virtual int GetCount() = 0;
    virtual bool GetItem(int index, void** out) = 0;
};

struct ZORVAN_API IDllStringA : IMiniComBase {
    virtual const char* GetCString() = 0;
    virtual void Set(const char* text, int length) = 0;
    virtual int GetLength() = 0;
};

struct ZORVAN_API IDllStringW : IMiniComBase {
    virtual const wchar_t* GetCString() = 0;
    virtual void Set(const wchar_t* text, int length) = 0;
    virtual int GetLength() = 0;
};

struct ZORVAN_API IDllBuffer : IMiniComBase {
    virtual const void* GetData() = 0;
    virtual void Set(const void* data, int length) = 0;
    virtual int GetLength() = 0;
};

struct ZORVAN_API IDllStringMap : IMiniComBase {
    virtual bool IsExists(const char* key) = 0;
    virtual bool GetValue(const char* key, IMiniComBase** out) = 0;
    virtual bool GetKeyList(IDllList** out) = 0;
    virtual int GetCount() = 0;
    virtual bool Set(const char* key, IMiniComBase* value) = 0;
    virtual bool Remove(const char* key) = 0;
};

struct ZORVAN_API IDllStringPlainMap : IMiniComBase {
    virtual bool IsExists(const char* key) = 0;
    virtual bool GetValue(const char* key, void** out) = 0;
    virtual bool GetKeyList(IDllList** out) = 0;
    virtual int GetCount() = 0;
    virtual bool Set(const char* key, void* value) = 0;
    virtual bool Remove(const char* key) = 0;
};

// Makes an empty object of the interface with this name, for example "IDllList", or returns null. The caller
// owns the one reference that it carries.
extern "C" ZORVAN_API IMiniComBase* CreateCommonData(const char* interfaceName);
