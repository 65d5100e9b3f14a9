#pragma once

#include "platform/mailwire/Callbacks.h"

// The host in the message ids that the program gives to its own mail, by which it knows them again.
inline constexpr char kMailIdHost[] = "zorvan.local";

// Told that a mail is about to be handed over: the server has all of it but the last byte. If the connection
// breaks after that, nobody can say whether the mail is delivered.
struct ZORVAN_API ISendHandover : IMiniComBase {
    // On a thread of the mail layer, which waits for it. False keeps the last byte back, and so the mail.
    virtual bool OnHandover() = 0;
};

// An outgoing mail, filled by one thread. Texts are UTF-8.
struct ZORVAN_API ISenderEMail : IMiniComBase {
    virtual void SetFrom(const char* name, const char* address) = 0;
    virtual void AddTo(const char* name, const char* address) = 0;
    virtual void AddCc(const char* name, const char* address) = 0;
    virtual void AddBcc(const char* name, const char* address) = 0;
    virtual void SetSubject(const char* subject) = 0;
    virtual void SetBody(const char* html) = 0;
    virtual void AddInlinePart(const char* cid, const char* type, const char* fileName, const void* data,
                               int length) = 0;
    virtual void AddAttachment(const char* type, const char* fileName, const void* data, int length) = 0;
    virtual void SetReferences(const char* references) = 0; // joined by ";"
    virtual void SetMessageId(const char* id) = 0;
    virtual void SetDate(int seconds) = 0;
    virtual void AddCalendarPart(const char* type, const void* data, int length) = 0;
    virtual bool GetMessage(IDllBuffer** out) = 0; // the whole mail, with its Bcc header
    virtual void SetHandover(ISendHandover* handover) = 0;
};

struct ZORVAN_API IEMailSenderLib : IMiniComBase {
    virtual void Send(ISenderEMail* mail, ICommonSyncCallback* callback,
                      ICommonProgressCallback* progress) = 0;
    virtual void CreateSenderEMail(ISenderEMail** out) = 0;
};
