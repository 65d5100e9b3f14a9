#pragma once

#include <boost/shared_ptr.hpp>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

// The menu of the heading above the categories: sort the senders, or make a new category. UI thread.
class CContactToolMenuPanel {
public:
    static void DoMenuPopup(const boost::shared_ptr<CEMailContext>& context); // nothing without an account
};

} // namespace Varnu::PluginNS
