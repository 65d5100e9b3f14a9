#pragma once

#include <boost/shared_ptr.hpp>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

class IContactCategryFormAction {
public:
    // Opens the window for the name and the members of a category, or for 0 of a new one; one that is open
    // comes to the front. Nothing is stored before OK. UI thread.
    static void Popup(const boost::shared_ptr<CEMailContext>& context, int categoryId);

    virtual ~IContactCategryFormAction() = default;
    virtual void ShowFront() = 0;
};

} // namespace Varnu::PluginNS
