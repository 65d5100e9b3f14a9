#pragma once

#include "Postwerk/email/model/Forward.h"
#include "platform/json11/Json.h"

#include <string>

namespace Varnu {
class CEMailContext;
}

// Mails as the reading pages get them. UI thread.
namespace Varnu::UI::MailJson {

// What is not stored yet of them is asked for; their sessions tell the pages of its arrival. Of a text of
// many megabytes the pages get the beginning, unless they want it whole.
json11::Json::array ConvertEmailList(const boost::shared_ptr<CEMailContext>& context,
                                     const PluginNS::email_list_t& mails, bool withWholeTexts = false);
json11::Json ConvertAttachment(const PluginNS::CEMailAttachmentPartInfo& part);
// A folder as it is named above the mails that lie in it.
std::string LabelName(const PluginNS::CEMailFolder& folder);

} // namespace Varnu::UI::MailJson
