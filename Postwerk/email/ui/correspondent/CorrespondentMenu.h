#pragma once

#include <boost/function.hpp>
#include <boost/shared_ptr.hpp>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

class CContactBaseRenderItem;

// The menu of a row of the correspondent list, at the pointer. UI thread.
void PopupCorrespondentMenu(const boost::shared_ptr<CEMailContext>& context,
                            const CContactBaseRenderItem& item, const boost::function<void()>& closed = {});

} // namespace Varnu::PluginNS
