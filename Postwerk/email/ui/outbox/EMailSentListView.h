#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::PluginNS {

// The account's drafts and the mails on their way out, by day. UI thread.
class IEMailSentListViewAction : public CBaseContextObject {
public:
    static boost::shared_ptr<IEMailSentListViewAction>
    CreateNew(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    virtual void Attach(ZQ::UI::IUIObject* table) = 0;
};

} // namespace Varnu::PluginNS
