#pragma once

#include <boost/shared_ptr.hpp>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::UI {

class IAttachmentDownloadFormAction {
public:
    // Opens or raises the window that lists all attachments of the account. UI thread.
    static void ShowBigDownloadForm(const boost::shared_ptr<CEMailContext>& context);
};

} // namespace Varnu::UI
