#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/account/ui/IMAPConfigPanel.h"

#include <boost/enable_shared_from_this.hpp>

namespace Varnu::UI {

class CXmlForm;

// The page of the user form with the sender's name and, where they were typed by hand, the servers. The form
// owns it. UI thread.
class CBasicInfoPage : public CBaseContextObject, public boost::enable_shared_from_this<CBasicInfoPage> {
public:
    CBasicInfoPage(const boost::shared_ptr<CEMailContext>& context, CXmlForm* form)
        : CBaseContextObject(context)
        , m_form(form) {}

    void Attach(ZQ::UI::IUIObject* view);
    // Closes the form when all is stored. New servers are stored once they have answered.
    void OnBtnSave();

private:
    using record_t = boost::shared_ptr<PluginNS::EMailDomainInfo>;

    bool __SaveNickName(); // false when the file could not be written
    void __SaveServers(const record_t& record);
    void __Probe(const std::string& address, const std::wstring& failure,
                 const boost::function<void()>& next);
    void __SaveDomainAndClose(const record_t& record);

    CXmlForm* const m_form;
    CEditView m_nickName, m_address;
    boost::shared_ptr<IMAPConfigPanelAction> m_servers;
};

} // namespace Varnu::UI
