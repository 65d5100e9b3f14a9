#pragma once

#include "kernel/DataObjects.h"

// Stands between texts of one mail that were written apart, each of which is a page of its own.
constexpr char kNextPage[] = "\x1e\x1c\x1e";

// The class of the element around a letter that this program sends. What it quotes there is marked as a
// quote, so nothing else of it is taken for one.
constexpr char kOwnLetter[] = "zrv-letter";

// Cleans the HTML of one received mail, and finds its quote and its texts. This is the only place where such
// HTML is cleaned. UTF-8; one thread at a time for each object. Created by the id "com.tulvardo.email.quote".
struct ZORVAN_API IEMailHtmlLib : IMiniComBase {
    virtual void SetSource(const char* html, int length) = 0;
    virtual void SetFirstOption(int) = 0;  // ignored
    virtual void SetSecondOption(int) = 0; // ignored
    virtual void SetMailId(const char* decimal) = 0;
    virtual void Process() = 0;

    // The texts live as long as the object. The body is one <div class="zorvan-mail zorvan-mail-ID">, in
    // which "cid:X" has become "cid:ID.X" and the top nodes of the quote have the attribute data-quoted.
    virtual const char* GetBody() = 0;
    virtual const char* GetPlainText() = 0;
    // On one line and without the quote; a single blank for a mail without words.
    virtual const char* GetSummary() = 0;
    virtual void GetContentIds(IDllList** out) = 0; // of IDllStringA: each X
    // A JSON list of the cloud files that the mail announces; `out` is left alone when there are none.
    virtual void GetCloudFiles(int, IDllStringA** out) = 0;
};
