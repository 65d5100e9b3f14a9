#pragma once

#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"

namespace Varnu::PluginNS {

// Checks a draft's recipients before it is sent. UI thread.
class EMailDraftValidator {
public:
    enum result_t : int {
        valid = 0,
        text_in_to = 1,
        text_in_cc = 2,
        text_in_bcc = 4,
        no_recipient = 16,
        empty_group = 32
    };

    static int Validate(const draft_ptr& draft);
    // Names the entry of the refused draft that reaches nobody. Returns when the person has closed it.
    static void ShowErrorMessage(int result, const draft_ptr& refused = nullptr);
};

} // namespace Varnu::PluginNS
