#pragma once

#include "DllUIWrapper/controls/PopupButtonWrapper.h"
#include "DllUIWrapper/helper/NotifyItem.h"

#include <boost/shared_ptr.hpp>

#include <vector>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

// The button that shows from which account a mail goes, and offers the others. UI thread.
class CEMailSenderNameView {
public:
    using context_ptr = boost::shared_ptr<CEMailContext>;
    using Picked = boost::function<void(const context_ptr&)>;

    void Attach(ZQ::UI::IUIObject* button, const context_ptr& context, const Picked& picked);
    void Show(const context_ptr& context);

    // "Nickname<address>", or the address of an account without a nickname.
    static std::string GetFromName(CEMailContext& context);

private:
    UI::CPopupButtonWrapper m_button;
    context_ptr m_shown;
    Picked m_picked;
    UI::CTypedNotifyWrapper m_listChanged, m_nickNameChanged;
    CLifeToken m_life;
};

} // namespace Varnu::PluginNS
