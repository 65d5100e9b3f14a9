#pragma once

#include "kernel/MiniCom.h"

struct IMiniStream;

inline constexpr const char* kHttpDownloaderId = "com.zorvan.lib.webwire.download";

// Called on the downloader's thread. Each request ends with exactly one of the first two, unless it is
// cancelled or the downloader is shut down.
struct ZORVAN_API IHttpDownloadCallback : IMiniComBase {
    virtual void
    OnDownloadError(int code) = 0;         // the HTTP status from 400 on, or another trouble from 1000 on
    virtual void OnDownloadFinished() = 0; // the stream holds the whole body
    virtual void OnDownloadStart() {}
    virtual void OnDownloadProgress(int /*received*/, int /*total*/) {}
};

// Fetches small files from addresses that strangers choose: by http and https only, from no address of this
// computer or a private network, within 2 MB and 20 seconds. Any thread.
struct ZORVAN_API IHttpDownloader : IMiniComBase {
    virtual void Start() = 0;
    virtual void* Get(const char* url, IMiniStream* out,
                      IHttpDownloadCallback* callback) = 0; // returns at once
    virtual void Cancel(void* request) = 0;
    virtual void Shutdown() = 0; // no callback comes after it; not from within one
    virtual void SetProxyInfo(const char* address, void* reserved, int port) = 0; // an empty one: none
};
