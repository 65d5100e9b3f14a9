#include "Postwerk/account/DomainConfig.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/format/XmlSerializer.h"

namespace Varnu::PluginNS {

using XmlNS::CXmlSerializer;

void CDomainAddressInfo::LoadFrom(CXmlSerializer* element, bool load) {
    element->ExchangeAttribute("address", address, load);
    element->ExchangeAttribute("feature", feature, load);
}

void CDomainSiteInfo::LoadFrom(CXmlSerializer* element, bool load) {
    element->ExchangeAttribute("pattern", pattern, load);
    element->ExchangeAttribute("id", id, load);
    element->ExchangeAttribute("help", help, load);
    imap.LoadFrom(element->GetChildNode("imap").get(), load);
    smtp.LoadFrom(element->GetChildNode("smtp").get(), load);
}

void CDomainConfig::LoadFrom(CXmlSerializer* element, bool load) {
    if (!load)
        return element->SaveElementList("email", sites);
    element->LoadElementList("email", sites);
    element->LoadElementList("public", others);
}

CDomainConfig CDomainConfig::Read(const std::wstring& path) {
    CDomainConfig config;
    XmlNS::ReadDocument(FileContentHelper::Load(path), "emails", config);
    return config;
}

void CDomainConfig::Write(const std::wstring& path) {
    GuardedCall([&] {
        boost::property_tree::ptree tree;
        CXmlSerializer root(&tree, "emails");
        LoadFrom(&root, false);
        FileContentHelper::Save(path, root.OutputXml());
    });
}

} // namespace Varnu::PluginNS
