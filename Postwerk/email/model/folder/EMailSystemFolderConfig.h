#pragma once

#include <boost/shared_ptr.hpp>

#include <string>
#include <vector>

namespace XmlNS {
class CXmlSerializer;
}

// "emailbox.xml": how the providers name their system folders.
namespace Varnu::PluginNS {

struct CEMailSystemFolderItem {
    void LoadFrom(XmlNS::CXmlSerializer* serializer, bool load);

    std::string type; // such as "sentmail"
    std::string name; // one or more, with "|" between them
};

struct CEMailSystemFolderSection {
    void LoadFrom(XmlNS::CXmlSerializer* serializer, bool load);

    std::vector<boost::shared_ptr<CEMailSystemFolderItem>> items;
    std::string id; // holds the ids of its providers; empty: for all others
};

struct CEMailSystemFolderSectionList {
    void LoadFrom(XmlNS::CXmlSerializer* serializer, bool load);
    // Without a provider the first section that has an id. Null when none fits.
    boost::shared_ptr<CEMailSystemFolderSection> Find(const std::string& providerId) const;

    std::vector<boost::shared_ptr<CEMailSystemFolderSection>> sections;
};

// A missing or empty file gives the usual English names. False when the file is no XML.
bool LoadSystemFolderConfig(CEMailSystemFolderSectionList& list);

} // namespace Varnu::PluginNS
