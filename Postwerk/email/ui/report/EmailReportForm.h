#pragma once

#include <boost/shared_ptr.hpp>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::UI {

class IEmailReportFormAction {
public:
    // Opens the window with the account's mail report, or raises the one that is open, whichever account's it
    // is. Nothing without an account. UI thread.
    static void ShowReportForm(const boost::shared_ptr<CEMailContext>& context);
};

} // namespace Varnu::UI
