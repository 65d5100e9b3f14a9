/*
 * Decides which of the server's folders are the inbox, the sent mail, the trash and so on. Init or
 * SetEMailProvider must come first, as they fill the table of names that Build looks into. Build
 * changes the folders it is given: it corrects the server's marks, leaves one folder for each
 * type, fills the types still missing by name, and thins out rivals once more. At the end each
 * folder gets its kind, which an ordinary folder inherits from a spam or trash folder above it.
 */
#include "Postwerk/email/model/folder/EMailSystemFolderBuilder.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "Postwerk/account/EMailDomainInfo.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/folder/EMailSystemFolderConfig.h"
#include "Postwerk/email/protocol/EMailDllFolderInfo.h"

#include <algorithm>
#include <boost/algorithm/string/classification.hpp>
#include <boost/algorithm/string/split.hpp>
#include <set>

namespace Varnu::PluginNS {

namespace {

folder_type_t TypeOfWord(const std::string& word) {
    static const std::map<std::string, folder_type_t> types{
        {"inbox", folder_inbox},   {"drafts", folder_drafts},   {"allmail", folder_allmail},
        {"sentmail", folder_sent}, {"starred", folder_starred}, {"trash", folder_trash},
        {"spam", folder_junk},     {"hide", folder_hidden}};
    const auto found = types.find(AsciiText::Lower(word));
    return found == types.end() ? folder_normal : found->second;
}

} // namespace

// Without an account or a provider no names are learned.
void CEMailSystemFolderBuilder::Init() {
    const auto account = GetContext()->EMailAccountManager();
    if (const auto provider = account ? account->GetDomainInfo() : nullptr)
        SetEMailProvider(provider->domainId);
}

void CEMailSystemFolderBuilder::SetEMailProvider(const std::string& providerId) {
    CEMailSystemFolderSectionList list;
    const auto section = LoadSystemFolderConfig(list) ? list.Find(providerId) : nullptr;
    if (!section)
        return;
    // One item can hold several names: "Sent Messages|Sent" with the type "sentmail" makes the two
    // entries "sent messages" and "sent", both folder_sent. A word that TypeOfWord doesn't know
    // gives folder_normal, so its names count as ordinary ones.
    for (const auto& item : section->items) {
        std::vector<std::string> names;
        for (const std::string& name : boost::split(names, item->name, boost::is_any_of("|")))
            m_types[AsciiText::Lower(name)] = TypeOfWord(item->type);
    }
}

// Servers mark "Sent" and "Sent Messages" alike, or the trash of others, too. The second one would be shown
// nowhere, or get what belongs into the first. Says whether there was a second one.
bool CEMailSystemFolderBuilder::KeepOneOfEachType(
    const std::vector<boost::shared_ptr<EMailDllFolderInfo>>& folders, const typed_names_t& stored,
    bool areMarked) {
    // The smaller tuple wins, compared from left to right: archive folders first, then one stored
    // before with this type and name, then the one whose parent path is shorter, then the one with
    // more mails. Between marked folders the shorter name decides last. "Sent" with 40 mails beats
    // "Sent Messages" with 3, as -40 is less than -3, unless just the latter was stored as the
    // sent folder, which is compared earlier.
    const auto rank = [&](const EMailDllFolderInfo& folder) {
        const auto parent =
            folder.delimiter.empty() ? std::string::npos : folder.name.rfind(folder.delimiter);
        return std::tuple(!folder.isArchive, !stored.contains({folder.boxType, folder.name}),
                          parent == std::string::npos ? 0 : parent, -folder.mailCount,
                          areMarked ? folder.name.size() : 0);
    };
    bool hasRivals = false;
    std::map<int, EMailDllFolderInfo*> chosen;
    for (const auto& folder : folders) {
        if (folder->IsNormalBox())
            continue;
        EMailDllFolderInfo* other = folder.get();
        EMailDllFolderInfo*& best = chosen[folder->boxType];
        // After the swap "other" is the loser, or null if this is the first folder of its type. On
        // a full tie the earlier one stays.
        if (!best || rank(*other) < rank(*best))
            std::swap(best, other);
        if (other) {
            other->SetBoxType(folder_normal);
            hasRivals = true;
        }
    }
    return hasRivals;
}

bool CEMailSystemFolderBuilder::Build(
    const std::vector<boost::shared_ptr<EMailDllFolderInfo>>& folders) const {
    const auto typeByName = [this](const EMailDllFolderInfo& folder) {
        return folder.IsNormalBox() && !folder.isOfOthers ? GetTypeByName(folder.GetName()) : folder_normal;
    };
    const typed_names_t stored = ListStored();
    std::map<std::string, int> bins; // by path: also those that lose their mark to another one
    for (const auto& folder : folders) {
        // Noted before the marks of other people's folders are taken away below, so that what lies
        // under their trash still gets the trash as its kind.
        if (IsBinType(folder->boxType))
            bins[folder->name] = folder->boxType;
        if (folder->isOfOthers) // the person's mail would be thrown away into somebody else's trash
            folder->SetBoxType(folder_normal);
        const int type = typeByName(*folder);
        if ((type == folder_sent || type == folder_trash) && folder->selectable &&
            stored.contains({type, folder->GetName()}))
            folder->SetBoxType(type); // also beside one that webmail has made since, and that is marked
    }
    // Run before the names are looked at, so that a marked folder isn't measured against one that
    // merely has a fitting name.
    const bool hasMarkedRivals = KeepOneOfEachType(folders, stored, true);
    // folder_normal counts as taken from the start. typeByName returns it for folders that have a
    // mark, and the loop below would wipe those marks if it were free.
    std::set<int> marked{folder_normal};
    for (const auto& folder : folders)
        marked.insert(folder->boxType);
    // The set isn't extended here, so "Sent" and "Sent Messages" may both become folder_sent for
    // the moment. The next call of KeepOneOfEachType chooses between them.
    for (const auto& folder : folders)
        if (const int type = typeByName(*folder); !marked.contains(type))
            folder->SetBoxType(type);
    // The call has to stand on the left: behind a true hasMarkedRivals it would be skipped, and
    // the rivals by name would keep their type.
    const bool hasRivals = KeepOneOfEachType(folders, stored, false) || hasMarkedRivals;
    for (const auto& folder : folders)
        if (IsBinType(folder->boxType))
            bins[folder->name] = folder->boxType;
    for (const auto& folder : folders)
        folder->kind = folder->IsNormalBox() ? FindBin(*folder, bins) : folder->boxType;
    return hasRivals;
}

// The type of the nearest Spam or Trash folder on the way up, which may be the folder itself.
int CEMailSystemFolderBuilder::FindBin(const EMailDllFolderInfo& folder,
                                       const std::map<std::string, int>& bins) const {
    const std::string& delimiter = folder.delimiter;
    // Goes up one level per round. For "Trash/2020/Bills" with "/" it tries that path, then
    // "Trash/2020", then "Trash", which gives folder_trash. A path noted in bins counts before the
    // table of names, which sees just the last part. Without a delimiter there is one round.
    for (std::string path = folder.name;;) {
        const std::size_t parent = delimiter.empty() ? path.npos : path.rfind(delimiter);
        const std::string name = parent == path.npos ? path : path.substr(parent + delimiter.size());
        const auto known = bins.find(path);
        if (const int type = known == bins.end() ? GetTypeByName(name) : known->second; IsBinType(type))
            return type;
        if (parent == path.npos)
            return folder_normal;
        path.resize(parent);
    }
}

int CEMailSystemFolderBuilder::GetTypeByName(const std::string& name) const {
    const auto named = m_types.find(AsciiText::Lower(name));
    return named == m_types.end() ? folder_normal : named->second;
}

// Empty when the account's services are gone; then no folder is preferred for having been stored.
CEMailSystemFolderBuilder::typed_names_t CEMailSystemFolderBuilder::ListStored() const {
    typed_names_t stored;
    if (const auto services = GetContext() ? GetContext()->AppRes() : nullptr)
        for (const auto& folder : services->EMailFolderManager()->GetAll())
            stored.emplace(folder->GetFolderType(), folder->GetFolderName());
    return stored;
}

} // namespace Varnu::PluginNS
