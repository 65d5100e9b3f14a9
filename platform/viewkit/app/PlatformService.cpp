/*
 * Opens files and addresses with the desktop's programs and finds icons for file extensions.
 * OpenFile and OpenUrl both go through Open, which tries xdg-open first where that applies and
 * Qt's own way otherwise. A failure reaches the person as a toast, at once or when the helper
 * process has ended.
 */
#include "platform/viewkit/Dialogs.h"
#include "platform/viewkit/Services.h"
#include "platform/viewkit/TestingOpener.h"
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/app/Services.h"
#include "platform/viewkit/app/Text.h"
#include "platform/viewkit/image/Image.h"
#include "platform/viewkit/layout/LayoutFile.h"

#include <QDeadlineTimer>
#include <QDesktopServices>
#include <QFile>
#include <QGuiApplication>
#include <QIcon>
#include <QMimeDatabase>
#include <QProcess>
#include <QStandardPaths>
#include <QUrl>

#include <unistd.h>

namespace Viewkit {
namespace {

std::function<void(const std::string&)> s_testOpener;

void TellThatNothingOpens() {
    Services()->GetDialogService()->Toast(
        TextOfId("No program on this computer opens this.").toStdWString().c_str());
}

// The toolkit does the same on an X desktop, but doesn't wait for the answer. False where it has other ways.
bool AskDesktop(const QUrl& url) {
    constexpr int kNoProgram = 3, kRefused = 4;
    constexpr int kPatience = 10'000; // milliseconds; later it is the opened program that has ended
    const QString opener = QStandardPaths::findExecutable("xdg-open");
    if (QGuiApplication::platformName() != "xcb" || opener.isEmpty() || QFile::exists("/.flatpak-info"))
        return false;
    // It isn't ended with this program, as it may be the one that shows the file.
    auto* const process = new QProcess;
    process->setStandardInputFile(QProcess::nullDevice());
    process->setProcessChannelMode(QProcess::ForwardedChannels);
    // A session of its own keeps the terminal's Ctrl+C and hangup, meant for this program, away
    // from the opener.
    process->setChildProcessModifier([] { setsid(); });
    // The process has no parent, so this handler is what deletes it. The deadline starts here:
    // code 3 after one second shows the toast, while the same code after fifteen seconds is taken
    // as the opened program's own and ignored.
    QObject::connect(process, &QProcess::finished,
                     [process, begin = QDeadlineTimer(kPatience)](int code, QProcess::ExitStatus) {
                         if ((code == kNoProgram || code == kRefused) && !begin.hasExpired())
                             TellThatNothingOpens();
                         process->deleteLater();
                     });
    process->start(opener, {QString::fromLatin1(url.toEncoded())});
    // True says only that the opener was asked; a refusal comes later, through the handler above.
    return true;
}

bool Open(const QUrl& url, const wchar_t* written) {
    // A test's opener gets the text as the caller wrote it, not the URL made from it, and nothing
    // is opened.
    if (s_testOpener) {
        s_testOpener(FromWide(written).toStdString());
        return true;
    }
    const bool opened = AskDesktop(url) || QDesktopServices::openUrl(url);
    if (!opened)
        TellThatNothingOpens();
    return opened;
}

class PlatformService : public CBaseMiniComImplT<PlatformService, ZQ::Services::INativePlatformService> {
public:
    bool OpenFile(const wchar_t* path) override { return Open(QUrl::fromLocalFile(FromWide(path)), path); }
    void OpenUrl(const wchar_t* url) override { Open(QUrl(FromWide(url)), url); }

    bool GetIconByExt(const wchar_t* extension, ZQ::Services::INativeImage** out) override {
        constexpr int kSize = 32;
        QString name = FromWide(extension);
        // "pdf" and ".pdf" both become "file.pdf". The lookup goes by the name alone, so no such
        // file has to exist.
        if (!name.startsWith('.'))
            name.prepend('.');
        const QMimeType type = QMimeDatabase().mimeTypeForFile("file" + name, QMimeDatabase::MatchExtension);
        const QIcon icon = QIcon::fromTheme(type.iconName(), QIcon::fromTheme(type.genericIconName()));
        CMiniComPointerT<ZQ::Services::INativeImage> image = Image::From(icon.pixmap(kSize).toImage());
        // Without a picture the caller's pointer stays untouched; otherwise Detach hands the
        // reference over to the caller.
        if (!image)
            return false;
        *out = image.Detach();
        return true;
    }
};

const ProvidesFeature<ZQ::Services::INativePlatformService, PlatformService>
    provider("INativePlatformService");

} // namespace
} // namespace Viewkit

void ZQ::Testing::SetOpener(std::function<void(const std::string&)> opener) {
    // An empty function brings back the real opening.
    Viewkit::s_testOpener = std::move(opener);
}
