#pragma once

#include "platform/viewkit/browser/Engine.h"

#include <QHash>
#include <QWebEngineView>

class QWebEngineDownloadRequest;

namespace Viewkit {

class BrowserPage;
class SchemeHandler;

// A browser view with a profile of its own, for a request tells only its profile, not its view.
class BrowserView : public QWebEngineView, public IChromeViewAction {
public:
    explicit BrowserView(const SchemeFactories& factories);
    ~BrowserView() override;

    void OpenUrl(const wchar_t* url) override;
    void ShowHtml(const wchar_t* address, const char* html) override;
    void CallJS(const char* script) override;
    void AddJavaCallback(IJavascriptCallback* callback) override;
    void SetBrowseNavigateFilter(IBrowseNavigateFilter* filter) override;
    void SetContextMenuHandler(IChromeContextMenuHandler* handler) override { m_menuHandler = handler; }
    void SetDocumentEventCallback(IDocumentEventCb* callback) override;
    void SetViewLifeCycle(IBrowserViewLifeCycle* callback) override;
    int GetBrowserId() override { return m_id; }
    void Print() override;
    void Download(const char* url) override;
    void Copy() override;
    void Cut() override;
    void Paste() override;
    void Delete() override;
    void SelectAll() override;
    void HighLight(const wchar_t* text) override;
    void ViewSource() override;

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void OnDownload(QWebEngineDownloadRequest* request);

    const int m_id;
    std::unique_ptr<SchemeHandler> m_schemes;
    std::unique_ptr<QWebEngineProfile> m_profile;
    std::unique_ptr<BrowserPage> m_page; // goes before its profile
    QHash<QUrl, QString> m_wanted;       // downloads of the person, with their files
    CMiniComPointerT<IChromeContextMenuHandler> m_menuHandler;
    CMiniComPointerT<IBrowserViewLifeCycle> m_lifeCycle;
};

} // namespace Viewkit
