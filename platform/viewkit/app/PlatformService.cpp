#include "platform/viewkit/Dialogs.h"
#include "platform/viewkit/Services.h"
#include "platform/viewkit/TestingOpener.h"
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/app/Services.h"
#include "platform/viewkit/app/Text.h"
#include "platform/viewkit/image/Image.h"
#include "platform/viewkit/layout/LayoutFile.h"

#include <QDesktopServices>
#include <QIcon>
#include <QMimeDatabase>
#include <QUrl>

namespace Viewkit {
namespace {

std::function<void(const std::string&)> s_testOpener;

bool Open(const QUrl& url, const wchar_t* written) {
    if (s_testOpener) {
        s_testOpener(FromWide(written).toStdString());
        return true;
    }
    const bool opened = QDesktopServices::openUrl(url);
    if (!opened)
        Services()->GetDialogService()->Toast(
            TextOfId("No program on this computer opens this.").toStdWString().c_str());
    return opened;
}

class PlatformService : public CBaseMiniComImplT<PlatformService, ZQ::Services::INativePlatformService> {
public:
    bool OpenFile(const wchar_t* path) override { return Open(QUrl::fromLocalFile(FromWide(path)), path); }
    void OpenUrl(const wchar_t* url) override { Open(QUrl(FromWide(url)), url); }

    bool GetIconByExt(const wchar_t* extension, ZQ::Services::INativeImage** out) override {
        constexpr int kSize = 32;
        QString name = FromWide(extension);
        if (!name.startsWith('.'))
            name.prepend('.');
        const QMimeType type = QMimeDatabase().mimeTypeForFile("file" + name, QMimeDatabase::MatchExtension);
        const QIcon icon = QIcon::fromTheme(type.iconName(), QIcon::fromTheme(type.genericIconName()));
        CMiniComPointerT<ZQ::Services::INativeImage> image = Image::From(icon.pixmap(kSize).toImage());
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
    Viewkit::s_testOpener = std::move(opener);
}
