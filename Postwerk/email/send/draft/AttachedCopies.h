#pragma once

#include "Postwerk/email/send/draft/DraftAttachmentInfo.h"

namespace Varnu::PluginNS {

// The copies of attached files that take a moment. Until one is made, the mail names the original. UI thread.
class CAttachedCopies {
public:
    static void Make(const boost::shared_ptr<CDraftAttachmentInfo>& file, const std::string& draftId);
    static bool IsMaking(const draft_attachment_list_t& files); // any of them
    // For a file that was listed before its copy was made.
    static void Follow(CDraftAttachmentInfo& file);
    // Gives them some seconds, and handles events meanwhile.
    static void Await(const draft_attachment_list_t& files);
    // Before the program ends: the same for those that a draft needs.
    static void Finish();
};

} // namespace Varnu::PluginNS
