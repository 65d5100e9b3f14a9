#include "platform/viewkit/Services.h"
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/app/Text.h"
#include "platform/viewkit/image/Image.h"

#include <QDesktopServices>
#include <QIcon>
#include <QMimeDatabase>
#include <QUrl>

namespace Viewkit {
namespace {

class PlatformService : public CBaseMiniComImplT<PlatformService, ZQ::Services::INativePlatformService> {
public:
    bool OpenFile(const wchar_t* path) override {
        return QDesktopServices::openUrl(QUrl::fromLocalFile(FromWide(path)));
    }
    void OpenUrl(const wchar_t* url) override { QDesktopServices::openUrl(QUrl(FromWide(url))); }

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
