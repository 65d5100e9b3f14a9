/*
 * Carries text, files, pictures and web addresses between Qt's clipboard and the native interface.
 * Writing goes through Clipboard(), reading through Content(), and both are null while Qt is not
 * there: setters then do nothing and getters report that nothing was found. What was copied is
 * sorted before it is handed out, so that a picture that comes with plain text doesn't count as a
 * picture, nor a browser's link as a file.
 */
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/exchange/ExchangeData.h"
#include "platform/viewkit/image/Image.h"

#include <QClipboard>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QMimeData>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string_view>
#include <vector>

#if QT_CONFIG(xcb)
#include <xcb/xcb.h>
#endif

namespace Viewkit {
namespace {

using namespace ZQ::Services;

// In characters of the encoded address. GetUrl cuts a longer one to this length.
constexpr int kLongestUrl = 2048;

// Qt also takes the link for a file that a browser gives along with copied words, and a web page may have
// chosen that one. What was really offered only the X server knows.
bool IsBrowsersLink([[maybe_unused]] const QMimeData& content) {
#if QT_CONFIG(xcb)
    // On X11, TARGETS lists the formats that the owner of the clipboard offers, as atoms. If the
    // list is empty or the display isn't X11, nothing can be told and the files count.
    const QByteArray offered = content.data("TARGETS");
    const auto* const display = qApp->nativeInterface<QNativeInterface::QX11Application>();
    if (offered.isEmpty() || !display)
        return false;
    constexpr std::string_view kFiles = "text/uri-list";
    // `true` asks for the atom only if it exists already. xcb allocates the reply with malloc,
    // hence std::free, and gives null on failure.
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> files(
        xcb_intern_atom_reply(display->connection(),
                              xcb_intern_atom(display->connection(), true, kFiles.size(), kFiles.data()),
                              nullptr),
        &std::free);
    // An atom has four bytes, so 40 bytes make ten formats. They are copied because a byte array
    // promises no alignment for atoms.
    std::vector<xcb_atom_t> formats(offered.size() / sizeof(xcb_atom_t));
    std::memcpy(formats.data(), offered.data(), formats.size() * sizeof(xcb_atom_t));
    // Files that were really offered have text/uri-list among the formats. If it is missing, Qt
    // made the file out of a link. Without a reply the files count.
    return files && std::ranges::find(formats, files->atom) == formats.end();
#else
    return false;
#endif
}

class ClipboardService : public INativeClipboardService {
public:
    void SetText(const wchar_t* text) override {
        if (auto* clipboard = Clipboard())
            clipboard->setText(QString::fromWCharArray(text));
    }

    bool GetText(IDllStringW** out) override {
        const QString text = ReceivedData(Content()).Text();
        // `out` is written only when there is text. Detach passes the reference on to the caller.
        if (!text.isEmpty())
            *out = ToDllString(text).Detach();
        return !text.isEmpty();
    }

    ZQ::UI::IWriteExchangeData* CreateExchangeData() override { return new ExchangeData; }

    void SetExchangeData(ZQ::UI::IWriteExchangeData* data) override {
        // Data of another class, or null, casts to null and leaves the clipboard as it was. The
        // clipboard takes ownership of the QMimeData, hence the release.
        auto* own = dynamic_cast<ExchangeData*>(data);
        if (auto* clipboard = Clipboard(); clipboard && own)
            clipboard->setMimeData(own->ToMime().release());
    }

    void SetImage(INativeImage* image) override {
        const QImage pixels = PixelsOf(image);
        if (auto* clipboard = Clipboard(); clipboard && !pixels.isNull())
            clipboard->setImage(pixels);
    }

    // Office programs add a picture of the text or table that was copied.
    bool HasImage() override {
        return Content() && Content()->hasImage() && !Content()->hasFormat("text/plain");
    }
    INativeImage* GetImage() override {
        return HasImage() ? Image::From(qvariant_cast<QImage>(Content()->imageData())) : nullptr;
    }

    // Content() may be null, but HasFiles() is false then, and the dereference is never reached.
    bool HasFiles() override { return ReceivedData(Content()).HasFiles() && !IsBrowsersLink(*Content()); }
    bool GetFiles(IDllList** out) override { return HasFiles() && ReceivedData(Content()).GetFiles(out); }

    bool HasUrl() override { return !ReceivedData(Content()).WebAddress().isEmpty(); }
    bool GetUrl(IDllStringW** out) override {
        // Fully encoded, the address is plain ASCII, so the cut can't split a character in two.
        const QString url = ReceivedData(Content()).WebAddress().toString(QUrl::FullyEncoded);
        if (url.isEmpty())
            return false;
        *out = ToDllString(url.left(kLongestUrl)).Detach();
        return true;
    }

    bool IsSilent() override {
        constexpr int kPatience = 2000; // milliseconds; Qt has more
        QElapsedTimer time;
        // The clock starts before the content is fetched, since fetching may wait for the program
        // that owns the clipboard. Missing data after 100 ms is just missing; after 2500 ms the
        // owner counts as silent.
        time.start();
        const QMimeData* const content = Content();
        // Some tell what there is, and then don't hand it over.
        const bool isMissing =
            content && (content->formats().isEmpty() || (content->hasText() && content->text().isEmpty()));
        return isMissing && time.elapsed() > kPatience;
    }

    bool GetPng(IDllBuffer** out) override {
        // Hands on the PNG bytes as offered. HasImage is also true for other picture formats, so
        // the signature decides whether these are PNG.
        const QByteArray bytes = HasImage() ? Content()->data("image/png") : QByteArray();
        if (!bytes.startsWith("\x89PNG"))
            return false;
        *out = static_cast<IDllBuffer*>(CreateCommonData("IDllBuffer"));
        (*out)->Set(bytes.constData(), static_cast<int>(bytes.size()));
        return true;
    }

private:
    // Null while Qt is not there.
    static QClipboard* Clipboard() { return qGuiApp ? QGuiApplication::clipboard() : nullptr; }
    // The clipboard owns this object and may replace it when something else is copied, so it is
    // asked for anew and not kept.
    static const QMimeData* Content() { return Clipboard() ? Clipboard()->mimeData() : nullptr; }
};

const ProvidesService<INativeClipboardService, ClipboardService> s_clipboard;

} // namespace
} // namespace Viewkit
