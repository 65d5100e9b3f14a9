#pragma once

#include "platform/mailwire/account/Reply.h"
#include "platform/mailwire/account/sync/KnownFolder.h"
#include "platform/mailwire/account/sync/Progress.h"

namespace Mailwire {

struct DownloadRequest {
    KnownFolder folder;
    uint32_t uid = 0;
    std::string partId;
    std::string charset; // of a text that shall become UTF-8
    bool isAttachment = false;
    std::shared_ptr<Progress> progress; // goes on when the download is repeated
};

// Answers with the content of a mail's part, free of its transfer encoding. After a text that was not in
// stock, those that will be asked for next are fetched.
void DownloadPart(Session& session, const DownloadRequest& request, TextStock& stock, Reply& reply);

// The whole mail as the server keeps it.
std::string DownloadMessage(Session& session, const KnownFolder& folder, uint32_t uid);

// Receivers of a download look at the transport code alone and would store an empty text after a refusal.
Result DownloadFailure(Result result);

} // namespace Mailwire
