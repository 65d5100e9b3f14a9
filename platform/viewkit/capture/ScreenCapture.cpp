/*
 * Runs one screen capture per object and reports a picture or a cancel to the callback.
 * StartCapture asks the portal first; if that is unavailable, PickRegion puts a RegionPicker in
 * its place on X11. Both end in Finish, and CancelAll brings captures still running there at the
 * program's end.
 */
#include "platform/viewkit/ScreenCapture.h"

#include "kernel/Extcore.h"
#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/capture/PortalShot.h"
#include "platform/viewkit/capture/RegionPicker.h"
#include "platform/viewkit/image/Image.h"

#include <QGuiApplication>
#include <QScreen>

#include <set>

namespace Viewkit {
namespace {

// The desktop's own tool where it has one; else, on X11, a rectangle on a picture of the screen.
class ScreenCapture : public CBaseMiniComImplT<ScreenCapture, IScreenCaptureLib> {
public:
    void SetCallback(IScreenCaptureCallback* callback) override { m_callback = callback; }

    void StartCapture() override {
        // A start during a running capture does nothing.
        if (m_self)
            return;
        // The object holds itself, so it lives on if the caller lets go before the answer.
        m_self = this;
        s_running.insert(this);
        m_step = new PortalShot([this](const QImage& picture) { Finish(picture); }, [this] { PickRegion(); });
    }

    static void CancelAll() {
        // Not a plain loop over the set, because Finish erases from it. The step is deleted first,
        // so it can no longer answer.
        while (!s_running.empty()) {
            ScreenCapture* const capture = *s_running.begin();
            delete std::exchange(capture->m_step, nullptr);
            capture->Finish({});
        }
    }

private:
    void PickRegion() {
        if (QGuiApplication::platformName() != "xcb")
            return Finish({});
        QScreen* const screen = QGuiApplication::screenAt(QCursor::pos());
        // The portal step is still inside its own callback here, so it must not be deleted at
        // once.
        m_step->deleteLater();
        m_step = new RegionPicker(screen ? *screen : *QGuiApplication::primaryScreen(),
                                  [this](const QImage& picture) { Finish(picture); });
    }

    void Finish(QImage picture) {
        // Taking m_self into a local keeps the object alive to the end of this method. The
        // callback is taken too, so it serves one capture and has to be set again for the next.
        const auto self = std::exchange(m_self, {});
        const auto callback = std::exchange(m_callback, {});
        s_running.erase(this);
        if (m_step)
            std::exchange(m_step, nullptr)->deleteLater();
        picture.setDevicePixelRatio(1);
        const CMiniComPointerT<ZQ::Services::INativeImage> image(Image::From(picture));
        if (callback)
            Guarded("capture", [&] { image ? callback->OnGetImage(image.Get()) : callback->OnCancel(); });
    }

    static inline std::set<ScreenCapture*> s_running;

    CMiniComPointerT<ScreenCapture> m_self; // while it runs
    CMiniComPointerT<IScreenCaptureCallback> m_callback;
    QObject* m_step = nullptr; // what it waits for
};

EXTCORE_REGISTER(ScreenCapture, kScreenCaptureId);
const RunsIn s_end(Phase::AtEnd, ScreenCapture::CancelAll);

} // namespace
} // namespace Viewkit
