#include "Postwerk/desktop/capture/ScreenCaptureAction.h"

#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/cipher/SecurityHelper.h"
#include "DllUIWrapper/helper/file/SafeFileHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/wrapper/ImageProcessor.h"

#include <boost/make_shared.hpp>

namespace Varnu::ThirdP {

void IScreenCaptureAction::StartCapture(const boost::shared_ptr<CEMailContext>&,
                                        const CZQScreenCaptureWrapper::ImageFunction& onImage) {
    if (!CZQScreenCaptureWrapper::IsAvailable())
        return UI::Dlg::CToastDialog::ShowMessage(LangUtils::GetMText("Capture Component is missing."));
    // The function holds the capture until the component lets go of it.
    const auto capture = boost::make_shared<CZQScreenCaptureWrapper>();
    capture->Start([capture, onImage](ZQ::Services::INativeImage* image) { CallCopy(onImage, image); });
}

void IScreenCaptureAction::StartCaptureAsTmpFile(const boost::shared_ptr<CEMailContext>& context,
                                                 const boost::function<void(const std::wstring&)>& onFile) {
    StartCapture(context, [onFile](ZQ::Services::INativeImage* image) {
        std::vector<unsigned char> png;
        if (!CImageProcessor::ConvertToPng(image, png))
            return;
        const std::wstring path =
            CGlobalPathManager::GetTempFile(Helper::CSecurityHelper::Md5ToString(png) + ".png");
        if (CSafeFileHelper::WritePrivate(CCodecConvertHelper::UnicodeToUtf8(path),
                                          std::string(png.begin(), png.end())))
            CallCopy(onFile, path);
    });
}

} // namespace Varnu::ThirdP
