#include "platform/viewkit/webengine/BrowserPage.h"

#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/webengine/OwnSchemes.h"
#include "platform/viewkit/webengine/UiThread.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QPointer>
#include <QTimer>
#include <QWebEngineNewWindowRequest>
#include <QWebEngineScript>
#include <QWebEngineScriptCollection>
#include <QWebEngineSettings>

#include <atomic>

namespace Viewkit {
namespace {

// The ids of calls differ from page to page, so that a late answer finds no call of the next page. The
// engine's timers stand still in a page whose own scripts are off.
const QString kCallScript = R"((() => {
    const page = Math.random().toString(36).slice(2);
    const waiting = new Map();
    let count = 0;
    const send = (kind, text, answered) => {
        const id = page + ++count;
        if (answered)
            waiting.set(id, answered);
        prompt(kind + id, text);
        return id;
    };
    window.callNative = (text, answered) => { send('call:', text, answered); };
    window.callNative.answer = (id, text) => {
        const answered = waiting.get(id);
        waiting.delete(id);
        if (answered)
            answered(text);
    };
    if (location.protocol === 'editor:') {
        window.setTimeout = (run, delay) => send('timer:', delay || 0, run);
        window.clearTimeout = id => { waiting.delete(id); };
    }
})();)";

const QString kReadyScript = "prompt('ready:', location.href);";

QWebEngineScript Script(const QString& source, quint32 world, QWebEngineScript::InjectionPoint point) {
    QWebEngineScript script;
    script.setSourceCode(source);
    script.setWorldId(world);
    script.setInjectionPoint(point);
    return script;
}

// The way back for one call of a page.
class Reply : public CBaseMiniComImplT<Reply, IJavascriptCallbackAsync> {
public:
    Reply(BrowserPage* page, QString id) : m_page(page), m_id(std::move(id)) {}

    void Answer(IDllStringA* text) override {
        if (m_answered.exchange(true))
            return;
        const QString answer = text ? QString::fromUtf8(text->GetCString(), text->GetLength()) : QString();
        OnUiThread([page = m_page, id = m_id, answer] {
            if (page)
                page->Answer(id, answer);
        });
    }

private:
    const QPointer<BrowserPage> m_page;
    const QString m_id;
    std::atomic<bool> m_answered{false};
};

} // namespace

BrowserPage::BrowserPage(QWebEngineProfile* profile) : QWebEnginePage(profile) {
    settings()->setAttribute(QWebEngineSettings::FocusOnNavigationEnabled, false);
    connect(this, &QWebEnginePage::loadFinished, this, [this](bool ok) {
        if (!std::exchange(m_refused, false) || ok)
            Later([this, ok] { OnLoadFinished(ok); });
    });
    connect(this, &QWebEnginePage::titleChanged, this,
            [this](const QString& title) { Later([this, title] { OnTitleChanged(title); }); });
    connect(this, &QWebEnginePage::newWindowRequested, this, [this](QWebEngineNewWindowRequest& request) {
        Later([this, url = request.requestedUrl()] { OnPopup(url); });
    });
}

void BrowserPage::Later(std::function<void()> step) {
    QMetaObject::invokeMethod(
        this,
        [this, load = m_loadCount, step = std::move(step)] {
            if (load == m_loadCount)
                step();
        },
        Qt::QueuedConnection);
}

void BrowserPage::Open(const QUrl& url) {
    Load(url, false, {});
}

void BrowserPage::OpenText(const QUrl& url, const QString& address, const QString& script) {
    m_textAddress = address;
    Load(url, true, script);
}

void BrowserPage::Load(const QUrl& url, bool isText, const QString& script) {
    ++m_loadCount;
    m_isText = isText;
    m_requested = url;
    m_loading = true;
    m_waiting.clear();

    settings()->setAttribute(QWebEngineSettings::JavascriptEnabled, !isText);
    scripts().clear();
    scripts().insert(Script(kCallScript, World(), QWebEngineScript::DocumentCreation));
    if (!script.isEmpty())
        scripts().insert(Script(script, World(), QWebEngineScript::DocumentReady));
    scripts().insert(Script(kReadyScript, World(), QWebEngineScript::DocumentReady));
    load(url);
}

quint32 BrowserPage::World() const {
    return m_isText ? QWebEngineScript::ApplicationWorld : QWebEngineScript::MainWorld;
}

void BrowserPage::Run(const QString& script) {
    if (m_loading)
        m_waiting.push_back(script);
    else
        RunNow(script);
}

void BrowserPage::RunNow(const QString& script) {
    runJavaScript(script, World());
}

void BrowserPage::RunWaiting() {
    m_loading = false;
    for (const QString& script : std::exchange(m_waiting, {}))
        RunNow(script);
}

void BrowserPage::OnLoadFinished(bool ok) {
    RunWaiting();
    if (const auto callback = m_documentCallback)
        Guarded("browser document", [&] {
            if (ok)
                callback->OnLoadFinished();
            else
                callback->OnLoadError(AddressForProgram(m_requested));
        });
}

void BrowserPage::OnTitleChanged(const QString& title) {
    const bool isAddress = QUrl(title) == m_requested; // until the page has told its title
    if (const auto callback = m_documentCallback; callback && !isAddress)
        Guarded("browser title", [&] { callback->OnTitleChanged(title.toStdWString().c_str()); });
}

void BrowserPage::OnPopup(const QUrl& url) {
    bool handled = false;
    if (const auto filter = m_filter)
        Guarded("browser pop-up", [&] { filter->HandlePopup(AddressForProgram(url), &handled); });
}

QByteArray BrowserPage::AddressForProgram(const QUrl& url) const {
    if (m_isText && url.matches(m_requested, QUrl::RemoveFragment))
        return m_textAddress.toUtf8();
    return WrittenAddress(url).toUtf8();
}

// The program's own loads arrive as typed, and nothing that a page does arrives so. Redirections belong to
// the page as soon as the load is through.
bool BrowserPage::acceptNavigationRequest(const QUrl& url, NavigationType type, bool isMainFrame) {
    const bool isOwnLoad =
        type == NavigationTypeTyped || (type == NavigationTypeRedirect && m_loading && !m_isText);
    const bool isFrameContent = type == NavigationTypeOther && !isMainFrame;
    bool refused = false;
    if (!isOwnLoad && !isFrameContent) {
        refused = m_isText && !m_filter;
        if (const auto filter = m_filter)
            Guarded("browser navigation", [&] { filter->HandleJumpTo(AddressForProgram(url), &refused); });
    }
    if (isMainFrame && refused)
        m_refused = true;
    else if (isMainFrame)
        AllowClipboard(IsOwnPage(url));
    return !refused;
}

void BrowserPage::AllowClipboard(bool allow) {
    settings()->setAttribute(QWebEngineSettings::JavascriptCanAccessClipboard, allow);
    settings()->setAttribute(QWebEngineSettings::JavascriptCanPaste, allow);
}

// Nothing of the program runs inside the call: all views stand still until it returns.
bool BrowserPage::javaScriptPrompt(const QUrl& origin, const QString& message, const QString& text,
                                   QString*) {
    if (!IsOwnPage(origin))
        return false;
    if (message == "ready:" && QUrl(text).matches(m_requested, QUrl::RemoveFragment))
        Later([this] { RunWaiting(); });
    if (message.startsWith("timer:"))
        QTimer::singleShot(text.toInt(), this, [this, id = message.mid(6)] { Answer(id, {}); });
    if (message.startsWith("call:"))
        QMetaObject::invokeMethod(
            this, [this, id = message.mid(5), text] { OnCall(id, text); }, Qt::QueuedConnection);
    return false;
}

void BrowserPage::Answer(const QString& id, const QString& text) {
    const QByteArray arguments = QJsonDocument(QJsonArray{id, text}).toJson(QJsonDocument::Compact);
    RunNow("window.callNative?.answer(..." + QString::fromUtf8(arguments) + ")");
}

void BrowserPage::OnCall(const QString& id, const QString& text) {
    const CMiniComPointerT<IJavascriptCallbackAsync> reply(new Reply(this, id));
    const QByteArray utf8 = text.toUtf8();
    bool handled = false;
    for (const auto& callback : std::vector(m_callbacks)) {
        Guarded("page call", [&] { callback->OnCall("callNative", utf8, &handled, reply.Get()); });
        if (handled)
            break;
    }
}

} // namespace Viewkit
