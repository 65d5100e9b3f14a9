/*
 * Reads the table of system folder names from XML into nested structs: a list of "email" sections,
 * each with its "folder" items. Every LoadFrom serves both directions, reading when "load" is true
 * and writing otherwise. LoadSystemFolderConfig fills the list, and Find then picks the section
 * for a provider. Names joined by "|" stay in one string here; the folder builder splits them.
 */
#include "Postwerk/email/model/folder/EMailSystemFolderConfig.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/format/XmlSerializer.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"

namespace Varnu::PluginNS {

namespace {

// The section has no id, so Find returns it as the fallback whatever the provider is.
constexpr char kBuiltIn[] = R"(<emails><email>
    <folder type="inbox" name="INBOX"/>
    <folder type="drafts" name="Draft"/>
    <folder type="allmail" name="Archive"/>
    <folder type="spam" name="Junk"/>
    <folder type="sentmail" name="Sent Messages|Sent"/>
    <folder type="trash" name="Deleted Messages|Deleted"/>
    <folder type="starred" name="Starred"/>
</email></emails>)";

} // namespace

void CEMailSystemFolderItem::LoadFrom(XmlNS::CXmlSerializer* serializer, bool load) {
    serializer->ExchangeAttribute("type", type, load);
    serializer->ExchangeAttribute("name", name, load);
}

void CEMailSystemFolderSection::LoadFrom(XmlNS::CXmlSerializer* serializer, bool load) {
    serializer->ExchangeAttribute("id", id, load);
    load ? serializer->LoadElementList("folder", items) : serializer->SaveElementList("folder", items);
}

void CEMailSystemFolderSectionList::LoadFrom(XmlNS::CXmlSerializer* serializer, bool load) {
    load ? serializer->LoadElementList("email", sections) : serializer->SaveElementList("email", sections);
}

boost::shared_ptr<CEMailSystemFolderSection>
CEMailSystemFolderSectionList::Find(const std::string& providerId) const {
    boost::shared_ptr<CEMailSystemFolderSection> fallback;
    for (const auto& section : sections) {
        // Just remembered, as a section that names the provider may still follow. Of several
        // without an id the last one is kept.
        if (section->id.empty())
            fallback = section;
        else if (AsciiText::ContainsNoCase(section->id, providerId))
            return section;
    }
    return fallback;
}

bool LoadSystemFolderConfig(CEMailSystemFolderSectionList& list) {
    const std::string text = FileContentHelper::Load(CGlobalPathManager::GetResFolderFile("emailbox.xml"));
    // The built-in names stand in for an empty text alone. A file with content that can't be read
    // isn't replaced by them: the caller gets false.
    return XmlNS::ReadDocument(text.empty() ? kBuiltIn : text, "emails", list);
}

} // namespace Varnu::PluginNS
