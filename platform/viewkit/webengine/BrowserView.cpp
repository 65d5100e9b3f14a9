#include "platform/viewkit/webengine/BrowserView.h"

#include "platform/viewkit/Application.h"
#include "platform/viewkit/Dialogs.h"
#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/exchange/SharedFiles.h"
#include "platform/viewkit/input/Input.h"
#include "platform/viewkit/layout/LayoutFile.h"
#include "platform/viewkit/webengine/BrowserPage.h"
#include "platform/viewkit/webengine/ContextMenu.h"
#include "platform/viewkit/webengine/MailWalls.h"
#include "platform/viewkit/webengine/OwnSchemes.h"
#include "platform/viewkit/webengine/PrintServer.h"
#include "platform/viewkit/webengine/SchemeHandler.h"
#include "platform/viewkit/window/Window.h"

#include <QFileInfo>
#include <QLineEdit>
#include <QMimeDatabase>
#include <QPlainTextEdit>
#include <QPointer>
#include <QPrintDialog>
#include <QPrinter>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTimer>
#include <QUuid>
#include <QWebEngineDownloadRequest>
#include <QWebEngineProfile>

#include <cstdio>

namespace Viewkit {
namespace {

// Runs its function with the path that the person chose, if any.
class PathChosen : public CBaseMiniComImplT<PathChosen, ZQ::UI::INativeFileDialogCallback> {
public:
    explicit PathChosen(std::function<void(const QString&)> chosen) : m_chosen(std::move(chosen)) {}

    void OnFileSelected(bool chosen, IDllList* paths) override {
        CMiniComPointerT<IDllStringW> path;
        if (chosen && paths && paths->GetItem(0, path.ReceiveVoid()))
            m_chosen(QString::fromWCharArray(path->GetCString()));
    }

private:
    const std::function<void(const QString&)> m_chosen;
};

// Without an owner the panel belongs to the window in front.
void AskWhereToSave(Window* owner, const QString& name, std::function<void(const QString&)> save) {
    const CMiniComPointerT<ZQ::UI::INativeFileDialogCallback> callback(new PathChosen(std::move(save)));
    ZQ::UI::GetApplication()->GetServiceContainer()->GetDialogService()->SaveFile(
        owner, callback.Get(), L"", name.toStdWString().c_str(), L"", L"", L"");
}

// What a download is known by. Where the server sends the engine on to another address, only the fragment of
// the first one stays.
QString KeyOf(const QUrl& address) {
    return address.hasFragment() ? address.fragment() : address.toString();
}

// The desktop opens the file by its ending. That of the address says nothing: a script may send a picture,
// and a program may be called one.
QString NameOfPicture(QString name, const QMimeType& type) {
    name = name.isEmpty() ? "picture" : SafeFileName(name.simplified());
    const auto fits = [&] { return type.suffixes().contains(QFileInfo(name).suffix().toLower()); };
    if (const QString ending = QMimeDatabase().suffixForFileName(name); !fits() && !ending.isEmpty())
        name = name.chopped(ending.size() + 1).trimmed();
    return fits() ? name : name + '.' + type.preferredSuffix();
}

// What a server calls a picture need not be one. A long beginning can hide what a drawing is.
QMimeType TypeOf(const QString& file, const QString& told) {
    const QMimeType type = QMimeDatabase().mimeTypeForFile(file, QMimeDatabase::MatchContent);
    const QMimeType drawing = QMimeDatabase().mimeTypeForName("image/svg+xml");
    return type.name() == "application/xml" && drawing.name() == told ? drawing : type;
}

// Replaces what lies there. A link may have come with a stranger's archive, or be another user's who sets it
// again at once, and lead to any file of the person's.
bool Copy(const QString& from, const QString& to) {
    const QFileInfo old(to);
    const bool hasFile = old.exists() && !old.isSymLink();
    if (hasFile && !(old.isFile() && old.isWritable()))
        return false;
    QFile source(from), beside(old.path() + "/." + QUuid::createUuid().toString(QUuid::Id128) + ".tmp");
    if (!source.open(QIODevice::ReadOnly) || !beside.open(QIODevice::WriteOnly | QIODevice::NewOnly))
        return false;
    if (hasFile)
        beside.setPermissions(old.permissions());
    if (beside.write(source.readAll()) == source.size() && beside.flush() &&
        std::rename(QFile::encodeName(beside.fileName()), QFile::encodeName(to)) == 0)
        return true;
    beside.remove();
    return false;
}

void Tell(const QString& text) {
    ZQ::UI::GetApplication()->GetServiceContainer()->GetDialogService()->Toast(text.toStdWString().c_str());
}

void TellThatItIsNotSaved() {
    Tell(TextOfId("The picture could not be saved."));
}

void TellThatPrintIsNotSaved(const QString& file) {
    Tell(TextOfId("%1% could not be saved.").replace("%1%", QFileInfo(file).fileName()));
}

// A stick takes none of these signs.
QString NameOfPrint(QString title) {
    title.remove(QRegularExpression(R"(:(?= )|[*?"<>])")).replace(QRegularExpression(R"([/\\:|])"), "-");
    return SafeFileName((title.isEmpty() ? "print" : title) + ".pdf");
}

// The dialog opens the file that is printed to, and would wait for good where another user has put a pipe. So
// it gets one of our own, and the person is asked in the usual panel afterwards. Once the dialog is shown: it
// shows its parts then.
void NameNoFileIn(QPrintDialog& dialog) {
    const auto folder = std::make_shared<QTemporaryDir>();
    QObject::connect(&dialog, &QObject::destroyed, [folder] {});
    if (auto* const file = dialog.findChild<QLineEdit*>("filename"))
        file->setText(folder->filePath("print.pdf"));
    for (const char* name : {"lOutput", "filename", "fileBrowser"})
        if (auto* const part = dialog.findChild<QWidget*>(name))
            part->hide();
}

} // namespace

BrowserView::BrowserView(const SchemeFactories& factories, const std::shared_ptr<const BrowserClient>& client)
    : m_client(client)
    , m_keys(*this, [this](auto answered) { m_page->WhenDone(std::move(answered)); })
    , m_schemes(std::make_unique<SchemeHandler>(factories, client->id))
    , m_profile(std::make_unique<QWebEngineProfile>())
    , m_page(std::make_unique<BrowserPage>(m_profile.get(), *client)) {
    ServeOwnSchemes(*m_profile, m_schemes.get());
    LimitRequestsOfOwnPages(*m_profile, [this] { m_page->OnPictureAsked(); });
    m_page->SetOnArrived([this] { m_keys.Release(); });
    m_page->SetOnLost([this] { return m_keys.OnPageLost(); });
    m_page->SetOnMarkWanted([this] { m_keys.Send(); });
    setPage(m_page.get());
    connect(m_profile.get(), &QWebEngineProfile::downloadRequested, this, &BrowserView::OnDownload);
    connect(this, &QWebEngineView::pdfPrintingFinished, this, &BrowserView::OnPrinted);
    connect(this, &QWebEngineView::printFinished, this, &BrowserView::OnPrinted);
}

BrowserView::~BrowserView() = default;

void BrowserView::SetLook(const PageLook& look) {
    m_page->SetLook(look);
}

void BrowserView::OpenUrl(const QString& url) {
    m_page->Open(QUrl(url), url);
}

// The engine gives such a page the keyboard, and brings its window to the front, even before other programs.
// A view that passes for a window has none around it.
void BrowserView::LoadQuietly(const QUrl& url) {
    const Qt::WindowFlags flags = windowFlags();
    const QWidget* const keyboard = window()->focusWidget();
    const bool hadKeyboard = !keyboard || keyboard == this; // it went with the former page
    overrideWindowFlags(flags | Qt::Window);
    load(url);
    overrideWindowFlags(flags);
    if (hadKeyboard)
        setFocus();
}

void BrowserView::ShowHtml(const QString& address, const QByteArray& html) {
    const QByteArray script = "fs://res/" + QFileInfo(address).completeBaseName().toUtf8() + ".js";
    m_keys.Hold();
    m_page->OpenText(m_schemes->KeepText(WithContentPolicy(html)), address,
                     QString::fromUtf8(m_schemes->ReadNow(script)));
}

void BrowserView::Run(const QString& script) {
    m_page->Run(script, m_page->IsText() ? m_keys.Mark() : 0);
}

void BrowserView::Edit(EditCommand command) {
    m_keys.OnCommand();
    switch (command) {
    case EditCommand::Copy:
        return triggerPageAction(QWebEnginePage::Copy);
    case EditCommand::Cut:
        return triggerPageAction(QWebEnginePage::Cut);
    case EditCommand::Paste:
        return triggerPageAction(QWebEnginePage::Paste);
    case EditCommand::Delete:
        return Run("document.execCommand('delete')");
    case EditCommand::SelectAll:
        return triggerPageAction(QWebEnginePage::SelectAll);
    }
}

void BrowserView::BeginToPrint() {
    ++m_prints;
    m_page->SetPrinted(true);
    FetchNothing(*m_page, true);
}

void BrowserView::OnPrinted() {
    if (--m_prints > 0)
        return;
    m_page->SetPrinted(false);
    if (m_hasEnded)
        End();
    else
        FetchNothing(*m_page, false);
}

void BrowserView::PrintToFile(const QString& pdfFile) {
    PrintToFile(pdfFile, QPrinter());
}

// The engine would follow a link.
void BrowserView::PrintToFile(const QString& pdfFile, const QPrinter& printer) {
    const auto folder = std::make_shared<QTemporaryDir>();
    const QString printed = folder->filePath("print.pdf");
    auto* const job = new QObject(this); // each print has its own: several may be under way
    const auto save = [job, folder, printed, pdfFile](const QString& file, bool isPrinted) {
        if (file != printed)
            return;
        job->deleteLater();
        if (!isPrinted || !Copy(printed, pdfFile))
            TellThatPrintIsNotSaved(pdfFile);
    };
    connect(this, &QWebEngineView::pdfPrintingFinished, job, save);
    BeginToPrint();
    printToPdf(printed, printer.pageLayout(), printer.pageRanges());
}

void BrowserView::Print() {
    if (std::exchange(m_asksPrintServer, true))
        return;
    AskPrintServer(this, [this](bool answers) {
        m_asksPrintServer = false;
        if (answers)
            return ShowPrintDialog();
        Tell(TextOfId("The print server doesn't answer."));
    });
}

void BrowserView::ShowPrintDialog() {
    constexpr int kDotsPerInch = 300; // the engine sends pages as pictures
    constexpr int kMargin = 18;       // in millimetres; it takes none from a page's style
    const auto printer = std::make_shared<QPrinter>(QPrinter::HighResolution);
    printer->setResolution(kDotsPerInch);
    printer->setPageMargins({kMargin, kMargin, kMargin, kMargin}, QPageLayout::Millimeter);
    printer->setDocName(NameOfPrint(title()));
    auto* dialog = new QPrintDialog(printer.get(), this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    connect(dialog, &QDialog::accepted, this, [this, printer] {
        if (printer->outputFormat() == QPrinter::PdfFormat)
            return AskWhereToSave(Window::Of(this), printer->docName(),
                                  [view = QPointer(this), printer](const QString& file) {
                                      if (view && !view->m_hasEnded)
                                          view->PrintToFile(file, *printer);
                                      else
                                          TellThatPrintIsNotSaved(file);
                                  });
        BeginToPrint();
        const auto release = [printer] {}; // the engine prints in the background
        connect(this, &QWebEngineView::printFinished, this, release, Qt::SingleShotConnection);
        print(printer.get());
    });
    dialog->open();
    NameNoFileIn(*dialog);
}

void BrowserView::Download(const QString& url) {
    QUrl address(url);
    if (address.scheme().startsWith("http"))
        address.setFragment(QUuid::createUuid().toString(QUuid::Id128));
    // What stands within the text of a mail has no name.
    m_wanted[KeyOf(address)] = address.scheme() == "data" ? QString() : address.fileName();
    m_page->download(address);
}

// A page may ask for downloads too; those are not accepted. Only what has arrived tells whether it is a
// picture, and of which kind.
void BrowserView::OnDownload(QWebEngineDownloadRequest* request) {
    const auto wanted = m_wanted.find(KeyOf(request->url()));
    if (wanted == m_wanted.end())
        return;
    const QString name = *wanted;
    m_wanted.erase(wanted);
    const auto folder = std::make_shared<QTemporaryDir>();
    request->setDownloadDirectory(folder->path());
    request->setDownloadFileName("picture");
    // A server that never ends would fill the disk.
    connect(request, &QWebEngineDownloadRequest::receivedBytesChanged, request, [request] {
        constexpr qint64 kLargestPicture = 500'000'000;
        if (request->receivedBytes() > kLargestPicture)
            request->cancel();
    });
    // The engine would wait for somebody to resume it.
    connect(request, &QWebEngineDownloadRequest::stateChanged, request, [request](auto state) {
        if (state == QWebEngineDownloadRequest::DownloadInterrupted)
            request->cancel();
    });
    connect(request, &QWebEngineDownloadRequest::isFinishedChanged, request, [request, folder, name] {
        const QString file = folder->filePath("picture");
        const QMimeType type = TypeOf(file, request->mimeType());
        if (request->state() != QWebEngineDownloadRequest::DownloadCompleted ||
            !type.name().startsWith("image/"))
            return TellThatItIsNotSaved();
        AskWhereToSave(nullptr, NameOfPicture(name, type), [folder, file](const QString& path) {
            if (!Copy(file, path))
                TellThatItIsNotSaved();
        });
    });
    request->accept();
}

void BrowserView::ViewSource() {
    m_page->toHtml([view = QPointer(this)](const QString& html) {
        if (!view || html.isEmpty()) // a page that is destroyed answers with nothing
            return;
        auto* source = new QPlainTextEdit(html, view->window());
        source->setWindowFlag(Qt::Window);
        source->setAttribute(Qt::WA_DeleteOnClose);
        source->setWindowTitle(tr("Page source"));
        source->setReadOnly(true);
        source->resize(800, 600);
        source->show();
    });
}

// The engine ends the program when a page stops or goes while it is printed, or while the engine is just
// handing it a picture, on a thread of its own. Out of sight it gets no more of those.
void BrowserView::End() {
    constexpr int kLastPicture = 1000; // milliseconds
    m_hasEnded = true;
    FetchNothing(*m_page, true);
    if (m_prints > 0)
        return;
    stop();
    QTimer::singleShot(kLastPicture, this, &QObject::deleteLater);
}

void BrowserView::contextMenuEvent(QContextMenuEvent* event) {
    StandInForPointer(event->globalPos()); // it may come from a key
    const auto click = DescribeClick(*lastContextMenuRequest());
    const auto report = [this, click] {
        if (const auto handler = m_client->menuHandler)
            Guarded("browser menu", [&] { handler->OnContextMenu(click.Get()); });
    };
    QMetaObject::invokeMethod(this, report, Qt::QueuedConnection);
}

} // namespace Viewkit
