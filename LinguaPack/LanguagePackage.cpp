#include "LinguaPack/LanguagePackage.h"

#include "DllUIWrapper/helper/file/FSOrFileContentHelper.h"
#include "DllUIWrapper/helper/file/PathUtils.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"

#include <boost/property_tree/xml_parser.hpp>
#include <sstream>

namespace Varnu::LangNS {

boost::property_tree::ptree ReadLanguageFile(const std::string& name) {
    const std::wstring path = PathUtils::Combine(CGlobalPathManager::GetResourceFolder(), "language",
                                                 "language.fs@" + name + ".xml");
    std::istringstream text(FSOrFileContentHelper::Load(path));
    boost::property_tree::ptree document;
    try {
        read_xml(text, document);
    } catch (const boost::property_tree::xml_parser_error&) {
        document.clear();
    }
    return document;
}

} // namespace Varnu::LangNS
