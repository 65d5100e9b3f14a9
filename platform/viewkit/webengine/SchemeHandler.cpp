/*
 * Answers a page's requests for own schemes, either with the text kept by KeepText or with what a
 * factory's handler delivers. MakeHandler finds the factory by scheme; the handler gets a Response
 * and may answer it at once or later, from any thread. The Response brings the outcome to the UI
 * thread, where ReadAll empties the stream and Send replies to the job. ReadNow takes the same
 * path without a job, but counts only an answer that is there when the handler returns.
 */
#include "platform/viewkit/webengine/SchemeHandler.h"

#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/webengine/OwnSchemes.h"
#include "platform/viewkit/webengine/UiThread.h"

#include <QBuffer>
#include <QPointer>
#include <QWebEngineUrlRequestJob>

namespace Viewkit {
namespace {

class BrowserInfo : public CBaseMiniComImplT<BrowserInfo, IBrowserInfo> {
public:
    explicit BrowserInfo(int id) : m_id(id) {}
    int GetBrowserId() override { return m_id; }

private:
    const int m_id;
};

// Runs its function with the outcome of one request, once and on the UI thread. A response that the program
// gives up without a word counts as cancelled: the page would wait for it for ever.
class Response : public CBaseMiniComImplT<Response, IUrlAsyncSchemeHandlerResponse> {
public:
    // The function may own the handler that holds this response. It is moved out when it is used,
    // which ends that circle.
    explicit Response(std::function<void(bool ready)> finish) : m_finish(std::move(finish)) {}
    ~Response() override { Finish(false); }

    void Ready() override { Finish(true); }
    void Cancel() override { Finish(false); }

private:
    // Ready, Cancel and the destructor may meet here from different threads; the exchange lets
    // only the first one through, so the destructor adds nothing after an answer.
    void Finish(bool ready) {
        if (!m_finished.exchange(true))
            OnUiThread([finish = std::move(m_finish), ready] { finish(ready); });
    }

    std::atomic<bool> m_finished{false};
    std::function<void(bool)> m_finish;
};

// Gives nothing if there is no stream. Zero or a negative count ends the reading, and what came
// before it is kept.
QByteArray ReadAll(IUrlAsyncSchemeHandler& handler) {
    CMiniComPointerT<IMiniStream> stream;
    QByteArray content;
    if (!handler.GetStream(stream.Receive()) || !stream)
        return content;
    char part[16384];
    // A stream of 40000 bytes that fills each part comes as 16384, 16384 and 7232.
    for (int count; (count = stream->Read(part, sizeof part)) > 0;)
        content.append(part, count);
    return content;
}

// Empty content counts as not found, so a cancelled request and an empty resource end alike.
void Send(QWebEngineUrlRequestJob* job, QByteArray mimeType, const QByteArray& content) {
    if (content.isEmpty()) {
        job->fail(QWebEngineUrlRequestJob::UrlNotFound);
        return;
    }
    // "text/css" becomes "text/css;charset=utf-8", while a type that already has a parameter stays
    // as it is.
    if (mimeType.startsWith("text/") && !mimeType.contains(';'))
        mimeType += ";charset=utf-8";
    // The job reads from the device after this function has returned, so the buffer has to live
    // until the job is destroyed.
    auto* device = new QBuffer;
    device->setData(content);
    device->open(QIODevice::ReadOnly);
    QObject::connect(job, &QObject::destroyed, device, &QObject::deleteLater);
    job->reply(mimeType, device);
}

} // namespace

// The factories are kept by reference: they must outlive this object, and one added later is found
// too.
SchemeHandler::SchemeHandler(const SchemeFactories& factories, int browserId)
    : m_factories(factories)
    , m_browserId(browserId) {}

QUrl SchemeHandler::KeepText(QByteArray html) {
    static int count = 0;
    m_text = std::move(html);
    m_textAddress = QUrl(QString("%1://page/%2").arg(kTextScheme).arg(++count));
    return m_textAddress;
}

CMiniComPointerT<IUrlAsyncSchemeHandler> SchemeHandler::MakeHandler(const QString& scheme,
                                                                    const char* address) const {
    const auto found = m_factories.find(scheme.toStdString());
    CMiniComPointerT<IUrlAsyncSchemeHandler> handler;
    if (found == m_factories.end())
        return handler;
    const auto factory = found->second;
    const CMiniComPointerT<IBrowserInfo> browser(new BrowserInfo(m_browserId));
    Guarded("URL scheme", [&] {
        // A factory that declines may have set the pointer nevertheless, so it is cleared: callers
        // test nothing but the pointer.
        if (!factory->CreateContentAsyncHandler(browser.Get(), address, handler.Receive()))
            handler.Reset();
    });
    return handler;
}

// Belongs on the UI thread. Elsewhere even an immediate answer would be posted as a task and come
// too late to be seen here.
QByteArray SchemeHandler::ReadNow(const char* address) const {
    const auto handler = MakeHandler(QUrl(address).scheme(), address);
    if (!handler)
        return {};
    bool ready = false;
    QByteArray content;
    Guarded("URL scheme", [&] {
        // Shared with the response, as the handler may keep that and answer when this function has
        // long returned.
        const auto answered = std::make_shared<bool>();
        const CMiniComPointerT<IUrlAsyncSchemeHandlerResponse> response(
            new Response([answered](bool isReady) { *answered = isReady; }));
        handler->OnProcessRequest(response.Get());
        ready = *answered;
        if (ready)
            content = ReadAll(*handler);
    });
    return content;
}

void SchemeHandler::requestStarted(QWebEngineUrlRequestJob* job) {
    const QUrl url = job->requestUrl();
    // An empty initiator means that no page's content asked, as when the program itself loads an
    // address. Otherwise only own pages may ask, so parts of mails and files are refused as well.
    if (const QUrl asker = job->initiator(); !asker.isEmpty() && !IsOwnPage(asker)) {
        job->fail(QWebEngineUrlRequestJob::RequestDenied);
        return;
    }
    if (url == m_textAddress) {
        Send(job, "text/html", m_text);
        return;
    }
    // The address lives only until this call returns.
    const auto handler = MakeHandler(url.scheme(), WrittenAddress(url).toUtf8());
    if (!handler) {
        job->fail(QWebEngineUrlRequestJob::UrlNotFound);
        return;
    }
    // The function holds the handler, so the stream can still be read when the answer comes late.
    // If the handler drops the response unanswered, its destructor cancels it and the job fails.
    const CMiniComPointerT<IUrlAsyncSchemeHandlerResponse> response(
        new Response([handler, job = QPointer(job)](bool ready) {
            if (!job)
                return; // the page has moved on
            QByteArray mimeType, content;
            // After a cancel both stay empty, which makes Send fail the job.
            if (ready)
                Guarded("URL scheme", [&] {
                    content = ReadAll(*handler);
                    mimeType = handler->GetMimeType();
                });
            Send(job, mimeType, content);
        }));
    Guarded("URL scheme", [&] { handler->OnProcessRequest(response.Get()); });
}

} // namespace Viewkit
