#pragma once

#include "DllUIWrapper/form/XmlForm.h"
#include "Postwerk/addrbook/model/AddrBookContext.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

namespace Varnu::UI {

// A window of one address book. It closes on Escape, and when its account is deleted.
template <class Form, class Base = CXmlForm>
class CAddrBookFormT : public CXmlFormT<Form, Base>, public CAddrBookContextObject {
public:
    CAddrBookFormT(const std::string& layout, const ab_context_ptr& context)
        : CXmlFormT<Form, Base>(layout)
        , CAddrBookContextObject(context)
        , m_contextDeleted(G::GlobalNotificationManager()->onContextDeleted.Add([this](int contextId) {
            if (!this->GetNativeWindow() || contextId != GetABContext()->GetContextId())
                return;
            m_forceClose = true;
            this->Close();
        })) {}

    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        handled = this->_CloseOnEscape(info);
    }

protected:
    bool m_forceClose = false; // the account has gone, so Closing must not ask

private:
    CTypedNotifyWrapper m_contextDeleted;
};

} // namespace Varnu::UI
