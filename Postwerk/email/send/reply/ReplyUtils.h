#pragma once

#include "Postwerk/email/send/draft/DraftAttachmentInfo.h"

#include <string>
#include <string_view>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {
class CEMailHeader;
}

// What quick replies and compose windows both put into a mail. UI thread.
namespace Varnu::PluginNS::ReplyUtils {

std::string GetSender(CEMailContext& context);    // Name<address>, or the address alone
std::string GetSignature(CEMailContext& context); // empty when the account uses none
// The answered mail's references and its own id, sorted, between ";".
std::string ListReferences(const CEMailHeader& answered);
// The text that was typed into a quick reply, of the whole page that it became.
std::string_view TypedInto(std::string_view page);
// Lets the pictures of a signature travel with the mail, in place of the addresses of the person's own files.
std::string TakePictures(const std::string& signature, draft_attachment_list_t& pictures);

} // namespace Varnu::PluginNS::ReplyUtils
