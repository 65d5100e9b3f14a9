#include "platform/mailwire/account/Download.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "platform/mailwire/imap/Fetch.h"
#include "platform/mailwire/mime/MailReading.h"

#include <glib.h>

#include <chrono>

namespace Mailwire {

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::milliseconds kReportInterval(100);

// Tells of the decoded bytes in steps that add up to the part's size.
class Progress {
public:
    explicit Progress(ICommonProgressCallback* callback) : m_callback(callback) {}

    void OnReceived(std::size_t received) {
        if (Clock::now() - m_lastReport >= kReportInterval)
            Report(received / 4 * 3); // most attachments are base64; the last report makes up for it
    }
    void Finish(std::size_t size) { Report(size); }

private:
    void Report(std::size_t total) {
        if (!m_callback || total <= m_reported)
            return;
        Varnu::GuardedCall([&] { m_callback->OnProgress(total - m_reported); });
        m_reported = total;
        m_lastReport = Clock::now();
    }

    const CMiniComPointerT<ICommonProgressCallback> m_callback;
    std::size_t m_reported = 0;
    Clock::time_point m_lastReport = Clock::now();
};

} // namespace

std::string DownloadPart(Session& session, const DownloadRequest& request) {
    Progress progress(request.progress.Get());
    const FetchedPart part =
        FetchPart(session, request.uid, request.partId,
                  [&](std::size_t received, std::size_t) { progress.OnReceived(received); });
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
