#pragma once

#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu {
class CEMailContext;
}

// The window that shows one entry of the calendar as a page. UI thread.
namespace Varnu::UI {

// A window that is open is only raised.
void PopupEventForm(const boost::shared_ptr<CEMailContext>& context, const std::string& eventId,
                    const std::wstring& title);
void CloseEventForm(const boost::shared_ptr<CEMailContext>& context, const std::string& eventId);
void NotifyEventChange(const boost::shared_ptr<CEMailContext>& context, const std::string& eventId);

} // namespace Varnu::UI
