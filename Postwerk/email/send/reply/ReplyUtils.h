#pragma once

#include "Postwerk/email/send/draft/DraftAttachmentInfo.h"

#include <string>
#include <string_view>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {
class CDraftAddressMetaInfoList;
class CEMailDraftItemInfo;
class CEMailHeader;
class CEMailInfo;
} // namespace Varnu::PluginNS

// What quick replies and compose windows both put into a mail. UI thread.
namespace Varnu::PluginNS::ReplyUtils {

// Stands for the references of a mail that a link has begun, and isn't sent. Whom such a link names, the
// person hasn't chosen: neither a friend nor known by any name.
inline constexpr const char* kBegunByLink = "zorvanlink";

std::string GetSender(CEMailContext& context);    // Name<address>, or the address alone
std::string GetSignature(CEMailContext& context); // empty when the account uses none
// The answered mail's references and its own id, between ";". It stands last, as programs expect it that show
// an answer below what it answers.
std::string ListReferences(CEMailInfo& answered);
// The same references with a mark, for the one copy that stands for a mail of which each recipient has got
// their own. Only they tell that in the server's Sent folder, and so on every device.
std::string MarkAsIndividual(const std::string& references, const std::string& draftId);
// Whether the references are those of an answer to such a mail, whose recipients don't know of one another.
bool AnswersIndividual(const std::string& references);
// The mail's text without the name of a recipient in front, if it was sent individually. What the server has
// filed of it greets one of them.
std::string GreetAll(CEMailInfo& mail, std::string html);
// The text that was typed into a quick reply, of the whole page that it became.
std::string_view TypedInto(std::string_view page);
// By its first letter, as the editor does it (see edit.js/7-content.js).
bool ReadsFromRight(std::string_view html);
// The sender of the answered mail may have called its other recipients anything. Of a long list, the person
// sees only the first names.
void DropNamesOutOfSight(const boost::shared_ptr<CEMailContext>& context, CDraftAddressMetaInfoList& list);
// For sending: the field shows the addresses of a friend who has two, but both go by the friend's name.
void NameFriends(CEMailDraftItemInfo& answer);
// Lets the pictures of a signature travel with the mail, in place of the addresses of the person's own files.
std::string TakePictures(const std::string& signature, draft_attachment_list_t& pictures);

} // namespace Varnu::PluginNS::ReplyUtils
