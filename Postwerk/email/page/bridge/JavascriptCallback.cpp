/*
 * Sorts what a page sends. Text that begins with kCmdTag goes to PostPageCommand; the rest is read
 * as JSON and chosen by its uri, then its event, then its type. Requests for data are posted to
 * the UI loop, and their answers come back later through AnswerPage, while commands are
 * acknowledged at once with a null answer.
 */
#include "Postwerk/email/page/bridge/JavascriptCallback.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/cipher/Base64.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "DllUIWrapper/wrapper/OSCallManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/page/PageActions.h"
#include "Postwerk/email/page/bridge/PageCommands.h"
#include "Postwerk/email/page/data/EMailJSDataProvider.h"
#include "Postwerk/email/sync/download/AttachmentFiles.h"
#include "platform/json11/ParseOrNull.h"
#include "platform/viewkit/Exchange.h"

namespace Varnu::UI {
namespace {

using json11::Json;

void PutImageOnClipboard(const std::string& base64) {
    const std::string bytes = DecodeBase64(base64);
    auto* const services = CDllApplication::GetServices();
    const CMiniComPointerT<ZQ::Services::INativeImage> image =
        services->GetImageService()->Decode(bytes.data(), int(bytes.size()));
    // Bytes that give no image leave the clipboard as it was.
    if (image)
        services->GetClipboardService()->SetImage(image.Get());
}

// A file of an appointment.
void OpenFileByInfo(const Json& file) {
    enum { kLocalFile = 0, kCloudFile = 2 };
    // json11 gives 0 for a missing number, so a file without a type counts as local. For a cloud
    // file, content is a string that holds JSON itself and is parsed a second time.
    if (file["fileType"].int_value() == kLocalFile)
        PluginNS::AttachmentFiles::Open(CCodecConvertHelper::Utf8ToUnicode(file["fullPath"].string_value()));
    else if (file["fileType"].int_value() == kCloudFile)
        OSCallWrapper::OpenLink(json11::ParseOrNull(file["content"].string_value())["url"].string_value());
}

void PostDataRequest(const boost::shared_ptr<CEMailContext>& context, const std::string& request,
                     const CMiniComPointerT<IJavascriptCallbackAsync>& reply) {
    // The copies, the counted reply among them, keep what the request needs after OnCall has
    // returned. The services are looked up when the posted function runs, as the account may have
    // lost them by then.
    UILoop::Post([=] {
        if (const auto services = context ? context->AppRes() : nullptr)
            services->EMailJSDataProvider()->AsyncGetJson(request, [reply](const std::string& answer) {
                if (!answer.empty())
                    AnswerPage(reply, answer);
            });
    });
}

} // namespace

void CJavascriptCallbackImpl::OnCall(const char*, const char* text, bool* handled,
                                     IJavascriptCallbackAsync* reply) {
    if (!text)
        return;
    // The command stands before the || so that it is posted even when *handled is already true,
    // and a true value is never set back.
    if (std::string_view(text).starts_with(kCmdTag)) {
        *handled = PostPageCommand(GetContext(), m_view, text) || *handled;
        if (*handled && reply)
            reply->Answer(nullptr);
        return;
    }
    const Json call = json11::ParseOrNull(text);
    // Both references point into call or to json11's empty string, so call has to stay alive and
    // unchanged below.
    const std::string &uri = call["uri"].string_value(), &type = call["type"].string_value();
    if (uri == "/zorvan/resource/clipboard") {
        if (type == "putImage")
            PutImageOnClipboard(call["base64"].string_value());
    } else if (uri == "/zorvan/file") {
        if (type == "openFileByInfo")
            OpenFileByInfo(call["fileInfo"]);
        else if (type == "openFileMenuByInfo" && GetContext())
            UILoop::Post([context = GetContext(), files = call["fileInfos"].array_items()] {
                CPageActions::Table().popupForEventAttachments(context, files);
            });
    } else if (uri == "/3p/taskboard") {
        // Not ours, whatever its type.
    } else if (call["event"].string_value() == "page_init") {
        *handled = true;
    } else if (IEMailJSDataProvider::IsRequestType(type)) {
        *handled = true;
        // A request may name another account than the view's. If none has that address, the
        // context is null and no answer is sent, though the call counts as handled.
        PostDataRequest(FindAccount(call["account"].string_value(), GetContext()), text, reply);
    }
}

void AnswerPage(const CMiniComPointerT<IJavascriptCallbackAsync>& reply, const std::string& text) {
    if (!reply)
        return;
    CMiniComPointerT<IDllStringA> answer;
    DllUtils::StringToDllString(text, answer.Receive());
    reply->Answer(answer.Get());
}

} // namespace Varnu::UI
