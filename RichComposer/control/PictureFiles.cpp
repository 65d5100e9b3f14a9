/*
 * Turns pictures from the clipboard, from base64 text, from a capture or from a local file into
 * kept files, whose paths can then go into a mail. Pictures in memory become PNG bytes and go
 * through Store(), which gives them a fresh name, while an existing file is checked and copied.
 * Failure shows as an empty path, which callers have to test.
 */
#include "RichComposer/control/PictureFiles.h"

#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/cipher/Base64.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/KeptFiles.h"
#include "DllUIWrapper/wrapper/ImageProcessor.h"
#include "platform/viewkit/Exchange.h"

#include <cstring>
#include <ctime>
#include <filesystem>
#include <random>

namespace Varnu {
namespace {

// Without an image the result is empty.
std::string ToPng(ZQ::Services::INativeImage* image) {
    std::vector<unsigned char> bytes;
    if (image)
        CImageProcessor::ConvertToPng(image, bytes);
    return {bytes.begin(), bytes.end()};
}

// The name has a part that nobody can guess: a page may have named pictures, and is pasted into another mail.
std::wstring Store(const char* name, const std::string& content) {
    return CKeptFiles::Store(AnyFormatString(name, std::time(nullptr), std::random_device()()), content);
}

} // namespace

// PNG data that is already on the clipboard is taken as it is, and only otherwise is the image
// converted. The length is passed along because PNG data contains zero bytes.
std::string UI::CPictureFiles::GetCopied() {
    auto* const clipboard = CDllApplication::GetServices()->GetClipboardService();
    if (CMiniComPointerT<IDllBuffer> png; clipboard->GetPng(png.Receive()))
        return {static_cast<const char*>(png->GetData()), std::size_t(png->GetLength())};
    return ToPng(CMiniComPointerT(clipboard->GetImage()).Get());
}

std::wstring UI::CPictureFiles::StorePasted(const std::string& png) {
    return Store("paste_%1%_%2%.png", png);
}

std::wstring UI::CPictureFiles::StorePasted(ZQ::Services::INativeImage* image) {
    return StorePasted(ToPng(image));
}

std::wstring UI::CPictureFiles::StoreBase64(const std::string& text) {
    return Store("mac_capture_%1%_%2%.png", DecodeBase64(text));
}

// A web page may have written the address: by "%00" the path would end early, at any file of the person's. A
// link may have come with a stranger's archive.
std::wstring UI::CPictureFiles::StoreFile(const std::string& address) {
    const std::wstring path = Wide(CWebURLEncoder::Decode(address.substr(std::strlen("file://"))));
    const bool isItself = path.find(L'\0') == path.npos && FileActionUtils::FollowLink(path) == path;
    return isItself && !IsTooLarge(path) ? CKeptFiles::Copy(path) : L"";
}

bool UI::CPictureFiles::IsTooLarge(const std::wstring& path) {
    constexpr std::uintmax_t kLargest = 200'000'000;
    std::error_code error;
    const std::uintmax_t size = std::filesystem::file_size(Utf8(path), error);
    // On an error file_size() returns the largest number there is, so the error must be tested
    // too. A file that can't be measured thus isn't too large, nor is one of exactly 200,000,000
    // bytes.
    return !error && size > kLargest;
}

void UI::CPictureFiles::TellOfFailure() {
    Dlg::CToastDialog::ShowMessage(
        LangUtils::GetMText("The picture could not be inserted. The disk may be full."));
}

void ThirdP::CZQScreenCaptureTmpFileWrapper::StartCapture() {
    // The callback is copied when the capture starts, so SetCallback() has to come before, and a
    // later change doesn't reach a capture that is already running.
    m_capture =
        CZQScreenCaptureWrapper::StartCapture([callback = m_callback](ZQ::Services::INativeImage* image) {
            const std::wstring path = Store("capture_%1%_%2%.jpg", ToPng(image));
            if (callback)
                callback(path);
        });
}

} // namespace Varnu
