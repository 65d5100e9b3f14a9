#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/exchange/ExchangeData.h"
#include "platform/viewkit/image/Image.h"

#include <QClipboard>
#include <QGuiApplication>

namespace Viewkit {
namespace {

using namespace ZQ::Services;

constexpr int kLongestUrl = 2048;

class ClipboardService : public INativeClipboardService {
public:
    void SetText(const wchar_t* text) override {
        if (auto* clipboard = Clipboard())
            clipboard->setText(QString::fromWCharArray(text));
    }

    ZQ::UI::IWriteExchangeData* CreateExchangeData() override { return new ExchangeData; }

    void SetExchangeData(ZQ::UI::IWriteExchangeData* data) override {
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

    bool HasFiles() override { return ReceivedData(Content()).HasFiles(); }
    bool GetFiles(IDllList** out) override { return ReceivedData(Content()).GetFiles(out); }

    bool HasUrl() override { return !ReceivedData(Content()).WebAddress().isEmpty(); }
    bool GetUrl(IDllStringW** out) override {
        const QString url = ReceivedData(Content()).WebAddress().toString(QUrl::FullyEncoded);
        if (url.isEmpty())
            return false;
        *out = ToDllString(url.left(kLongestUrl)).Detach();
        return true;
    }

private:
    // Null while Qt is not there.
    static QClipboard* Clipboard() { return qGuiApp ? QGuiApplication::clipboard() : nullptr; }
    static const QMimeData* Content() { return Clipboard() ? Clipboard()->mimeData() : nullptr; }
};

const ProvidesService<INativeClipboardService, ClipboardService> s_clipboard;

} // namespace
} // namespace Viewkit
