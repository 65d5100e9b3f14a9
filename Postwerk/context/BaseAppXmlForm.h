#pragma once

#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

namespace Varnu::UI {

// A form of one account, or of none. It closes when its account is deleted.
template <class Form>
class CBaseAppXmlFormT : public CXmlFormT<Form>, public CBaseContextObject {
public:
    CBaseAppXmlFormT(const std::string& layout, const boost::shared_ptr<CEMailContext>& context)
        : CXmlFormT<Form>(layout)
        , CBaseContextObject(context)
        , m_contextDeleted(G::GlobalNotificationManager()->onContextDeleted.Add(
              [this](int contextId) { __OnContextDeleted(contextId); })) {}

protected:
    bool m_forceClose = false; // the account has gone, so Closing must not ask or refuse

private:
    void __OnContextDeleted(int contextId) {
        if (contextId != (GetContext() ? GetContext()->GetContextId() : -1))
            return;
        m_forceClose = true;
        this->Close();
    }

    CTypedNotifyWrapper m_contextDeleted;
};

} // namespace Varnu::UI
