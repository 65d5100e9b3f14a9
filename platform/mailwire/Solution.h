#pragma once

#include "platform/mailwire/Sender.h"

// The mail servers of one account. Every operation may be called from any thread and returns at once; results
// come through the callbacks.

struct ZORVAN_API IEMailFolderSync : IMiniComBase { // releasing it ends the synchronisation
    virtual void Start() = 0;                       // and again: brings what has changed since
    virtual void SetSyncCount(int count) = 0;       // before Start: only the newest mails, at least this many
    virtual void SyncToIndex(int index) = 0;        // go on until this many mails are covered
};

struct ZORVAN_API IEMailLib : IMiniComBase {
    virtual void Login(ICommonSyncCallback* callback) = 0;
    virtual void CreateSyncFolder(const char* folder, IFolderSyncPolicy* policy, IEMailFolderSync** out) = 0;
    virtual void ListFolder(ICommonSyncCallback* callback) = 0;
    virtual void Download(const char* folder, unsigned uid, const char* partId, const char* encoding,
                          const char* charset, ICommonSyncBinaryCallback* callback,
                          ICommonProgressCallback* progress, bool attachment) = 0;
    virtual void CreateFolder(const char* name, ICommonSyncCallback* callback) = 0;
    virtual void DeleteFolder(const char* name, ICommonSyncCallback* callback) = 0;
    virtual void RenameFolder(const char* from, const char* to, ICommonSyncCallback* callback) = 0;
    virtual void DeleteEMail(const char* folder, const unsigned* uids, int count,
                             ICommonSyncCallback* callback) = 0;
    // Copying and moving answer with where the mails lie now, where the server tells: "uidvalidity" of the
    // target, and the lists "from" and "to" with the UIDs, in the same order.
    virtual void CopyEMailTo(const char* from, const char* to, const unsigned* uids, int count,
                             ICommonSyncCallback* callback) = 0;
    virtual void MoveEMailTo(const char* from, const char* to, const unsigned* uids, int count,
                             ICommonSyncCallback* callback) = 0;
    // Operation 1 adds, 2 removes. The data lists as "gone" the UIDs that the folder holds no longer, if any.
    virtual void DoEMailFlag(const char* folder, const unsigned* uids, int count, int operation, int flag,
                             ICommonSyncCallback* callback) = 0;
    virtual void AppendMessage(const char* folder, const void* message, int length,
                               ICommonSyncCallback* callback) = 0;
    virtual void GetRawEMail(const char* folder, unsigned uid, ICommonSyncCallback* callback) = 0;
    virtual void CountEMail(const char* folder,
                            ICommonSyncCallback* callback) = 0; // the data has "count" and "uidnext"
    virtual void Stop() = 0; // ends this client's requests, not the synchronisations
    // The UID validity of the mails that the program has kept from an earlier run. Until a synchronisation
    // has reported another, commands for the folder's mails are refused unless the server still has this one.
    virtual void SetUidValidity(const char* folder, unsigned validity) = 0;
    // The data has "known": 1 when the folder holds a mail with this Message-ID, and to this recipient unless
    // that is empty.
    virtual void FindEMail(const char* folder, const char* messageId, const char* recipient,
                           ICommonSyncCallback* callback) = 0;
    // What was told of these mails may have passed the program by: the next comparison of the folder tells it
    // again.
    virtual void TellAgain(const char* folder, const unsigned* uids, int count) = 0;
    // The data lists mail records of those that are there: "uid", "serverdate" and a "header" with its
    // Message-ID and subject.
    virtual void IdentifyEMail(const char* folder, const unsigned* uids, int count,
                               ICommonSyncCallback* callback) = 0;
};

struct ZORVAN_API IEMailChecker : IMiniComBase {
    virtual void SetCallback(IEMailCheckCallback* callback) = 0;
    virtual void Stop() = 0;
    virtual void Start() = 0;
};

// Created by the id "com.zorvan.email.solution".
struct ZORVAN_API IEMailSolution : IMiniComBase {
    virtual void SetConfig(const char* json) = 0;
    virtual void SetAuthCallback(IEMailAuthCb* callback) = 0;
    virtual void GetMailLib(IEMailLib** out) = 0;
    virtual void CreateSender(IEMailSenderLib** out) = 0;
    virtual void Start() = 0;
    virtual void Stop() = 0;
    virtual void CreateChecker(IEMailChecker** out) = 0;
    virtual void Reconnect() = 0;
    // What OnSecureLine has told in an earlier run: this server gets no password in clear. Before SetConfig.
    virtual void ExpectSecureLine(const char* server) = 0;
};
