#include "Postwerk/email/send/draft/EMailDraftValidator.h"

#include "DllUIWrapper/dlg/MessageBoxDialog.h"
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
    default:
        return "Unknown error.";
    }
}

} // namespace

int EMailDraftValidator::Validate(const draft_ptr& draft) {
    const auto isText = [](const auto& entry) {
        return entry->GetType() == CDraftAddressMetaInfo::type_text;
    };
    const auto reachesSomebody = [](const auto& entry) {
        return entry->GetType() == CDraftAddressMetaInfo::type_address || !entry->GetLabelAddrList().empty();
    };
    const std::pair<CEMailDraftItemInfo::list_ptr, result_t> fields[] = {
        {draft->GetTo(), text_in_to}, {draft->GetCc(), text_in_cc}, {draft->GetBcc(), text_in_bcc}};
    result_t result = no_recipient;
    for (const auto& [list, fault] : fields) {
        if (std::ranges::any_of(list->GetList(), isText))
            return fault;
        if (std::ranges::any_of(list->GetList(), reachesSomebody))
            result = valid;
    }
    return result;
}

void EMailDraftValidator::ShowErrorMessage(int result) {
    if (result != valid)
        UI::IMessageBoxAction::ShowMessage(LangUtils::GetMText(TextIdOf(result)));
}

} // namespace Varnu::PluginNS
