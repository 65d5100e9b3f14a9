/*
 * Shows the popup menus for the attachments of a mail, of the window that lists all attachments,
 * and of an event. The first two go through CAccountMenu and name files by keys, which they pass
 * to the attachment monitor of the services they are given with the command. An event's files are
 * JSON objects instead, which are opened directly from a path or a web address. The callbacks hold
 * copies of the keys or files, so they don't depend on the caller's arguments.
 */
#include "DllUIWrapper/controls/menu/MenuCallback.h"
#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/wrapper/OSCallManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/sync/download/AttachmentFiles.h"
#include "Postwerk/email/sync/download/EMailAttachmentMonitor.h"
#include "Postwerk/email/ui/menu/AccountMenu.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/email/ui/reading/EMailDisplayForm.h"
#include "Postwerk/helper/AddressText.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/algorithm/string.hpp>

#include <algorithm>

namespace Varnu::PluginNS {
namespace {

constexpr const char* kPlainMenu = "menu/email_attachment_menu.xml";
constexpr const char* kCloudMenu = "menu/email_cloud_attachment_menu.xml";

// The commands of those two, and of the menus of the window that lists all attachments.
enum { kOpen = 1, kSave };
// kListOpenMail has the same value as kSave, so a command means something just together with the
// menu it came from. kOpen is 1 in both.
enum { kListOpenMail = 2, kListSave };

// "fileType" of an event's file.
constexpr int kLocalFile = 0, kCloudFile = 2;

void OpenAll(CApplicationResource& services, const std::vector<std::string>& keys) {
    for (const std::string& key : keys)
        services.EMailAttachmentMonitor()->Open(key);
}

void OpenEventFile(const json11::Json& file) {
    // In json11 a missing "fileType" reads as null, which equals neither number, so nothing is
    // opened for such a file.
    if (file["fileType"] == kLocalFile) {
        AttachmentFiles::Open(CCodecConvertHelper::Utf8ToUnicode(file["fullPath"].string_value()));
    } else if (file["fileType"] == kCloudFile) {
        // "content" is a string that holds JSON itself, hence the second parse. A missing "url"
        // gives an empty string.
        const std::string url = json11::ParseOrNull(file["content"].string_value())["url"].string_value();
        // Other schemes start programs.
        if (IsWebAddress(url))
            OSCallWrapper::OpenUrl(CCodecConvertHelper::Utf8ToUnicode(url));
    }
}

} // namespace

void CEMailMenuUtils::PopupForEMailAttchment(const context_ptr& context, const std::string& keyList,
                                             const std::string& type) {
    std::vector<std::string> keys;
    // Splitting yields at least one key, even for an empty list, so keys.front() below exists.
    // "a,b" gives two keys and starts the download of both.
    boost::split(keys, keyList, [](char c) { return c == ','; });
    if (const auto services = context->AppRes(); keys.size() > 1) { // "Save all", which needs no menu
        if (services)
            services->EMailAttachmentMonitor()->DownloadAllInUI(keys);
        return;
    }
    CAccountMenu(context, type == "cloud" ? kCloudMenu : kPlainMenu)
        .Popup([keys](CApplicationResource& services, int command) {
            if (command == kOpen)
                OpenAll(services, keys);
            else if (command == kSave)
                services.EMailAttachmentMonitor()->Download(keys.front());
        });
}

void CEMailMenuUtils::PopupForAttachmentCenter(const context_ptr& context, const email_part_list_t& parts) {
    std::vector<std::string> keys;
    for (const auto& part : parts)
        keys.push_back(part->GetPrimaryKey());
    // 0 unless there is exactly one part, since several may belong to different mails.
    const int mailId = parts.size() == 1 ? parts.front()->GetEMailRecordId() : 0;

    // An empty list gets the menu for one file as well; opening then loops over nothing, and both
    // branches for saving check the number of keys.
    CAccountMenu menu(context, parts.size() < 2 ? "menu/email_attachment_center_menu.xml"
                                                : "menu/email_attachment_center_multi_menu.xml");
    menu.Popup([=](CApplicationResource& services, int command) {
        if (command == kOpen) {
            OpenAll(services, keys);
        } else if (command == kListOpenMail) {
            // Looked up when the command is chosen, as the mail may have gone while the menu was
            // open.
            if (const auto mail = services.EMailInfoManager()->GetEMail(mailId))
                DisplayEMailInForm(context, mail->GetGroupId(), 0);
            else
                UI::Dlg::CToastDialog::ShowMessage(LangUtils::GetMText("no such email."));
        } else if (command == kListSave && keys.size() == 1) {
            services.EMailAttachmentMonitor()->Download(keys.front());
        } else if (command == kListSave && !keys.empty()) {
            services.EMailAttachmentMonitor()->DownloadInAttCenterWindow(keys);
        }
    });
}

void CEMailMenuUtils::PopupForEventAttachment(const context_ptr&, std::vector<json11::Json> files) {
    // Cloud files mixed with others get the plain menu.
    const bool allInCloud =
        std::ranges::all_of(files, [](const json11::Json& file) { return file["fileType"] == kCloudFile; });
    UI::CPopupXmlMenuWrapper menu;
    menu.LoadMenu(allInCloud ? kCloudMenu : kPlainMenu);
    menu.RemoveMenuItem(kSave);
    // With saving removed, opening is what remains of the two commands, so the callback ignores
    // the number and opens each file.
    menu.SetCallback(new UI::CMenuFunction([files](int) { std::ranges::for_each(files, OpenEventFile); }));
    menu.PopupAtClick();
}

} // namespace Varnu::PluginNS
