#pragma once

#include "Postwerk/email/model/Forward.h"
#include "platform/json11/Json.h"

#include <string>

namespace Varnu {
class CEMailContext;
}

// Mails as the reading pages get them. UI thread.
namespace Varnu::UI::MailJson {

// What is not stored yet of them is asked for; their sessions tell the pages of its arrival.
json11::Json::array ConvertEmailList(const boost::shared_ptr<CEMailContext>& context,
                                     const PluginNS::email_list_t& mails);
json11::Json ConvertAttachment(const PluginNS::CEMailAttachmentPartInfo& part);
// A folder as it is named above the mails that lie in it.
std::string LabelName(const PluginNS::CEMailFolder& folder);

} // namespace Varnu::UI::MailJson
