#pragma once

#include "platform/mailwire/Callbacks.h"
#include "platform/mailwire/record/Result.h"

namespace Mailwire {

class Session;

struct DownloadRequest {
    uint32_t uid = 0;
    std::string partId;
    std::string charset; // of a text that shall become UTF-8
    bool isAttachment = false;
    CMiniComPointerT<ICommonProgressCallback> progress;
};

// The content of a mail's part in the open folder, free of its transfer encoding.
std::string DownloadPart(Session& session, const DownloadRequest& request);

// Receivers of a download look at the transport code alone and would store an empty text after a refusal.
Result DownloadFailure(Result result);

} // namespace Mailwire
