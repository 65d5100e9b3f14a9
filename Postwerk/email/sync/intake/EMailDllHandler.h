#pragma once

#include <boost/shared_ptr.hpp>

#include <string>

namespace ZQ::ORM {
template <class T>
class BeanPointerT;
}

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

class IEMailContent;
namespace EMailNS {
class CEMailContentBean;
}

// Turns a mail's record into rows: the mail, its folder link, conversation, addresses and parts. Write loop.
class CEMailDllHandler {
public:
    // A mail that is stored already is recognised. Folder 0 makes no link. `localId` is the id of a mail that
    // the program has just sent, and empty for the server's records. False when the record has no header. It
    // uses the caller's transaction, or else one of its own; failures throw CDatabaseError.
    static bool CreateByDllEMailInfo(const boost::shared_ptr<CEMailContext>& context, int folderId,
                                     const boost::shared_ptr<IEMailContent>& record,
                                     ZQ::ORM::BeanPointerT<EMailNS::CEMailContentBean>& out,
                                     const std::string& localId);
};

} // namespace Varnu::PluginNS
