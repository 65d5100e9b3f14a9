#pragma once

#include "kernel/DataObjects.h"

// A value of a mail record: an object, an array, a text or a number. Read-only, any thread. A missing key or
// a value of another type reads as an empty text, 0 or false; a null key means the value itself. Texts live
// as long as the object that handed them out.
struct ZORVAN_API IDllJsonData : IMiniComBase {
    virtual bool HasItem(const char* key) = 0;
    virtual const char* GetString(const char* key) = 0;
    virtual int GetInt32(const char* key) = 0;
    virtual bool GetList(IDllList** out) = 0; // one IDllJsonData for each element of an array
    virtual bool GetJsonData(const char* key, IDllJsonData** out) = 0;
    virtual int GetStringLen(const char* key) = 0;
    virtual const char* GetStringData(const char* key) = 0; // may hold any bytes
    virtual bool Dump(IDllStringA** out) = 0;
};

// How an operation ended. Both codes are 0 for a success.
struct ZORVAN_API IDllErrorCode : IMiniComBase {
    // What kept the server from being asked, or that it said "not now": asked again later, it may do it.
    virtual int GetCode() = 0;
    virtual int GetResponseCode() = 0; // the server's refusal, which is its last word
    virtual bool GetData(IDllJsonData** out) = 0;
};
