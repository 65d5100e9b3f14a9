#pragma once

#include "DllUIWrapper/controls/menu/PopupButtonWrapper.h"
#include "DllUIWrapper/helper/NotifyItem.h"

#include <boost/shared_ptr.hpp>

#include <vector>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

class IChangeAccountAction {
public:
    virtual ~IChangeAccountAction() = default;
    virtual void ChangeAccount(const boost::shared_ptr<CEMailContext>& context) = 0;
};

// The button that shows from which account a mail goes, and offers the others. UI thread.
class CEMailSenderNameView {
public:
    using context_ptr = boost::shared_ptr<CEMailContext>;

    // The action outlives this.
    void Attach(ZQ::UI::IUIObject* button, const context_ptr& context, IChangeAccountAction* action);
    void Show(const context_ptr& context);
    const context_ptr& GetShown() const { return m_shown; }

    // "Nickname<address>", or the address of an account without a nickname.
    static std::string GetFromName(CEMailContext& context);

private:
    using Picked = boost::function<void(const context_ptr&)>;

    UI::CPopupButtonWrapper m_button;
    context_ptr m_shown;
    Picked m_picked;
    UI::CTypedNotifyWrapper m_listChanged, m_nickNameChanged;
    CLifeToken m_life;
};

} // namespace Varnu::PluginNS
