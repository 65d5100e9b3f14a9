#include "platform/viewkit/app/Later.h"
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/app/Text.h"
#include "platform/viewkit/browser/ChromeAppFeature.h"
#include "platform/viewkit/control/Panel.h"
#include "platform/viewkit/dialog/Answers.h"
#include "platform/viewkit/exchange/ForeignDrag.h"
#include "platform/viewkit/layout/ElementRegistry.h"
#include "platform/viewkit/look/Look.h"

#include <QDrag>
#include <QDropEvent>
#include <QGuiApplication>
#include <QPainter>
#include <QStackedLayout>

#include <dlfcn.h>

#include <cstring>

namespace Viewkit {
namespace {

bool s_engineRuns = false;
int s_lastId = 0;

// The engine's library lies beside the toolkit's own.
MakeEngineView LoadEngine() {
    Dl_info toolkit{};
    dladdr(reinterpret_cast<void*>(&LoadEngine), &toolkit);
    const std::string path(toolkit.dli_fname);
    void* library = dlopen((path.substr(0, path.rfind('/') + 1) + BROWSER_LIBRARY).c_str(), RTLD_NOW);
    if (!library)
        Log("browser", dlerror());
    return library ? reinterpret_cast<MakeEngineView>(dlsym(library, kMakeEngineView)) : nullptr;
}

// Where a view is when its control has ended, until it goes.
QWidget* s_ended = nullptr;
const RunsIn begin(Phase::WithQt, [] { s_ended = new QWidget; });
const RunsIn end(Phase::AtEnd, [] { delete std::exchange(s_ended, nullptr); });

void EndLater(EngineView& view) {
    if (!s_ended)
        return;
    view.Widget()->hide();
    view.Widget()->setParent(s_ended);
    view.End();
}

// The mouse may slip in a click. Its button is up again when the engine begins the drag, which would go on,
// and take every key, until the next click.
void EndLateDrag() {
    if (QGuiApplication::mouseButtons() == Qt::NoButton)
        QDrag::cancel();
}

// The place of the engine's view. It has the ground of a page while there is none.
struct Ground : QWidget {
    Ground() {
        setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
        setLayout(new QStackedLayout);
    }
    ~Ground() override { ending(); }

    QColor Color() const { return Look::Color(colorName).value_or(Qt::white); }
    QSize sizeHint() const override { return {0, 0}; }
    void paintEvent(QPaintEvent*) override {
        QPainter(this).fillRect(rect(), Color());
        painted();
    }

    std::string colorName = "window";
    std::function<void()> painted, ending;
};

// Starting the engine holds the UI thread for a good while. So the first control with a page waits until its
// window has been drawn, or until a script is to run in that page.
class BrowserControl : public Control, public IChromeViewAction {
public:
    BrowserControl() : Control(new Ground) {
        m_client->id = ++s_lastId;
        TheGround()->painted = [control = QPointer(this)] {
            if (control && control->m_firstPage)
                QMetaObject::invokeMethod(control, &BrowserControl::Start, Qt::QueuedConnection);
        };
        TheGround()->ending = [control = QPointer(this)] {
            if (control)
                control->End();
        };
    }
    ~BrowserControl() override {
        End();
        if (Widget()) // it is deleted after this class's members, and before a QPointer learns of the end
            TheGround()->ending = [] {};
    }

    void* GetAction(const char* name) override {
        return std::strcmp(name, "IChromeViewAction") == 0 ? static_cast<IChromeViewAction*>(this)
                                                           : Control::GetAction(name);
    }
    bool SetAttribute(const QString& name, const QString& value) override {
        if (name != "ground")
            return Control::SetAttribute(name, value);
        TheGround()->colorName = value.toStdString();
        return Look::Color(TheGround()->colorName).has_value();
    }
    void OnLookChanged() override {
        if (m_view)
            m_view->SetLook({Look::IsDark(), Look::PageStyle(), TheGround()->Color()});
    }

    void OpenUrl(const wchar_t* url) override {
        Open([url = FromWide(url)](EngineView& view) { view.OpenUrl(url); });
    }
    void ShowHtml(const wchar_t* address, const char* html) override {
        Open([address = FromWide(address), html = QByteArray(html)](EngineView& view) {
            view.ShowHtml(address, html);
        });
    }
    void CallJS(const char* script) override {
        Start();
        WithView(&EngineView::Run, QString::fromUtf8(script));
    }

    void AddJavaCallback(IJavascriptCallback* callback) override {
        m_client->callbacks.emplace_back(callback);
    }
    void SetBrowseNavigateFilter(IBrowseNavigateFilter* filter) override { m_client->filter = filter; }
    void SetContextMenuHandler(IChromeContextMenuHandler* handler) override {
        m_client->menuHandler = handler;
    }
    void SetDocumentEventCallback(IDocumentEventCb* callback) override {
        m_client->documentCallback = callback;
    }
    void SetViewLifeCycle(IBrowserViewLifeCycle* callback) override {
        m_lifeCycle = callback;
        const auto created = [this] {
            if (const auto lifeCycle = m_lifeCycle)
                Guarded("browser life cycle", [&] { lifeCycle->OnUICreated(); });
        };
        QMetaObject::invokeMethod(this, created, Qt::QueuedConnection);
    }
    int GetBrowserId() override { return m_client->id; }

    void Print() override {
        const auto answer = Answers::NextFilePanel(); // a test names the file in place of the dialog
        if (!answer)
            WithView(&EngineView::Print);
        else if (!answer->empty())
            WithView(&EngineView::PrintToFile, FromWide(answer->front().c_str()));
    }
    void Download(const char* url) override {
        Start();
        WithView(&EngineView::Download, QString::fromUtf8(url));
    }
    void Copy() override { WithView(&EngineView::Edit, EditCommand::Copy); }
    void Cut() override { WithView(&EngineView::Edit, EditCommand::Cut); }
    void Paste() override { WithView(&EngineView::Edit, EditCommand::Paste); }
    void Delete() override { WithView(&EngineView::Edit, EditCommand::Delete); }
    void SelectAll() override { WithView(&EngineView::Edit, EditCommand::SelectAll); }
    void HighLight(const wchar_t* text) override { WithView(&EngineView::HighLight, FromWide(text)); }
    void ViewSource() override { WithView(&EngineView::ViewSource); }

protected:
    // What is dragged over the engine's view is offered to this control first, unless it comes from the page.
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (event->type() == QEvent::ChildAdded) {
            Later([control = QPointer(this)] {
                if (control)
                    control->KeepPlace();
            });
            QMetaObject::invokeMethod(qApp, &EndLateDrag, Qt::QueuedConnection); // within the drag's own loop
        }
        const auto* const drag = dynamic_cast<const QDropEvent*>(event);
        if (!drag)
            return Control::eventFilter(watched, event);
        if (Control::Of(drag->source()) == this)
            return false;
        if (Control::eventFilter(Widget(), event) && event->isAccepted())
            return true;
        // The engine would read the file, and end the program where there is none.
        const bool isUnfit = DataOf(*drag).HasUnfitLink();
        if (isUnfit)
            event->ignore();
        return isUnfit;
    }

private:
    Ground* TheGround() const { return static_cast<Ground*>(Widget()); }

    template <class Operation, class... Args>
    void WithView(Operation operation, const Args&... args) {
        if (m_view)
            (m_view->*operation)(args...);
    }

    void Open(std::function<void(EngineView&)> page) {
        if (m_view)
            return page(*m_view);
        m_firstPage = std::move(page);
        if (s_engineRuns)
            Start();
        else if (Widget())
            Widget()->update();
    }

    void Start() {
        const auto page = std::exchange(m_firstPage, {});
        if (!page || !Widget())
            return;
        static const MakeEngineView make = LoadEngine();
        if (!make)
            return;
        s_engineRuns = true;
        m_view = make(Eternal<ChromeAppFeature>()->Factories(), m_client);
        m_before = Widget()->previousInFocusChain();
        const bool hadFocus = Widget()->window()->focusWidget() == Widget();
        m_view->Widget()->installEventFilter(this);
        Widget()->layout()->addWidget(m_view->Widget());
        Widget()->setFocusProxy(m_view->Widget());
        OnLookChanged();
        page(*m_view);
        if (hadFocus)
            m_view->Widget()->setFocus();
    }

    // The engine makes the widget that takes the keys anew now and then, and Qt puts it behind all else in
    // the window.
    void KeepPlace() const {
        if (m_view && m_before)
            PutBehind(m_before, m_view->Widget());
    }

    void End() {
        if (const auto view = std::exchange(m_view, nullptr))
            EndLater(*view);
        if (const auto lifeCycle = std::exchange(m_lifeCycle, {}))
            Guarded("browser life cycle", [&] { lifeCycle->OnUIDestroy(); });
        *m_client = {m_client->id, {}, {}, {}, {}};
    }

    const std::shared_ptr<BrowserClient> m_client = std::make_shared<BrowserClient>();
    CMiniComPointerT<IBrowserViewLifeCycle> m_lifeCycle;
    std::function<void(EngineView&)> m_firstPage; // while it waits for the engine
    EngineView* m_view = nullptr;
    QPointer<QWidget> m_before; // on the way of the Tab key
};

const Element<BrowserControl> element("browser");

} // namespace
} // namespace Viewkit
