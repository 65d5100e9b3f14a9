#pragma once

#include <boost/shared_ptr.hpp>

#include <vector>

namespace Varnu::PluginNS {

class IEMailContentPart;

// What a reader is meant to see of a mail without opening a file.
struct readingOrder_t {
    using parts_t = std::vector<boost::shared_ptr<IEMailContentPart>>;

    parts_t shown;      // texts and pictures, from top to bottom
    parts_t otherForms; // texts that say the same as a shown one
};

readingOrder_t FindReadingOrder(const boost::shared_ptr<IEMailContentPart>& root);

} // namespace Varnu::PluginNS
