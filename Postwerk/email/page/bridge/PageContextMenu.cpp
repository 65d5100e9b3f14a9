#include "Postwerk/email/page/bridge/PageContextMenu.h"

#include "DllUIWrapper/controls/menu/MenuCallback.h"
#include "DllUIWrapper/controls/menu/PopupXmlMenuWrapper.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "DllUIWrapper/platform/ClipboardHelper.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "DllUIWrapper/wrapper/ChromeView.h"
#include "DllUIWrapper/wrapper/OSCallManager.h"
#include "Postwerk/email/page/BrowseIdToCtxIdManager.h"
#include "Postwerk/email/page/bridge/PageAttachments.h"
#include "Postwerk/email/page/bridge/PageLinks.h"
#include "Postwerk/helper/AddressText.h"

#include <boost/algorithm/string.hpp>

#include <algorithm>

namespace Varnu::UI {
namespace {

enum Command {
    Copy = 1,
    SelectAll,
    OpenImage = 20,
    SaveImage,
    CopyImage,
    OpenLink = 30,
    ViewSource,
    CopyAddress
};

bool IsWithinText(const std::string& url) {
    return boost::istarts_with(url, "data:");
}

// Of a person it is what one would write into a mail's head, without the name that a stranger's link gives
// them: it would stand there alone. In some windows, a line's end would run what stands before it.
std::wstring AddressToCopy(const std::string& url) {
    constexpr std::string_view kMail = "mailto:";
    if (!boost::istarts_with(url, kMail))
        return CCodecConvertHelper::Utf8ToUnicode(url);
    std::string address = CWebURLEncoder::Decode(url.substr(kMail.size(), url.find('?') - kMail.size()));
    std::ranges::replace_if(
        address, [](unsigned char c) { return c < ' '; }, ' ');
    if (address.find('<') != address.npos) {
        std::vector<std::string> words;
        boost::split(words, address, boost::is_any_of(" <>\",;:()"));
        std::erase_if(words, [](const std::string& word) { return word.find('@') == word.npos; });
        address = boost::join(words, ", ");
    }
    return CCodecConvertHelper::Utf8ToUnicode(address);
}

// What one menu acts on. The address is that of the picture or of the link.
struct ChromeViewMenuCb {
    boost::shared_ptr<CEMailContext> context;
    boost::shared_ptr<CChromeView> view;
    std::string url;

    void operator()(int command) const {
        switch (command) {
        case Copy:
            return view->Copy();
        case SelectAll:
            return view->SelectAll();
        case OpenImage:
            return IsWebAddress(url) ? OSCallWrapper::OpenLink(url)
                                     : PageAttachments::OpenPicture(*context, url);
        case SaveImage:
            return IsWebAddress(url) || IsWithinText(url) ? view->Download(url)
                                                          : PageAttachments::SavePicture(*context, url);
        case CopyImage:
            return view->CallJS("nativeBridge.copyImgAtCursor();");
        case OpenLink:
            if (!PageLinks::Follow(context, url))
                OSCallWrapper::OpenLink(url);
            return;
        case ViewSource:
            return view->ViewSource();
        case CopyAddress:
            return ClipboardHelper::SetText(AddressToCopy(url));
        }
    }
};

} // namespace

void ChromeContextMenuHandlerImpl::OnContextMenu(IChromeContextMenuParam* click) {
    const auto view = m_view.lock();
    const auto context = view ? G::BrowseIdToCtxIdManager()->GetContext(view->GetBrowserId()) : nullptr;
    if (!context)
        return;
    CMiniComPointerT<IDllStringA> url;
    const char* file = nullptr;
    if (click->IsImage())
        file = click->GetImageUrl(url.Receive()) ? "menu/chrome_view_image.xml" : nullptr;
    else if (click->IsLink())
        file = click->GetLinkUrl(url.Receive()) ? "menu/chrome_view_link.xml" : nullptr;
    else if (click->IsSelectedText())
        file = "menu/chrome_view_text.xml";
    if (!file)
        return;
    UILoop::Post([file, chosen = ChromeViewMenuCb{context, view, url ? url->GetCString() : ""}] {
        CPopupXmlMenuWrapper menu;
        menu.LoadMenu(file);
        menu.SetCallback(new CMenuFunction(chosen));
        menu.PopupAtClick();
    });
}

} // namespace Varnu::UI
