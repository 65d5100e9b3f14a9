#pragma once

#include "platform/viewkit/browser/Engine.h"
#include "platform/viewkit/webengine/KeyOrder.h"

#include <QHash>
#include <QWebEngineView>

class QPrinter;
class QWebEngineDownloadRequest;

namespace Viewkit {

class BrowserPage;
class SchemeHandler;

// A browser view with a profile of its own, for a request tells only its profile, not its view.
class BrowserView : public QWebEngineView, public EngineView {
public:
    BrowserView(const SchemeFactories& factories, const std::shared_ptr<const BrowserClient>& client);
    ~BrowserView() override;

    QWidget* Widget() override { return this; }
    void SetLook(const PageLook& look) override;
    void OpenUrl(const QString& url) override;
    void ShowHtml(const QString& address, const QByteArray& html) override;
    void Run(const QString& script) override;
    void Edit(EditCommand command) override;
    void HighLight(const QString& text) override { findText(text); }
    void Download(const QString& url) override;
    void Print() override;
    void PrintToFile(const QString& pdfFile) override;
    void ViewSource() override;
    void End() override;
    // The first page of a new process, which takes the keyboard from nobody.
    void LoadQuietly(const QUrl& url);

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void PrintToFile(const QString& pdfFile, const QPrinter& printer);
    void ShowPrintDialog();
    void BeginToPrint();
    void OnPrinted();
    void OnDownload(QWebEngineDownloadRequest* request);

    const std::shared_ptr<const BrowserClient> m_client;
    KeyOrder m_keys;
    std::unique_ptr<SchemeHandler> m_schemes;
    std::unique_ptr<QWebEngineProfile> m_profile;
    std::unique_ptr<BrowserPage> m_page; // goes before its profile
    int m_prints = 0;                    // that are under way
    bool m_hasEnded = false;
    bool m_asksPrintServer = false;
    QHash<QString, QString> m_wanted; // pictures that the person saves, with the names in their addresses
};

} // namespace Viewkit
