#include "platform/viewkit/webengine/BrowserPage.h"

#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/input/Input.h"
#include "platform/viewkit/webengine/BrowserView.h"
#include "platform/viewkit/webengine/MailWalls.h"
#include "platform/viewkit/webengine/OwnSchemes.h"
#include "platform/viewkit/webengine/PageScripts.h"
#include "platform/viewkit/webengine/UiThread.h"

#include <QDeadlineTimer>
#include <QPointer>
#include <QUuid>
#include <QWebEngineLoadingInfo>
#include <QWebEngineNewWindowRequest>
#include <QWebEngineProfile>
#include <QWebEngineScript>
#include <QWebEngineScriptCollection>
#include <QWebEngineSettings>

#include <signal.h>
#include <sys/resource.h>

#include <atomic>

namespace Viewkit {
namespace {

// Two seconds in all, counted in ticks so that a busy UI thread is not held against the renderer.
constexpr int kTickMilliseconds = 250, kPatientTicks = 8;
constexpr int kWatches = 8; // a tick after one another
// A page that stands may be busy for longer.
constexpr int kPauseMilliseconds = 2000, kTicksForPictures = 40;

// A drawing or picture without end would take all of the computer's memory. Sixty photos of 50 megapixels
// take half of this.
constexpr rlimit kMostMemory{2'000'000'000, 2'000'000'000};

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

// The engine writes some signs in another way, such as the apostrophe in a name.
bool IsSamePage(const QUrl& one, const QUrl& other) {
    const auto plain = [](const QUrl& url) {
        return QUrl::fromPercentEncoding(url.toEncoded(QUrl::RemoveFragment));
    };
    return plain(one) == plain(other);
}

} // namespace

BrowserPage::BrowserPage(QWebEngineProfile* profile, const BrowserClient& client)
    : QWebEnginePage(profile)
    , m_client(client)
    , m_secret(QUuid::createUuid().toString(QUuid::Id128)) {
    settings()->setAttribute(QWebEngineSettings::FocusOnNavigationEnabled, false);
    // Mails name fonts that aren't here or lack their script, and mostly mean one without serifs.
    settings()->setFontFamily(QWebEngineSettings::StandardFont,
                              settings()->fontFamily(QWebEngineSettings::SansSerifFont));
    connect(this, &QWebEnginePage::loadingChanged, this, [this](const QWebEngineLoadingInfo& loading) {
        const bool ok = loading.status() == QWebEngineLoadingInfo::LoadSucceededStatus;
        if (loading.status() != QWebEngineLoadingInfo::LoadStartedStatus && !m_endingRenderer &&
            (!std::exchange(m_refused, false) || ok) && !IsOfFormerPage(loading.url()))
            Later([this, ok] { ok&& CameWithoutScripts() ? Load() : OnLoadFinished(ok); });
    });
    connect(this, &QWebEnginePage::titleChanged, this,
            [this](const QString& title) { Later([this, title] { OnTitleChanged(title); }); });
    connect(this, &QWebEnginePage::newWindowRequested, this, [this](QWebEngineNewWindowRequest& request) {
        Later([this, url = request.requestedUrl()] { OnPopup(url); });
    });
    connect(this, &QWebEnginePage::renderProcessTerminated, this, [this] { m_wasWrittenIn = m_lost(); });
    connect(this, &QWebEnginePage::renderProcessTerminated, this, &BrowserPage::OnRendererEnded,
            Qt::QueuedConnection);
    m_patience.callOnTimeout(this, &BrowserPage::OnRendererSilent);
}

BrowserPage::~BrowserPage() {
    disconnect(this); // the base class may still send signals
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

void BrowserPage::SetLook(const PageLook& look) {
    m_look = look;
    if (m_loadCount == 0)
        return;
    m_scriptsOutdated = true;
    if (!m_loading) // a page that arrives while the scripts are being exchanged gets none
        InjectScripts();
    Run(PageScripts::ShowLook(look));
}

void BrowserPage::Open(const QUrl& url, const QString& written) {
    Begin({url, false, {}, {}});
    if (!m_ownPageStands || !IsOwnPage(url))
        return Load();
    AskRenderer(PageScripts::OfferAddress(written), World(), [this](const QVariant& taken) {
        if (!taken.toBool())
            return Load();
        OnLoadFinished(true);
        if (taken == "slow")
            Watch(kWatches);
    });
}

void BrowserPage::OpenText(const QUrl& url, const QString& address, const QString& script) {
    Begin({url, true, address, script});
    Load();
}

void BrowserPage::Begin(Request request) {
    const auto address = [](const Request& one) { return one.isText ? one.textAddress : one.url.toString(); };
    if (m_isWithoutWeb && address(request) != address(m_request)) {
        m_isWithoutWeb = false;
        FetchNothing(*this, false);
    }
    if (!m_loading)
        m_silentTicks = 0;
    ++m_loadCount;
    m_showsPictures = false;
    m_wasWrittenIn = false;
    m_isSecondTry = false;
    m_drawing.clear();
    m_drawingWatch.End();
    m_formerUrl = std::exchange(m_request, std::move(request)).url;
    m_loading = true;
    m_isWatched = false;
    m_waiting.clear();
}

void BrowserPage::Load() {
    if (m_endingRenderer) // its end loads the page
        return;
    m_ownPageStands = false;
    AskRenderer("0", QWebEngineScript::ApplicationWorld, [](const QVariant&) {});
    settings()->setAttribute(QWebEngineSettings::JavascriptEnabled, !m_request.isText);
    InjectScripts();
    if (auto* const view = static_cast<BrowserView*>(QWebEngineView::forPage(this)); view && m_newRenderer)
        view->LoadQuietly(m_request.url);
    else
        load(m_request.url);
}

void BrowserPage::InjectScripts() {
    m_scriptsOutdated = false;
    // Texts and pages of the web count on a white ground.
    setBackgroundColor(IsOwnPage(m_request.url) && !m_request.isText ? m_look.ground : Qt::white);
    scripts().clear();
    scripts().insert(
        Script(PageScripts::Calls(m_secret, m_heldUpBy, m_wasWrittenIn) + PageScripts::ShowLook(m_look),
               World(), QWebEngineScript::DocumentCreation));
    if (!m_request.textScript.isEmpty())
        scripts().insert(Script(m_request.textScript, World(), QWebEngineScript::DocumentReady));
    scripts().insert(Script(PageScripts::Ready(), World(), QWebEngineScript::DocumentReady));
}

void BrowserPage::AskRenderer(const QString& script, quint32 world,
                              std::function<void(const QVariant&)> answered) {
    if (renderProcessPid() <= 0)
        return answered({});
    if (!m_patience.isActive()) {
        m_askedRenderer = renderProcessPid();
        m_silentTicks = 0;
        m_patience.start(kTickMilliseconds);
    }
    // The base class answers what is still open when it is destroyed, which is after our members.
    const QPointer patience(&m_patience);
    runJavaScript(script, world, [this, patience, load = m_loadCount, answered](const QVariant& result) {
        if (!patience)
            return;
        patience->stop();
        if (load == m_loadCount)
            Later([answered, result] { answered(result); });
    });
}

// It can stand still a moment after it has taken an address: when it has something new to draw.
void BrowserPage::Watch(int times) {
    m_isWatched = times > 0;
    if (m_isWatched)
        QTimer::singleShot(kTickMilliseconds, this, [=, this, load = m_loadCount] {
            if (load == m_loadCount)
                AskRenderer("0", World(), [=, this](const QVariant&) { Watch(times - 1); });
        });
}

void BrowserPage::OnPictureAsked() {
    if (!FetchesNothing(*this) && !std::exchange(m_showsPictures, true))
        WatchPictures();
}

void BrowserPage::WatchPictures() {
    QTimer::singleShot(kPauseMilliseconds, this, [this, load = m_loadCount] {
        if (load == m_loadCount)
            AskRenderer("0", World(), [this](const QVariant&) { WatchPictures(); });
    });
}

// A renderer that hangs would hold up the next page too.
void BrowserPage::OnRendererSilent() {
    const bool isAwaited = (m_loading && !m_showsPictures) || m_isWatched;
    if (++m_silentTicks < (isAwaited ? kPatientTicks : kTicksForPictures))
        return;
    m_patience.stop();
    const bool isHeldUp = m_showsPictures && !FetchesNothing(*this);
    if (!m_isPrinted && (isAwaited || isHeldUp) && m_askedRenderer == renderProcessPid())
        m_endingRenderer = kill(pid_t(m_askedRenderer), SIGKILL) == 0;
}

// The next page is told what to draw more plainly. Who types there would lose letters, and the next ones
// would be taken for commands.
void BrowserPage::OnHeldUpByDrawing(qint64 renderer) {
    const auto* const view = QWebEngineView::forPage(this);
    const QWidget* const keyboard = view ? view->focusProxy() : nullptr;
    const bool isWrittenIn =
        keyboard && keyboard->hasFocus() && keyboard->inputMethodQuery(Qt::ImEnabled).toBool();
    if (m_endingRenderer || m_isPrinted || isWrittenIn || renderer != renderProcessPid())
        return;
    m_drawingWatch.End();
    m_heldUpBy.push_back(std::exchange(m_drawing, {}));
    m_endingRenderer = kill(pid_t(renderer), SIGKILL) == 0;
}

// The engine tells late that a page has arrived. By then, the next one may have been asked for, and what
// shall run there would be lost.
bool BrowserPage::IsOfFormerPage(const QUrl& url) const {
    return IsOwnPage(m_request.url) && IsSamePage(url, m_formerUrl) && !IsSamePage(url, m_request.url);
}

// The first page of a renderer that follows a dead one may be there before our scripts have reached it.
bool BrowserPage::CameWithoutScripts() {
    return std::exchange(m_newRenderer, false) && m_loading && IsOwnPage(m_request.url);
}

void BrowserPage::OnRendererEnded() {
    m_newRenderer = true;
    // We have ended it, or it was the former page's. In the first case the new one may have come at the last
    // moment, and has gone with it.
    const bool isOurs = std::exchange(m_endingRenderer, false);
    bool isWanted = isOurs || (m_patience.isActive() && m_loading);
    m_drawingWatch.End();
    if (const QString drawing = std::exchange(m_drawing, {}); !isOurs && !drawing.isEmpty()) {
        m_heldUpBy.push_back(drawing); // it may have taken all the memory that a page gets
        isWanted = true;
    }
    if (std::exchange(m_showsPictures, false) && !FetchesNothing(*this)) {
        m_isWithoutWeb = true;
        FetchNothing(*this, true);
        // What a text has become, only a program knows that listens.
        isWanted = m_loading || !m_request.isText || !m_client.documentCallback;
    }
    // Who was reading or writing there goes on, unless it ends time and again.
    const bool isOwnPage = IsOwnPage(m_request.url) && !m_request.isText;
    isWanted |= isOwnPage && !std::exchange(m_isSecondTry, true);
    m_patience.stop();
    m_ownPageStands = false;
    ++m_loadCount;
    m_loading |= isWanted;
    if (isWanted)
        Load();
    else
        OnLoadFinished(false);
}

quint32 BrowserPage::World() const {
    return m_request.isText ? QWebEngineScript::ApplicationWorld : QWebEngineScript::MainWorld;
}

void BrowserPage::Run(const QString& script, int keyMark) {
    if (keyMark == 0)
        return m_loading ? m_waiting.push_back(script) : RunNow(script);
    Run(PageScripts::BehindKeys(script, keyMark));
    if (const std::pair keys(m_loadCount, keyMark); keys > m_watchedKeys) {
        m_watchedKeys = keys;
        CountKeysWhenIdle(keyMark, 0);
    }
}

// The engine drops keys now and then, as when the page is out of sight. Those that it hasn't dropped have
// reached a page that has answered at once for half a second. A busy page gets to them later.
void BrowserPage::CountKeysWhenIdle(int keyMark, int promptAnswers) {
    constexpr int kInterval = 100, kEnough = 5;
    if (promptAnswers == kEnough)
        return Run(PageScripts::CountKeys(keyMark));
    QTimer::singleShot(kInterval, this, [=, this, load = m_loadCount] {
        if (load != m_loadCount)
            return;
        if (m_loading)
            return CountKeysWhenIdle(keyMark, 0);
        const QPointer patience(&m_patience); // gone when the base class answers at its end
        runJavaScript("0", World(), [=, this, inTime = QDeadlineTimer(kInterval)](const QVariant&) {
            if (patience && load == m_loadCount)
                CountKeysWhenIdle(keyMark, inTime.hasExpired() ? 0 : promptAnswers + 1);
        });
    });
}

void BrowserPage::WhenDone(std::function<void()> done) {
    const QPointer patience(&m_patience); // gone when the base class answers at its end
    runJavaScript("0", World(), [patience, done = std::move(done)](const QVariant& answer) {
        if (patience && answer.isValid())
            done();
    });
}

void BrowserPage::RunNow(const QString& script) {
    runJavaScript(script, World());
}

void BrowserPage::RunWaiting() {
    m_loading = false;
    if (const auto renderer = pid_t(renderProcessPid()); renderer > 0)
        prlimit(renderer, RLIMIT_DATA, &kMostMemory, nullptr);
    if (m_scriptsOutdated)
        InjectScripts();
    for (const QString& script : std::exchange(m_waiting, {}))
        RunNow(script);
    m_arrived();
}

void BrowserPage::OnLoadFinished(bool ok) {
    RunWaiting();
    if (const auto callback = m_client.documentCallback)
        Guarded("browser document", [&] {
            if (ok)
                callback->OnLoadFinished();
            else
                callback->OnLoadError(AddressForProgram(m_request.url));
        });
}

void BrowserPage::OnTitleChanged(const QString& title) {
    const bool isAddress = QUrl(title) == m_request.url; // until the page has told its title
    if (const auto callback = m_client.documentCallback; callback && !isAddress)
        Guarded("browser title", [&] { callback->OnTitleChanged(title.toStdWString().c_str()); });
}

void BrowserPage::OnPopup(const QUrl& url) {
    bool handled = false;
    if (const auto filter = m_client.filter)
        Guarded("browser pop-up", [&] { filter->HandlePopup(AddressForProgram(url), &handled); });
}

QByteArray BrowserPage::AddressForProgram(const QUrl& url) const {
    if (m_request.isText && url.matches(m_request.url, QUrl::RemoveFragment))
        return m_request.textAddress.toUtf8();
    return WrittenAddress(url).toUtf8();
}

// The program's own loads arrive as typed, and nothing that a page does arrives so. Redirections belong to
// the page as soon as the load is through.
bool BrowserPage::acceptNavigationRequest(const QUrl& url, NavigationType type, bool isMainFrame) {
    const bool isOwnLoad =
        type == NavigationTypeTyped || (type == NavigationTypeRedirect && m_loading && !m_request.isText);
    const bool isFrameContent = !isMainFrame && type != NavigationTypeLinkClicked;
    bool refused = false;
    if (!isOwnLoad && !isFrameContent) {
        refused = m_request.isText && !m_client.filter;
        if (const auto filter = m_client.filter)
            Guarded("browser navigation", [&] { filter->HandleJumpTo(AddressForProgram(url), &refused); });
    }
    // A part of a mail, or a file, would run its scripts as a page. Own pages write their frames themselves.
    if (IsLocalContent(url) || (!isMainFrame && IsOwnPage(m_request.url)))
        refused = true;
    if (isMainFrame && refused)
        m_refused = !isOwnLoad;
    else if (isMainFrame) {
        m_ownPageStands = false;
        AllowClipboard(IsOwnPage(url));
    }
    return !refused;
}

void BrowserPage::AllowClipboard(bool allow) {
    settings()->setAttribute(QWebEngineSettings::JavascriptCanAccessClipboard, allow);
    settings()->setAttribute(QWebEngineSettings::JavascriptCanPaste, allow);
}

// Nothing of the program runs inside the call: all views stand still until it returns.
bool BrowserPage::javaScriptPrompt(const QUrl& origin, const QString& message, const QString& text,
                                   QString*) {
    if (!IsOwnPage(origin) || !message.startsWith(m_secret))
        return false;
    const QString kind = message.mid(m_secret.size()).section(':', 0, 0), id = message.section(':', 1);
    if (kind == "call") {
        QMetaObject::invokeMethod(
            this, [this, id, text] { OnCall(id, text); }, Qt::QueuedConnection);
    } else if (kind == "ready" && IsSamePage(QUrl(text), m_request.url)) {
        m_ownPageStands = !m_request.isText;
        Later([this] { RunWaiting(); });
    } else if (kind == "place") {
        const QPointF place(text.section(',', 0, 0).toDouble(), text.section(',', 1).toDouble());
        if (const auto* const view = QWebEngineView::forPage(this))
            StandInForPointer(view->mapToGlobal((place * zoomFactor()).toPoint()));
    } else if (kind == "timer") {
        QTimer::singleShot(text.toInt(), this, [this, id] { Answer(id, {}); });
    } else if (kind == "drawing") {
        m_drawing = text.section(' ', 1);
        if (m_drawing.isEmpty())
            m_drawingWatch.End();
        else
            m_drawingWatch.Begin(renderProcessPid(), text.section(' ', 0, 0).toInt());
    } else if (kind == "drawn") {
        m_lastPicture = id;
        m_drawingWatch.OnDrawn();
    } else if (kind == "mark") {
        Later([this] { m_markWanted(); });
    } else if (kind == "copyImage") {
        Later([this] { triggerAction(CopyImageToClipboard); });
    } else if (kind == "spelling") {
        Later([this] {
            profile()->setSpellCheckLanguages({"en-US"});
            profile()->setSpellCheckEnabled(true);
        });
    }
    return false;
}

void BrowserPage::Answer(const QString& id, const QString& text) {
    RunNow(PageScripts::Answer(id, text));
}

void BrowserPage::OnCall(const QString& id, const QString& text) {
    const CMiniComPointerT<IJavascriptCallbackAsync> reply(new Reply(this, id));
    const QByteArray utf8 = text.toUtf8();
    bool handled = false;
    for (const auto& callback : std::vector(m_client.callbacks)) {
        Guarded("page call", [&] { callback->OnCall("callNative", utf8, &handled, reply.Get()); });
        if (handled)
            break;
    }
}

} // namespace Viewkit
