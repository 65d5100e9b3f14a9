#pragma once

#include <boost/shared_ptr.hpp>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::UI {

class IUserInfoSettingFormAction {
public:
    // Opens the form with the account's name, servers and picture, or brings it to the front. UI thread.
    static void ShowSetting(const boost::shared_ptr<CEMailContext>& context);
};

} // namespace Varnu::UI
