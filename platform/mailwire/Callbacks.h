#pragma once

#include "platform/mailwire/Records.h"

// What the mail layer calls. Every call comes on one of its own threads; the layer takes the first reference
// to an object and drops it after the last call.

struct ZORVAN_API ICommonSyncCallback : IMiniComBase {
    virtual void OnSync(IDllErrorCode* error) = 0; // once, also after a stop; error is never null
};

struct ZORVAN_API ICommonSyncBinaryCallback : IMiniComBase {
    virtual void OnSync(IDllErrorCode* error, IDllBuffer* data) = 0; // once, also after a stop
};

struct ZORVAN_API ICommonProgressCallback : IMiniComBase {
    virtual void OnProgress(unsigned long bytes) = 0; // bytes since the last call
};

struct ZORVAN_API IEMailAuthCb : IMiniComBase {
    virtual void OnAuthError(IDllErrorCode* error) = 0;
    virtual void OnAuthed() = 0;
    // This server ("host:port") has kept a line secure that began in clear. Comes before OnAuthed, or before
    // the answer for a mail that was sent.
    virtual void OnSecureLine(const char* server) = 0;
};

struct ZORVAN_API IEMailCheckCallback : IMiniComBase {
    virtual void OnEmailChanged() = 0;
};

// Takes the answer to one batch of UIDs, from any thread. Released without an answer, the batch is offered
// once more.
struct ZORVAN_API IFolderSyncResponse : IMiniComBase {
    virtual void Answer(const unsigned* toFetch, int toFetchCount, const unsigned* known, int knownCount) = 0;
};

// Decides what a folder's synchronisation fetches and takes what it brings. Called from one thread at a time.
struct ZORVAN_API IFolderSyncPolicy : IMiniComBase {
    virtual void DoFilter(const unsigned* uids, int count, IFolderSyncResponse* response) = 0;
    virtual void OnSyncFinished(int code) = 0;
    virtual void DoWithHeaderList(IDllJsonData* mails) = 0;
    // Flag records, or one object with the folder's "uidvalidity": the next batch is the newest, and tells
    // nothing of mails from "uidnext" on, which may have come since, unless that is 0. With "gone" it lists
    // UIDs that the server has no more.
    virtual void DoWithFlagList(IDllJsonData* flags) = 0;
    virtual bool IsContinue(IDllJsonData* progress) = 0;
    virtual void DoWhenError(IDllErrorCode* error) = 0;
};
