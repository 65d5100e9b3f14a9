#pragma once

#include "platform/viewkit/ScreenCapture.h"

#include <boost/function.hpp>
#include <boost/shared_ptr.hpp>

namespace Varnu::ThirdP {

// One capture of the screen. Without the component, and for a cancel, nothing is reported. UI thread.
class CZQScreenCaptureWrapper {
public:
    using ImageFunction = boost::function<void(ZQ::Services::INativeImage*)>;

    static bool IsAvailable();
    static boost::shared_ptr<CZQScreenCaptureWrapper> StartCapture(const ImageFunction& function);
    void Start(const ImageFunction& function);

private:
    CMiniComPointerT<IScreenCaptureLib> m_component;
};

} // namespace Varnu::ThirdP
