#include "DllUIWrapper/wrapper/ScreenCaptureWrapper.h"

#include "DllUIWrapper/helper/Callback.h"
#include "kernel/Extcore.h"

#include <boost/make_shared.hpp>

namespace Varnu::ThirdP {
namespace {

class CScreenCaptureWrapperCallback
    : public CFunctionObjectT<CScreenCaptureWrapperCallback, IScreenCaptureCallback,
                              CZQScreenCaptureWrapper::ImageFunction> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnGetImage(ZQ::Services::INativeImage* image) override {
        if (const CMiniComPointerT held(image); held)
            _Call(image);
    }
    void OnCancel() override {}
};

} // namespace

bool CZQScreenCaptureWrapper::IsAvailable() {
    return GetExtcore()->IsExists(kScreenCaptureId);
}

boost::shared_ptr<CZQScreenCaptureWrapper>
CZQScreenCaptureWrapper::StartCapture(const ImageFunction& function) {
    const auto capture = boost::make_shared<CZQScreenCaptureWrapper>();
    capture->Start(function);
    return capture;
}

void CZQScreenCaptureWrapper::Start(const ImageFunction& function) {
    m_component = ExtcoreNS::CreateComponent<IScreenCaptureLib>(kScreenCaptureId);
    if (!m_component)
        return;
    m_component->SetCallback(new CScreenCaptureWrapperCallback(function));
    m_component->StartCapture();
}

} // namespace Varnu::ThirdP
