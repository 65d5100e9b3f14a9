/*
 * Helpers for drafts and their texts that keep no state, so none depends on an earlier call of
 * another. Several change what they are given: the list functions append to the caller's list, the
 * HTML function rewrites its string, and SaveDraft marks the draft before it stores it.
 */
#include "Postwerk/email/ui/editor/window/EmailEditorFormUtils.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/BatchEMailSendOpView.h"
#include "Postwerk/email/send/loop/EMailSendInfo.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/send/loop/SendReports.h"

#include <boost/algorithm/string.hpp>
#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

void CEmailEditorFormUtils::AdjustDraftAttachment(const std::map<std::string, std::string>& cidPaths,
                                                  const std::set<std::string>& storedCids,
                                                  draft_attachment_list_t& attachments) {
    const auto add = [&](const std::string& cid, const std::string& path, draft_file_type_t type) {
        EMailNS::DraftAttachmentBean picture;
        picture.bAttachment = 0;
        picture.cid = cid;
        picture.fullPath = path;
        // Takes what follows the last slash, "a.png" for "C:/pics/a.png". Without a slash, rfind
        // gives npos, and npos + 1 wraps to 0, so the whole path becomes the name.
        picture.filename = path.substr(path.rfind('/') + 1);
        picture.fileType = type;
        attachments.push_back(CDraftAttachmentInfo::CreateNew(picture));
    };
    for (const auto& [cid, path] : cidPaths)
        add(cid, path,
            boost::istarts_with(path, "zorvanplugin://") ? draft_file_plugin_image : draft_file_local);
    // A stored part is known by its cid alone, so path and file name stay empty.
    for (const std::string& cid : storedCids)
        add(cid, "", draft_file_stored_part);
}

std::wstring CEmailEditorFormUtils::GetSendIndividuallyNote(const draft_ptr& draft) {
    std::set<std::string> waiting;
    const auto recipients = CopyForSending(draft)->GetTo(); // with the members of groups
    for (const auto& recipient : recipients->GetList())
        waiting.insert(AsciiText::Lower(recipient->GetEMail()));
    waiting.erase(""); // what is being typed
    // The set compares exactly, and its entries are in lower case, so a served address has to be
    // in lower case to be taken out.
    for (const std::string& served : IBatchEMailSendOpViewAction::ListServed(draft))
        waiting.erase(served);
    if (waiting.empty())
        return LangUtils::GetMText("Send individually mode is started!");
    return TextWith("Send individually mode is started!there are %1% rest for sending",
                    std::to_wstring(waiting.size()));
}

void CEmailEditorFormUtils::SaveDraft(const draft_ptr& draft, draft_type_t type,
                                      const std::function<void(bool)>& written) {
    draft->SetDraftType(type);
    draft->SetState(send_state_saved);
    draft->SetReady(true);
    // Without a draft manager for the account nothing is stored, and the callback hears false. The
    // draft keeps the type and state set above.
    if (const auto drafts = EMailNS::CEMailDraftManager::Of(draft->GetContext()))
        drafts->Store(draft, written);
    else
        CallCopy(written, false);
}

// The result serves for comparison and not as a body: "&amp;lt;" turns into "&lt;", which means
// something else. Both sides of a comparison have to pass through here.
void CEmailEditorFormUtils::HTMLBodyCutAndConvert(std::string& html) {
    boost::trim_if(html, boost::is_any_of("\t\n\r "));
    for (const auto& [written, plain] :
         {std::pair{"\r\n", "\n"}, {"</tbody>", ""}, {"<tbody>", ""}, {"&amp;", "&"}, {"/>", ">"}})
        boost::replace_all(html, written, plain);
}

void CEmailEditorFormUtils::IDllListToWStrList(std::vector<std::wstring>& names,
                                               const CMiniComPointerT<IDllList>& list) {
    DllUtils::DllListToWStringList(list.Get(), names);
}

bool CEmailEditorFormUtils::IsSameEMail(const boost::shared_ptr<EMailNS::EMailAddressMetaInfo>& entry,
                                        const std::string& address) {
    // The classic locale folds just the ASCII letters, whatever locale the program has set.
    return boost::iequals(entry->GetEMail(), address, std::locale::classic());
}

std::vector<boost::shared_ptr<smtpAddress_t>> CEmailEditorFormUtils::ToAddress(const std::string& text) {
    std::vector<std::string> pieces;
    boost::split(pieces, text, boost::is_any_of(";"));
    std::vector<boost::shared_ptr<smtpAddress_t>> addresses;
    for (const std::string& piece : pieces) {
        smtpAddress_t address{"", piece};
        if (const auto bracket = piece.rfind('<'); bracket != piece.npos)
            address = {piece.substr(0, bracket), piece.substr(bracket + 1, piece.size() - bracket - 2)};
        addresses.push_back(boost::make_shared<smtpAddress_t>(address));
    }
    return addresses;
}

void CEmailEditorFormUtils::CarrySendRecords(const std::string& draftId, CEMailContext& from,
                                             CEMailContext& to) {
    const auto source = from.AppRes(), target = to.AppRes();
    if (!source || !target)
        return;
    const auto& journal = target->EMailSendLoop()->GetJournal();
    // The draft has the same id in both accounts, hence the id on either side of the source
    // journal.
    journal->Inherit(draftId, *source->EMailSendLoop()->GetJournal(), draftId);
    journal->NoteChange(draftId);
}

} // namespace Varnu::PluginNS
