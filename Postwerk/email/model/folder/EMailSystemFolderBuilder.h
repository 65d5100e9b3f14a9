#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <map>
#include <string>
#include <vector>

namespace Varnu::PluginNS {

struct EMailDllFolderInfo;

// Recognises system folders by their names, for servers that don't mark them. UI thread.
class CEMailSystemFolderBuilder : public CBaseContextObject {
public:
    using CBaseContextObject::CBaseContextObject;

    // For the provider of the account.
    void Init();
    // Learns the names that "emailbox.xml" has for the provider.
    void SetEMailProvider(const std::string& providerId);
    // Gives each type that no folder of the list has yet to the first folder with one of its names, but
    // leaves it where it is: a phone may make "Sent Messages" beside the "Sent" that holds the person's mail.
    void Build(const std::vector<boost::shared_ptr<EMailDllFolderInfo>>& folders) const;

private:
    void KeepOneOfEachType(const std::vector<boost::shared_ptr<EMailDllFolderInfo>>& folders) const;
    bool IsStoredAs(int type, const std::string& name) const;

    std::map<std::string, int> m_types; // by folder name in lower case
};

} // namespace Varnu::PluginNS
