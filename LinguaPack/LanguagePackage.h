#pragma once

#include <boost/property_tree/ptree.hpp>
#include <string>

namespace Varnu::LangNS {

// The parsed entry "<name>.xml" of the language package; empty when it is missing or damaged.
boost::property_tree::ptree ReadLanguageFile(const std::string& name);

} // namespace Varnu::LangNS
