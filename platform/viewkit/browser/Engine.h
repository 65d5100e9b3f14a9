#pragma once

#include "platform/viewkit/Browser.h"

#include <QColor>
#include <QString>

#include <map>
#include <memory>
#include <string>
#include <vector>

class QWidget;

// The web engine lies in a library of its own, loaded when the first page is to be shown: linked to the
// toolkit it would delay every start of every program by its loading.
namespace Viewkit {

// Keyed by URL scheme and looked up at each request; they outlive every view.
using SchemeFactories = std::map<std::string, CMiniComPointerT<IUrlSchemeAsyncHandlerFactory>>;

// What the program has given to one browser control. The control sets it, its engine view calls it.
struct BrowserClient {
    int id = 0;
    std::vector<CMiniComPointerT<IJavascriptCallback>> callbacks;
    CMiniComPointerT<IBrowseNavigateFilter> filter;
    CMiniComPointerT<IChromeContextMenuHandler> menuHandler;
    CMiniComPointerT<IDocumentEventCb> documentCallback;
};

// What the program's own pages are told of the look.
struct PageLook {
    bool dark = false;
    QString style;
    QColor ground;
};

enum class EditCommand { Copy, Cut, Paste, Delete, SelectAll };

// The engine's side of a browser control. It goes with its widget.
class EngineView {
public:
    virtual QWidget* Widget() = 0;
    virtual void SetLook(const PageLook& look) = 0;
    virtual void OpenUrl(const QString& url) = 0;
    virtual void ShowHtml(const QString& address, const QByteArray& html) = 0;
    virtual void Run(const QString& script) = 0;
    virtual void Edit(EditCommand command) = 0;
    virtual void HighLight(const QString& text) = 0;
    virtual void Download(const QString& url) = 0;
    virtual void Print() = 0;
    virtual void PrintToFile(const QString& pdfFile) = 0;
    virtual void ViewSource() = 0;
    // Its control has ended, and the widget is out of sight. The page asks for nothing more, is printed to
    // the end, and goes by itself.
    virtual void End() = 0;

protected:
    ~EngineView() = default;
};

// What that library exports.
using MakeEngineView = EngineView* (*)(const SchemeFactories& factories,
                                       const std::shared_ptr<const BrowserClient>& client);
inline constexpr const char* kMakeEngineView = "MakeViewkitEngineView";

} // namespace Viewkit
