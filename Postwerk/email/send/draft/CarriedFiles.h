#pragma once

#include "Postwerk/email/send/draft/DraftAttachmentInfo.h"

namespace Varnu::PluginNS {

class CEMailInfo;

// The attachments of a stored mail, without the pictures in its text, as files of a draft. UI thread.
draft_attachment_list_t CarriedFiles(CEMailInfo& mail, const std::string& draftId = {});

} // namespace Varnu::PluginNS
