#pragma once

#include "kernel/MiniCom.h"

// Told how a transfer goes, on the client's own thread. Implemented by the consumer.
struct ZORVAN_API IFileClientCallback : IMiniComBase {
    // The transfer has ended: 1 no connection, 3 receiving failed or the server closed, 4 sending failed, 16
    // an answer that makes no sense, 17 no connection in time, 18 no answer in time, 19 an acknowledgement
    // that can't be read.
    virtual void OnError(int code) = 0;
    // The transfer has ended well. A download gives the file, valid during the call only; an upload gives
    // null and 0.
    virtual void OnFinish(const char* data, int length) = 0;
    // Uploads count parts of 4096 bytes that the server has acknowledged, downloads count bytes.
    virtual void OnProgress(unsigned int total, unsigned int done) = 0;
};

// Files that are uploaded together.
struct ZORVAN_API IFileBatchInfo : IMiniComBase {
    virtual void AddFile(const char* name, const char* content, int contentLength) = 0;
};

// Component "com.varnu.fileclient": uploads to and downloads from file servers, side by side. An address is
// "host:port". What starts a transfer copies its arguments and returns the transfer's id, or 0 when it can't
// be started. A download may have up to 16 MiB.
struct ZORVAN_API ISimpleFileClient : IMiniComBase {
    virtual void Start() = 0; // transfers wait until then
    virtual int Upload(const char* address, const char* fileKey, const char* owner, const char* content,
                       int contentLength, IFileClientCallback* callback) = 0;
    virtual int Download(const char* address, const char* fileKey, const char* owner,
                         IFileClientCallback* callback) = 0;
    // Nothing more comes from the server. The callback may still be told 17 or 18 when that time is up.
    virtual void CancelDownload(int taskId) = 0;
    virtual void CancelUpload(int taskId) = 0; // of one file or of a batch
    // For good, and without a word to the callbacks. Not to be called by a callback.
    virtual void Stop() = 0;
    // Takes no reference on the callback: the caller keeps it until the batch has ended.
    virtual int UploadBatch(const char* address, const char* owner, IFileBatchInfo* batch,
                            IFileClientCallback* callback) = 0;
    virtual IFileBatchInfo* CreateBatchInfo() = 0; // without a reference: store it in an owning pointer
};
