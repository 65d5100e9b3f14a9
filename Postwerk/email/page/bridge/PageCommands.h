#pragma once

#include <boost/weak_ptr.hpp>

#include <string>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::UI {

class CChromeView;

inline constexpr std::string_view kCmdTag = "cmd=";

// Carries out "cmd=name&key=value..." of a page, in a later task. True when the page is to be answered. A
// value that is no number where one is needed counts as 0. UI thread.
bool PostPageCommand(const boost::shared_ptr<CEMailContext>& context,
                     const boost::weak_ptr<CChromeView>& view, const std::string& text);

} // namespace Varnu::UI
