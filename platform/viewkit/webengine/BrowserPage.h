#pragma once

#include "platform/viewkit/browser/Engine.h"
#include "platform/viewkit/webengine/DrawingWatch.h"

#include <QTimer>
#include <QWebEnginePage>

#include <functional>
#include <vector>

namespace Viewkit {

// One view's page: it asks the program about navigations and carries calls between page and program.
//
// Pages that load from an address run their scripts, and the program's own pages reach it by
// callNative(text, answered), where "answered" is an optional function that gets the answer's text. A page
// handed over as text may hold a mail: nothing in it runs, and it leads nowhere by itself. Only the program's
// script for it runs, in a world apart, and has callNative there.
class BrowserPage : public QWebEnginePage {
public:
    BrowserPage(QWebEngineProfile* profile, const BrowserClient& client);
    ~BrowserPage() override;

    void SetLook(const PageLook& look);
    // An own page that stands may take the address in place of being replaced. With the answer "slow" it says
    // that what it has drawn so far may hold it up.
    void Open(const QUrl& url, const QString& written);
    // Opens a page that was handed over as text, with the program's script for it. `address` is what the
    // program calls it.
    void OpenText(const QUrl& url, const QString& address, const QString& script);
    bool IsText() const { return m_request.isText; }
    // Runs the script in the page, or in the one that is on its way as soon as it is there; behind this mark
    // among the keys, if any.
    void Run(const QString& script, int keyMark = 0);
    // Told when the page has done what it got before this; never if it ends.
    void WhenDone(std::function<void()> done);
    // Told when a page that was on its way is there, or has failed.
    void SetOnArrived(std::function<void()> arrived) { m_arrived = std::move(arrived); }
    // Told when an own page waits for a mark behind the keys that were typed so far.
    void SetOnMarkWanted(std::function<void()> wanted) { m_markWanted = std::move(wanted); }
    // Asked when a page has ended: whether somebody was writing there.
    void SetOnLost(std::function<bool()> lost) { m_lost = std::move(lost); }
    void Answer(const QString& id, const QString& text); // to a call of the page
    // To be told when it asks the web for a picture, which may be a drawing without end. What hangs or dies
    // of one is loaded again without the web.
    void OnPictureAsked();
    // Then its renderer may be silent for long. The engine would end the program with it.
    void SetPrinted(bool isPrinted) { m_isPrinted = isPrinted; }

protected:
    bool acceptNavigationRequest(const QUrl& url, NavigationType type, bool isMainFrame) override;
    bool javaScriptPrompt(const QUrl& origin, const QString& message, const QString& text,
                          QString* result) override;

private:
    struct Request {
        QUrl url;
        bool isText = false;
        QString textAddress, textScript;
    };

    void Begin(Request request);
    void Load();
    void InjectScripts();
    // Gives up the renderer unless it runs the script soon; `answered` is dropped as a step of Later is.
    void AskRenderer(const QString& script, quint32 world, std::function<void(const QVariant&)> answered);
    void Watch(int times);
    void WatchPictures();
    void OnRendererSilent();
    void OnHeldUpByDrawing(qint64 renderer);
    void OnRendererEnded();
    bool IsOfFormerPage(const QUrl& url) const;
    bool CameWithoutScripts();
    // Leaves the browser's own call first; dropped when the program opens another page before.
    void Later(std::function<void()> step);
    void OnLoadFinished(bool ok);
    void OnTitleChanged(const QString& title);
    void OnPopup(const QUrl& url);
    void RunNow(const QString& script);
    void CountKeysWhenIdle(int keyMark, int promptAnswers);
    void RunWaiting();
    void AllowClipboard(bool allow);
    void OnCall(const QString& id, const QString& text);
    QByteArray AddressForProgram(const QUrl& url) const;

    quint32 World() const;

    const BrowserClient& m_client;
    const QString m_secret; // frames don't get the script that knows it
    PageLook m_look;
    QUrl m_formerUrl;
    Request m_request;
    std::vector<QString> m_waiting;
    std::function<void()> m_arrived, m_markWanted;
    std::function<bool()> m_lost;
    bool m_wasWrittenIn = false; // before it ended
    bool m_isSecondTry = false;
    int m_loadCount = 0;
    std::pair<int, int> m_watchedKeys; // load and mark
    bool m_loading = false;
    bool m_scriptsOutdated = false; // they hold a former look
    bool m_ownPageStands = false;   // and runs its scripts
    bool m_refused = false;         // the end of a refused navigation is reported like that of a failed page

    QTimer m_patience;
    int m_silentTicks = 0;
    qint64 m_askedRenderer = 0;
    bool m_isWatched = false;     // though the page is there
    bool m_showsPictures = false; // of the web
    bool m_isWithoutWeb = false;
    bool m_isPrinted = false;
    DrawingWatch m_drawingWatch{[this] { Answer(m_lastPicture, {}); },
                                [this](qint64 renderer) { OnHeldUpByDrawing(renderer); }};
    QString m_lastPicture; // the id by which the page has told of it
    QString m_drawing;     // what an own page has said that it draws
    QStringList m_heldUpBy;
    bool m_endingRenderer = false;
    bool m_newRenderer = false;
};

} // namespace Viewkit
