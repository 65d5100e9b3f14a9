/*
 * Decides whether a draft's recipients allow it to be sent, and tells the person which entry
 * stands in the way. Validate goes through To, Cc and Bcc and returns a single result;
 * ShowErrorMessage turns that into a translated text and searches the same lists again for the
 * entry to name.
 */
#include "Postwerk/email/send/draft/EMailDraftValidator.h"

#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"

#include <algorithm>

namespace Varnu::PluginNS {
namespace {

const char* TextIdOf(int result) {
    switch (result) {
    case EMailDraftValidator::text_in_to:
        return "To Email address format error.";
    case EMailDraftValidator::text_in_cc:
        return "Cc Email address format error.";
    case EMailDraftValidator::text_in_bcc:
        return "BCc Email address format error.";
    case EMailDraftValidator::no_recipient:
        return "No any to or cc or bcc address.";
    case EMailDraftValidator::empty_group:
        return "This group has no members:";
    default:
        return "Unknown error.";
    }
}

bool IsText(const CDraftAddressMetaInfoList::entry_ptr& entry) {
    return entry->GetType() == CDraftAddressMetaInfo::type_text;
}

bool IsEmptyGroup(const CDraftAddressMetaInfoList::entry_ptr& entry) {
    return entry->GetType() == CDraftAddressMetaInfo::type_label && entry->GetLabelAddrList().empty();
}

std::string FirstFault(CEMailDraftItemInfo& draft, int result) {
    // After no_recipient this looks for plain text and finds none, since Validate would have
    // returned a text fault first; the message then names no entry.
    const auto isFault = result == EMailDraftValidator::empty_group ? IsEmptyGroup : IsText;
    for (const auto& list : {draft.GetTo(), draft.GetCc(), draft.GetBcc()})
        if (const auto entry = std::ranges::find_if(list->GetList(), isFault); entry != list->GetList().end())
            return IsText(*entry)
                       ? (*entry)->GetText().substr(0, (*entry)->GetText().find(';')) // the rest may be right
                       : (*entry)->GetTitle();
    return {};
}

} // namespace

int EMailDraftValidator::Validate(const draft_ptr& draft) {
    const auto reachesSomebody = [](const auto& entry) {
        return entry->GetType() == CDraftAddressMetaInfo::type_address || !entry->GetLabelAddrList().empty();
    };
    const std::pair<CEMailDraftItemInfo::list_ptr, result_t> fields[] = {
        {draft->GetTo(), text_in_to}, {draft->GetCc(), text_in_cc}, {draft->GetBcc(), text_in_bcc}};
    // Plain text ends the check at once, so text in Bcc outweighs an empty group in To. One
    // address, or one group with members, in whichever field, is enough for valid.
    result_t result = no_recipient;
    bool hasEmptyGroup = false;
    for (const auto& [list, fault] : fields) {
        if (std::ranges::any_of(list->GetList(), IsText))
            return fault;
        hasEmptyGroup = hasEmptyGroup || std::ranges::any_of(list->GetList(), IsEmptyGroup);
        if (std::ranges::any_of(list->GetList(), reachesSomebody))
            result = valid;
    }
    // An empty group refuses the draft even when others would be reached: Ann and an empty group
    // in To give empty_group, not valid.
    return hasEmptyGroup ? empty_group : result;
}

void EMailDraftValidator::ShowErrorMessage(int result, const draft_ptr& refused) {
    if (result == valid)
        return;
    const std::wstring entry =
        refused ? CCodecConvertHelper::Utf8ToUnicode(FirstFault(*refused, result)) : L"";
    UI::IMessageBoxAction::ShowMessage(LangUtils::GetMText(TextIdOf(result)) +
                                       (entry.empty() ? L"" : L"\n" + entry));
}

} // namespace Varnu::PluginNS
