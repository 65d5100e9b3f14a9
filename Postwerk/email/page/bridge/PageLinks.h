#pragma once

#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu {
class CEMailContext;
}

// Where the links of pages and mails lead. UI thread.
namespace Varnu::UI::PageLinks {

// False when the address is one for the view itself. The context may be null.
bool Follow(const boost::shared_ptr<CEMailContext>& context, const std::string& url);

// Opens the sign-up page of the system's web service for this account, if the system has such a service.
void OpenSignUp(CEMailContext& context);
// Empty without a service. Each address holds a new password.
std::string SignUpAddress(const std::string& account, const std::string& host, const std::string& key);

} // namespace Varnu::UI::PageLinks
