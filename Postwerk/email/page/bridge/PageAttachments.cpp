/*
 * Turns attachment keys and picture addresses from a page into files for a drag, the clipboard, a
 * viewer or a download. Drag and Copy both rely on Collect, which finds the parts, reads the
 * stored ones and queues requests for the others; a drag does so when it starts, a copy at once.
 * Pictures are found through FindPicture by the local path in their address. DragPicture then goes
 * on through Drag with the part's key, while opening and saving go to the attachment monitor.
 */
#include "Postwerk/email/page/bridge/PageAttachments.h"

#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/cipher/Base64.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/wrapper/ChromeView.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/DownloadRequests.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailAttachmentSystemManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/model/part/EMailPartManager.h"
#include "Postwerk/email/protocol/EMailUtils.h"
#include "Postwerk/email/sync/download/AttachmentFiles.h"
#include "Postwerk/email/sync/download/EMailAttachmentMonitor.h"
#include "Postwerk/helper/MimeUtils.h"
#include "platform/viewkit/Exchange.h"

#include <boost/algorithm/string.hpp>

namespace Varnu::UI::PageAttachments {
namespace {

using namespace PluginNS;

// The name and the content at the same index belong to one file, so both lists must grow together.
struct files_t {
    std::vector<std::wstring> names;
    std::vector<std::string> contents;
    bool someAreMissing = false;

    void WriteTo(ZQ::UI::IWriteExchangeData& data) const {
        if (names.empty())
            return;
        CMiniComPointerT<IDllList> nameList, contentList;
        DllUtils::WStringListToDllList(names, nameList.Receive());
        DllUtils::BufferListToDllList(contents, contentList.Receive());
        data.SetFiles(nameList.Get(), contentList.Get());
    }
};

// Gives null for a key that can't be parsed, for an unknown mail and for a part that the mail
// doesn't have; Collect treats them alike.
boost::shared_ptr<CEMailAttachmentPartInfo> FindPart(CApplicationResource& services, const std::string& key) {
    int mailId = 0;
    std::string partId;
    if (!EMailUtils::ParseAttachmentKey(key, mailId, partId))
        return nullptr;
    const auto mail = services.EMailInfoManager()->GetEMail(mailId);
    return mail ? mail->GetEMailPartById(partId) : nullptr;
}

// No value means that the operation must stop: the services are gone or a key is bad. An empty
// files_t is a valid result, for instance when there are cloud parts alone.
std::optional<files_t> Collect(CEMailContext& context, const std::string& keyList) {
    const auto services = context.AppRes();
    if (!services)
        return std::nullopt;
    std::vector<std::string> keys;
    // Commas in a row count as one, so "a,,b" gives two keys, but "a," still gives an empty second
    // key, which is looked up like the others.
    boost::split(keys, keyList, boost::is_any_of(","), boost::token_compress_on);
    files_t files;
    for (const std::string& key : keys) {
        const auto part = FindPart(*services, key);
        if (!part)
            return std::nullopt;
        // A cloud part adds no file, and it doesn't count as missing either, so it is not
        // requested.
        if (boost::dynamic_pointer_cast<CEMailCloudPartInfo>(part))
            continue;
        std::string name;
        IEMailAttachmentSystemManager::bytes_t content;
        if (services->EMailAttachmentSystemManager()->Get(part->GetLocalPath(), name, content)) {
            files.names.push_back(CCodecConvertHelper::Utf8ToUnicode(name));
            // Get can succeed without a content pointer; the file then goes out empty, and the two
            // lists stay equally long.
            files.contents.push_back(content ? *content : std::string());
            continue;
        }
        // The loop goes on, so one call requests all missing files up to a bad key. Requests
        // queued before that key stay queued, although the caller gets no value.
        files.someAreMissing = true;
        services->EMailPartRequestQueue<IEMailPartRequests>()->Push(part->GetEMailRecordId(),
                                                                    part->GetPartId());
    }
    return files;
}

class DragSiteCallbackImpl : public CBaseMiniComImplT<DragSiteCallbackImpl, ZQ::UI::IDragSiteCallback> {
public:
    DragSiteCallbackImpl(const boost::shared_ptr<CEMailContext>& context, std::string keys)
        : m_context(context)
        , m_keys(std::move(keys)) {}

    // Stored files go into the drag even when others are missing, and the message tells the person
    // about the rest. With a bad key the data stays as it came.
    void OnStartDrag(ZQ::UI::IUIObject*, ZQ::UI::IWriteExchangeData* data) override {
        const auto files = Collect(*m_context, m_keys);
        if (!files)
            return;
        files->WriteTo(*data);
        if (files->someAreMissing)
            Dlg::CToastDialog::ShowMessage(LangUtils::GetMText("Attachment not download, please wait ..."));
    }
    void OnDragSourceCancel(ZQ::UI::IUIObject*) override {}
    void OnDragSourceDrop(ZQ::UI::IUIObject*) override {}

private:
    const boost::shared_ptr<CEMailContext> m_context;
    const std::string m_keys;
};

boost::shared_ptr<CEMailAttachmentPartInfo> FindPicture(CEMailContext& context, const std::string& url) {
    const auto services = context.AppRes();
    // The address is decoded before its beginning is compared, and case doesn't matter there. What
    // follows the 4 characters of the prefix is the local path: "CID:a1" looks for "a1".
    const std::string decoded = CWebURLEncoder::Decode(url);
    return services && boost::istarts_with(decoded, "cid:")
               ? services->EMailPartManager()->GetPartByLocalPath(decoded.substr(4))
               : nullptr;
}

// The person sees a picture and not its name, so no name may make the desktop open it as something else.
bool HasPictureName(const CEMailAttachmentPartInfo& part) {
    const std::string type = MimeUtils::GetMimeType("." + part.GetExt());
    // A type such as image/svg+xml passes the first test and fails the second, because an SVG file
    // is an XML document that can carry script.
    return type.starts_with("image/") && !type.ends_with("+xml");
}

} // namespace

void Drag(const boost::shared_ptr<CEMailContext>& context, CChromeView& view, const std::string& keys) {
    const CMiniComPointerT<ZQ::UI::IUIObject> control = view.GetControl();
    if (!control)
        return;
    // The site has to be in place before the drag starts and is taken off right after, so that a
    // later drag from this control doesn't offer the same files. OnStartDrag must therefore come
    // while StartDragDrop runs.
    control->SetDragSite(new DragSiteCallbackImpl(context, keys));
    view.StartDragDrop();
    control->SetDragSite(nullptr);
}

void Copy(CEMailContext& context, const std::string& keys) {
    // The files are collected before the clipboard is touched, so a bad key leaves its old content
    // in place.
    const auto files = Collect(context, keys);
    if (!files)
        return;
    auto* const clipboard = CDllApplication::GetServices()->GetClipboardService();
    const CMiniComPointerT<ZQ::UI::IWriteExchangeData> data = clipboard->CreateExchangeData();
    files->WriteTo(*data);
    clipboard->SetExchangeData(data.Get());
}

void OpenPicture(CEMailContext& context, const std::string& url) {
    if (boost::istarts_with(url, "data:")) // it stands within the text
        return LoopNS::CDbLoop::GetInstance()->Check().Post([url] {
            // The data stands behind the first comma. If there is none, find gives npos, adding 1
            // wraps to 0, and the whole address is decoded. The fixed name keeps the media type in
            // the address from choosing the extension.
            const std::wstring copy =
                AttachmentFiles::WriteCopy("picture.png", DecodeBase64(url.substr(url.find(',') + 1)));
            if (!copy.empty())
                AttachmentFiles::Open(copy);
        });
    const auto part = FindPicture(context, url);
    if (!part)
        return;
    // A part with an unfit name still opens, only under the fixed name: "photo.jpg" stays as it
    // is, "photo.exe" becomes "picture.png".
    context.AppRes()->EMailAttachmentMonitor()->OpenByLocalPath(
        part->GetLocalPath(),
        HasPictureName(*part) ? CCodecConvertHelper::Utf8ToUnicode(part->GetFileName()) : L"picture.png");
}

void DragPicture(const boost::shared_ptr<CEMailContext>& context, CChromeView& view, const std::string& url) {
    // A drag hands over the stored name and has no substitute for it, so a part whose name isn't a
    // picture's is not dragged at all.
    if (const auto part = FindPicture(*context, url); part && HasPictureName(*part))
        Drag(context, view, part->GetPrimaryKey());
}

void SavePicture(CEMailContext& context, const std::string& url) {
    if (const auto part = FindPicture(context, url))
        context.AppRes()->EMailAttachmentMonitor()->Download(part->GetPrimaryKey());
}

} // namespace Varnu::UI::PageAttachments
