#pragma once

#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"
#include "Postwerk/email/sync/connection/ResultCallback.h"

// What both kinds of send operation tell the person. UI thread.
namespace Varnu::PluginNS {

// The text of this id with its "%1%" filled in.
std::wstring TextWith(const char* textId, const std::wstring& value);

void AnnounceSending(const CEMailDraftItemInfo& draft);
// Why a send has failed, in the person's language where we have the words.
std::wstring DescribeFailure(IEMailErrorInfoWrapper& error);
// Opens the password form if the server has refused the password.
void AskForPasswordIfRefused(CEMailContext& context, IEMailErrorInfoWrapper& error);

} // namespace Varnu::PluginNS
