#pragma once

#include <boost/shared_ptr.hpp>

#include <set>
#include <string>

namespace Varnu {

class CEMailContext;

// Sorts senders into the program's categories by their addresses, in the background. Who has a category keeps
// it.
class CSmartFilterUtils {
public:
    // All correspondents without a category. UI thread.
    static void DoFilter(const boost::shared_ptr<CEMailContext>& context);
    // False without the component that knows the rules. Any thread.
    static bool DoFilterFor(const boost::shared_ptr<CEMailContext>& context,
                            const std::set<std::string>& emails);
};

} // namespace Varnu
