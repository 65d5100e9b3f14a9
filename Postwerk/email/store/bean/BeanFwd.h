#pragma once

#include "OrmLib/orm/BeanPointer.h"

#include <unordered_set>
#include <vector>

// The records of the mail store by name. A bean's columns are its public members, named as in the file; what
// a bean loads when asked comes through the write connection, so only the write loop may ask.
namespace Varnu::PluginNS::EMailNS {

using ZQ::ORM::BeanPointerT;
template <class Bean>
using BeanListT = std::vector<BeanPointerT<Bean>>;
using id_set_t = std::unordered_set<int>;

class CEMailAccountBean;
class CEMailAddressLinkBean;
class CEMailAttachmentPartBean;
class CEMailContactGroupBean;
class CEMailContentBean;
class CEMailDraftBean;
class CEMailFolderBean;
class CEMailFolderLinkBean;
class CEMailGroupBean;
class CEMailMeetingBean;
class CEMailMeetingResponseBean;
class CEMailMeetingRuleBean;
class CEMailPureAddressBean;
class CEMailRefIdBean;
class CEMailTextPartBean;
class CPendingActionBean;
class DraftAttachmentBean;

} // namespace Varnu::PluginNS::EMailNS
