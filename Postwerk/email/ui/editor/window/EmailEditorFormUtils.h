#pragma once

#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/ui/editor/address/EMailAddressListCheck.h"
#include "kernel/DataObjects.h"

#include <map>
#include <set>

namespace Varnu::PluginNS {

// What the compose window does to a draft without looking at its controls. UI thread.
class CEmailEditorFormUtils {
public:
    // Appends the pictures inside the text: the person's own by their files, and the parts of stored mails.
    static void AdjustDraftAttachment(const std::map<std::string, std::string>& cidPaths,
                                      const std::set<std::string>& storedCids,
                                      draft_attachment_list_t& attachments);
    static std::wstring GetSendIndividuallyNote(const draft_ptr& draft);
    // Into the account that the draft belongs to.
    static void SaveDraft(const draft_ptr& draft, draft_type_t type,
                          const std::function<void(bool)>& written = {});
    // Takes out what the browser writes in its own way, so that two bodies can be compared.
    static void HTMLBodyCutAndConvert(std::string& html);
    // Appends them.
    static void IDllListToWStrList(std::vector<std::wstring>& names, const CMiniComPointerT<IDllList>& list);

    // So that the other account also knows who may have the mail already. From there it is another one.
    static void CarrySendRecords(const std::string& draftId, CEMailContext& from, CEMailContext& to);

    // The program doesn't call what follows.
    static bool IsSameEMail(const boost::shared_ptr<EMailNS::EMailAddressMetaInfo>& entry,
                            const std::string& address);
    // Every piece between ";", neither trimmed nor checked.
    static std::vector<boost::shared_ptr<smtpAddress_t>> ToAddress(const std::string& text);
};

} // namespace Varnu::PluginNS
