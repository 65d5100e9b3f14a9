#pragma once

#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"

namespace Varnu {

// The account's address; empty once it has stopped. Any thread.
inline std::string GetOwnAddress(CEMailContext& context) {
    const auto account = context.EMailAccountManager();
    return account ? account->GetAccount() : "";
}

} // namespace Varnu
