/*
 * Forward declarations of the mail classes, and short names for the containers that carry them.
 * The lists hold shared pointers, so copying a list shares its objects and doesn't duplicate them.
 */
#pragma once

#include <boost/shared_ptr.hpp>

#include <unordered_set>
#include <vector>

// The mail objects by name, for headers that only pass them on.
namespace ZQ::ORM {
// The template parameters here have to agree with those of the definition.
template <class T>
class BeanPointerT;
}

namespace Varnu::PluginNS {

namespace EMailNS {
// These types are incomplete here: pointers and references to them work, but code that creates one
// or uses its members needs the header that defines it.
class CEMailAttachmentPartBean;
class CEMailContactGroupBean;
class CEMailContentBean;
class CEMailFolderBean;
class CEMailFolderLinkPlainBean;
class CEMailGroupBean;
class CEMailPureAddressBean;
class CEMailTextPartBean;
struct CEMailContentBeanID;
} // namespace EMailNS

class CEMailAddress;
class CEMailAttachmentPartInfo;
class CEMailContactGroup;
class CEMailFolder;
class CEMailFolderLinkInfo;
class CEMailGroup;
class CEMailHeader;
class CEMailInfo;
class CEMailMeetingPartInfo;
class CEMailTextPartInfo;

using id_set_t = std::unordered_set<int>;
using email_list_t = std::vector<boost::shared_ptr<CEMailInfo>>;
using email_group_list_t = std::vector<boost::shared_ptr<CEMailGroup>>;
using email_folder_list_t = std::vector<boost::shared_ptr<CEMailFolder>>;
using email_link_list_t = std::vector<boost::shared_ptr<CEMailFolderLinkInfo>>;
using email_part_list_t = std::vector<boost::shared_ptr<CEMailAttachmentPartInfo>>;
using email_address_list_t = std::vector<boost::shared_ptr<CEMailAddress>>;
using contact_group_list_t = std::vector<boost::shared_ptr<CEMailContactGroup>>;

} // namespace Varnu::PluginNS
