#pragma once

#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"
#include "Postwerk/email/sync/connection/ResultCallback.h"

// What both kinds of send operation tell the person. UI thread.
namespace Varnu::PluginNS {

struct send_record_t;

// The text of this id with its "%1%" filled in.
std::wstring TextWith(const char* textId, const std::wstring& value);

void AnnounceSending(const CEMailDraftItemInfo& draft);
std::wstring TellUnsent(const CEMailDraftItemInfo& draft, bool isUnsure = false);
// In a window, which names the account where there are several.
void ShowUnsent(CEMailDraftItemInfo& draft, const std::wstring& details, bool isUnsure = false);
// Why a send has failed, in the person's language where we have the words.
std::wstring DescribeFailure(IEMailErrorInfoWrapper& error);
// If the server has refused the password, the person is asked for another. An OAuth account sees to its token
// itself.
void AskForPasswordIfRefused(const boost::shared_ptr<CEMailContext>& context, IEMailErrorInfoWrapper& error);

enum class unsent_t {
    failed,           // it waits for the person
    waiting,          // for the server, and goes by itself
    put_off,          // the same for a day of tries, as the server has said "not now" or the line broke
    without_password, // the same, for the right one
    may_be_sent,      // only the person can tell
};
unsent_t WhatNext(IEMailErrorInfoWrapper& error, bool isHandedOver, const send_record_t& mail);
// Marks the stored draft, and tells which mail was not sent, why, and where it lies. A mail that waits is
// told of once.
void ReportUnsent(CEMailDraftItemInfo& draft, unsent_t next, const std::wstring& reason);

} // namespace Varnu::PluginNS
