#pragma once

#include "platform/viewkit/Browser.h"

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
    explicit BrowserPage(QWebEngineProfile* profile);

    void Open(const QUrl& url);
    // Opens a page that was handed over as text, with the program's script for it. `address` is what the
    // program calls it.
    void OpenText(const QUrl& url, const QString& address, const QString& script);
    // Runs the script in the page, or in the one that is on its way as soon as it is there.
    void Run(const QString& script);
    void Answer(const QString& id, const QString& text); // to a call of the page

    void AddCallback(IJavascriptCallback* callback) { m_callbacks.emplace_back(callback); }
    void SetFilter(IBrowseNavigateFilter* filter) { m_filter = filter; }
    void SetDocumentCallback(IDocumentEventCb* callback) { m_documentCallback = callback; }

protected:
    bool acceptNavigationRequest(const QUrl& url, NavigationType type, bool isMainFrame) override;
    bool javaScriptPrompt(const QUrl& origin, const QString& message, const QString& text,
                          QString* result) override;

private:
    void Load(const QUrl& url, bool isText, const QString& script);
    // Leaves the browser's own call first; dropped when the program opens another page before.
    void Later(std::function<void()> step);
    void OnLoadFinished(bool ok);
    void OnTitleChanged(const QString& title);
    void OnPopup(const QUrl& url);
    void RunNow(const QString& script);
    void RunWaiting();
    void AllowClipboard(bool allow);
    void OnCall(const QString& id, const QString& text);
    QByteArray AddressForProgram(const QUrl& url) const;

    quint32 World() const;

    std::vector<CMiniComPointerT<IJavascriptCallback>> m_callbacks;
    CMiniComPointerT<IBrowseNavigateFilter> m_filter;
    CMiniComPointerT<IDocumentEventCb> m_documentCallback;
    QUrl m_requested;
    QString m_textAddress;
    std::vector<QString> m_waiting;
    int m_loadCount = 0;
    bool m_isText = false;
    bool m_loading = false;
    bool m_refused = false; // the end of a refused navigation is reported like that of a failed page
};

} // namespace Viewkit
