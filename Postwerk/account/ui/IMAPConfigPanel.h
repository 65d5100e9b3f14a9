#pragma once

#include "DllUIWrapper/controls/Checkbox.h"
#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/SimpleControls.h"

#include <boost/shared_ptr.hpp>

namespace Varnu::PluginNS {
struct EMailDomainInfo;
}

namespace Varnu::UI {

// The fields of the login form and the user form in which the person types the two servers. UI thread.
class IMAPConfigPanelAction {
public:
    static boost::shared_ptr<IMAPConfigPanelAction> CreateNew(ZQ::UI::IUIObject* panel);
    explicit IMAPConfigPanelAction(ZQ::UI::IUIObject* panel);

    int GetHeight() const;
    bool IsVisible() const { return m_panel.GetVisible() == 1; }
    void SetVisible(int visible) { m_panel.SetVisible(visible); }
    void SetFocus() { m_imap.host.SetFocus(); }
    // Proposes the usual server names of this domain.
    void SetDomainText(const std::string& domain);
    // False, and nothing is shown, unless both addresses are a host and a port.
    bool SetDomainInfo(const PluginNS::EMailDomainInfo& record);
    // False while the panel is hidden, when the person takes it back, and, with an error text, for fields
    // that name no server.
    bool GetDomainInfo(boost::shared_ptr<PluginNS::EMailDomainInfo>& record, std::wstring& errorText) const;

private:
    struct CServer {
        void Attach(const CPanelView& panel, const std::string& protocol, const wchar_t* sslPort,
                    const wchar_t* plainPort);
        void Show(const std::string& address, const std::string& feature);
        bool IsFilled() const { return !host.GetText().empty() && !port.GetText().empty(); }
        bool HasPortNumber() const {
            return port.GetText().find_first_not_of(L"0123456789") == std::wstring::npos;
        }
        std::string GetAddress() const;
        std::string GetFeature() const { return ssl.IsChecked() ? "ssl" : ""; }

        CEditView host, port;
        CCheckbox ssl;
    };

    CPanelView m_panel;
    CServer m_imap, m_smtp;
};

} // namespace Varnu::UI
