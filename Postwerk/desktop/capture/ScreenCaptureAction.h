#pragma once

#include "DllUIWrapper/wrapper/ScreenCaptureWrapper.h"

#include <string>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::ThirdP {

// Lets the person take a picture of the screen. Each returns at once, and its function is called only when
// there is a picture; without the capture component a toast says so. UI thread.
class IScreenCaptureAction {
public:
    static void StartCapture(const boost::shared_ptr<CEMailContext>& context,
                             const CZQScreenCaptureWrapper::ImageFunction& onImage);

    // The program doesn't call what follows.

    // As a PNG file in the temporary folder, named after its content.
    static void StartCaptureAsTmpFile(const boost::shared_ptr<CEMailContext>& context,
                                      const boost::function<void(const std::wstring& path)>& onFile);
};

} // namespace Varnu::ThirdP
