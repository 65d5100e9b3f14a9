#include "platform/mailwire/account/Download.h"

#include "platform/mailwire/account/Progress.h"
#include "platform/mailwire/imap/Fetch.h"
#include "platform/mailwire/mime/MailReading.h"

#include <glib.h>

namespace Mailwire {

std::string DownloadPart(Session& session, const DownloadRequest& request) {
    Progress progress(request.progress.Get());
    const FetchedPart part =
        FetchPart(session, request.uid, request.partId, [&](std::size_t received, std::size_t) {
            // Most attachments are base64; the last report makes up for the others.
            progress.Reach(received / 4 * 3);
        });
    std::string bytes = DecodeTransfer(part.bytes, part.encoding);
    progress.Finish(bytes.size());
    const bool isText = !request.isAttachment || g_ascii_strcasecmp(part.type.c_str(), "text/calendar") == 0;
    return isText && !request.charset.empty() ? ToUtf8(bytes, request.charset) : bytes;
}

Result DownloadFailure(Result result) {
    if (result.code != 0)
        return result;
    json11::Json::object detail = result.detail.object_items();
    detail["msg"] = result.detail["info"]["status"];
    return {static_cast<int>(Fault::Download), result.response, detail};
}

} // namespace Mailwire
