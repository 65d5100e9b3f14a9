/*
 * Builds attachment records and drafts for the send tests. A draft from Make is already marked
 * ready, so a test adds its files with SetAttachmentList before it hands the draft on.
 */
#pragma once

#include "Postwerk/email/send/draft/EMailDraftManager.h"

// Drafts as the compose window leaves them.
namespace Drafts {

using namespace Varnu::PluginNS;

inline boost::shared_ptr<CDraftAttachmentInfo> File(const std::string& path, const std::string& cid,
                                                    bool isAttachment = true) {
    EMailNS::DraftAttachmentBean row;
    row.cid = cid;
    row.fullPath = path;
    // A path without a slash is its own name: rfind gives npos, and npos + 1 wraps round to 0.
    row.filename = path.substr(path.rfind('/') + 1);
    row.bAttachment = isAttachment;
    return CDraftAttachmentInfo::CreateNew(row);
}

inline draft_ptr Make(const boost::shared_ptr<Varnu::CEMailContext>& context, const std::string& from,
                      const std::vector<std::string>& to, const std::string& subject) {
    const auto draft = EMailNS::CEMailDraftManager::Of(context)->CreateOrGet(CEMailDraftItemInfo::NewId());
    draft->SetFrom(from);
    draft->SetTo(CDraftAddressMetaInfoList::CreateByAddrList(to));
    draft->SetSubject(subject);
    draft->SetSendingContent("<p>Text</p>");
    draft->SetReady(true);
    return draft;
}

} // namespace Drafts
