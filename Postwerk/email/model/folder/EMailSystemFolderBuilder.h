#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/Forward.h"

#include <map>
#include <set>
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
    // Gives each type that no folder of the list has yet to the fullest folder with one of its names, or to
    // the first, but leaves it where it is: a phone may make "Sent Messages" beside the "Sent" that holds the
    // person's mail. Says whether several could have had the same type. Each folder is also told its kind.
    bool Build(const std::vector<boost::shared_ptr<EMailDllFolderInfo>>& folders) const;

private:
    using typed_names_t = std::set<std::pair<int, std::string>>;

    static bool KeepOneOfEachType(const std::vector<boost::shared_ptr<EMailDllFolderInfo>>& folders,
                                  const typed_names_t& stored, bool areMarked);
    int FindBin(const EMailDllFolderInfo& folder, const std::map<std::string, int>& bins) const;
    int GetTypeByName(const std::string& name) const;
    typed_names_t ListStored() const; // a server may mark thousands of folders alike

    std::map<std::string, int> m_types; // by folder name in lower case
};

} // namespace Varnu::PluginNS
