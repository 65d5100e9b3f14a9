#pragma once

#include <boost/function.hpp>
#include <boost/shared_ptr.hpp>

namespace Varnu {

namespace PluginNS {
class IEMailErrorInfoWrapper;
}

// How a request to the mail servers ended; never null.
using mail_result_t = boost::shared_ptr<PluginNS::IEMailErrorInfoWrapper>;
using result_callback_t = boost::function<void(mail_result_t)>;

} // namespace Varnu
