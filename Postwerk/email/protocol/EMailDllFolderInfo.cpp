/*
 * Derives a folder's box type and flags from its name and attributes; the constructor for a
 * server's folder then adds the remaining details.
 */
#include "Postwerk/email/protocol/EMailDllFolderInfo.h"

#include "Postwerk/email/protocol/EMailRecords.h"

#include <boost/algorithm/string/predicate.hpp>

namespace Varnu::PluginNS {
namespace {

// Finds any part of the text, so "\Draft" also matches "\Drafts". The classic locale keeps the
// result independent of the user's language.
bool Has(const std::string& tag, const char* attribute) {
    return boost::icontains(tag, attribute, std::locale::classic());
}

// The name INBOX wins over all attributes, then the first match in table order: "\HasNoChildren
// \Sent" gives 2.
int BoxTypeOf(const std::string& name, const std::string& tag) {
    static constexpr std::pair<const char*, int> kTypes[] = {{"\\Draft", 7}, {"\\Sent", 2}, {"\\Trash", 4},
                                                             {"\\Junk", 5},  {"\\All", 3},  {"\\Archive", 3}};
    if (boost::iequals(name, "INBOX", std::locale::classic()))
        return 1;
    for (const auto& [attribute, type] : kTypes)
        if (Has(tag, attribute))
            return type;
    return 0;
}

} // namespace

EMailDllFolderInfo::EMailDllFolderInfo(const boost::shared_ptr<IEMailFolder>& folder)
    : EMailDllFolderInfo(folder->GetName(), folder->GetTag()) {
    delimiter = folder->GetDelimiter();
    isOfOthers = folder->IsOfOthers();
    uidValidity = folder->GetUidValidity();
    mailCount = folder->GetMailCount();
}

EMailDllFolderInfo::EMailDllFolderInfo(const std::string& name, const std::string& tag)
    : name(name)
    , selectable(!Has(tag, "Noselect"))
    , boxType(BoxTypeOf(name, tag))
    , isArchive(Has(tag, "\\Archive")) {}

} // namespace Varnu::PluginNS
