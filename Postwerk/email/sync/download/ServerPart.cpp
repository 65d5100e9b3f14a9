#include "Postwerk/email/sync/download/ServerPart.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderLinkInfo.h"
#include "Postwerk/email/model/folder/EMailFolderLinkManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/protocol/EMailUtils.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"

#include <boost/algorithm/string/predicate.hpp>

#include <algorithm>
#include <functional>

namespace Varnu::PluginNS {

std::optional<downloadPartInfo_t>
FindOnServer(CEMailContext& context, const EMailNS::CEMailContentPartBean& part, int wantedFolderId) {
    const auto services = context.AppRes();
    if (!services)
        return std::nullopt;
    email_link_list_t links = services->EMailFolderLinkManager()->GetEMailLinkList(part.contentid);
    const auto isInSent = [](const auto& link) {
        const auto folder = link->GetFolder();
        return folder && folder->GetFolderType() == folder_sent;
    };
    // Elsewhere, a copy of what the person has written may be one that another has made of it.
    if (std::ranges::any_of(links, isInSent))
        std::erase_if(links, std::not_fn(isInSent));
    std::ranges::stable_partition(links,
                                  [&](const auto& link) { return link->GetFolderId() == wantedFolderId; });
    const bool isText =
        boost::istarts_with(part.m_mimeType, "text/") || boost::istarts_with(part.m_mimeType, "message/");
    for (const auto& link : links)
        if (const auto folder = link->GetFolder(); folder && link->GetUID() != 0)
            return downloadPartInfo_t{folder->GetFolderName(),
                                      link->GetUID(),
                                      GetServerPartId(part.m_partId),
                                      part.m_encoding,
                                      isText ? part.m_charset : std::string(),
                                      isText};
    return std::nullopt;
}

} // namespace Varnu::PluginNS
