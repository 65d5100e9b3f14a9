#pragma once

#include <boost/shared_ptr.hpp>
#include <boost/weak_ptr.hpp>

#include <string>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::UI {

class CChromeView;

inline constexpr std::string_view kCmdTag = "cmd=";

// The account that a page names, or else that of its view, which may have turned to another one: the page's
// ids would mean other mails there. Null when it has gone. UI thread.
boost::shared_ptr<CEMailContext> FindAccount(const std::string& address,
                                             const boost::shared_ptr<CEMailContext>& current);

// Carries out "cmd=name&key=value..." of a page, in a later task. True when the page is to be answered. A
// value that is no number where one is needed counts as 0. UI thread.
bool PostPageCommand(const boost::shared_ptr<CEMailContext>& context,
                     const boost::weak_ptr<CChromeView>& view, const std::string& text);

} // namespace Varnu::UI
