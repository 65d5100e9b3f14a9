#pragma once

#include "DllUIWrapper/wrapper/ScreenCaptureWrapper.h"

#include <string>

// Pictures without a file get one before they go into the page. A path is empty when there is no picture or
// it could not be written. UI thread.
namespace Varnu::UI {

class CPictureFiles {
public:
    static std::string GetCopied(); // as PNG
    static std::wstring StorePasted(const std::string& png);
    static std::wstring StorePasted(ZQ::Services::INativeImage* image);
    static std::wstring StoreBase64(const std::string& text);
    // A copy, as the program that made the file deletes it.
    static std::wstring StoreFile(const std::string& address);
    // An archive holds a file of any size in a few bytes, and its copy would fill the disk.
    static bool IsTooLarge(const std::wstring& path);
    static void TellOfFailure();
};

} // namespace Varnu::UI

namespace Varnu::ThirdP {

class CZQScreenCaptureTmpFileWrapper {
public:
    void SetCallback(const boost::function<void(const std::wstring& path)>& callback) {
        m_callback = callback;
    }
    void StartCapture();

private:
    boost::shared_ptr<CZQScreenCaptureWrapper> m_capture;
    boost::function<void(const std::wstring&)> m_callback;
};

} // namespace Varnu::ThirdP
