#include "Postwerk/account/ui/IMAPConfigPanel.h"

#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/account/EMailDomainInfo.h"

#include <boost/algorithm/string/predicate.hpp>
#include <boost/make_shared.hpp>

namespace Varnu::UI {

using LangUtils::GetMText;

void IMAPConfigPanelAction::CServer::Attach(const CPanelView& panel, const std::string& protocol,
                                            const wchar_t* sslPort, const wchar_t* plainPort) {
    host.Attach(panel.FindControl(protocol + "_addr"));
    port.Attach(panel.FindControl(protocol + "_port"));
    ssl.Attach(panel.FindControl(protocol + "_feature"));
    port.SetText(sslPort);
    ssl.SetOnCheckChanged([=, this](bool checked) { port.SetText(checked ? sslPort : plainPort); });
}

void IMAPConfigPanelAction::CServer::Show(const std::string& address, const std::string& feature) {
    const auto colon = address.find(':');
    ssl.SetChecked(AsciiText::ContainsNoCase(feature, "ssl"));
    host.SetText(CCodecConvertHelper::Utf8ToUnicode(address.substr(0, colon)));
    port.SetText(CCodecConvertHelper::Utf8ToUnicode(address.substr(colon + 1)));
}

// Whoever copies a name often gets the blank behind it, which nobody sees in the field.
std::string IMAPConfigPanelAction::CServer::GetAddress() const {
    return PlainName(CCodecConvertHelper::UnicodeToUtf8(host.GetText())) + ":" +
           CCodecConvertHelper::UnicodeToUtf8(port.GetText());
}

boost::shared_ptr<IMAPConfigPanelAction> IMAPConfigPanelAction::CreateNew(ZQ::UI::IUIObject* panel) {
    return boost::make_shared<IMAPConfigPanelAction>(panel);
}

IMAPConfigPanelAction::IMAPConfigPanelAction(ZQ::UI::IUIObject* panel) {
    m_panel.Attach(panel);
    m_imap.Attach(m_panel, "imap", L"993", L"143");
    m_smtp.Attach(m_panel, "smtp", L"465", L"25");
}

// The stated one, as a hidden panel has no place in its window.
int IMAPConfigPanelAction::GetHeight() const {
    return m_panel.GetControl() ? m_panel.GetControl()->GetLayout().height : 0;
}

void IMAPConfigPanelAction::SetDomainText(const std::string& domain) {
    m_imap.host.SetText(L"imap." + CCodecConvertHelper::Utf8ToUnicode(domain));
    m_smtp.host.SetText(L"smtp." + CCodecConvertHelper::Utf8ToUnicode(domain));
}

bool IMAPConfigPanelAction::SetDomainInfo(const PluginNS::EMailDomainInfo& record) {
    if (std::ranges::count(record.imapAddress, ':') != 1 || std::ranges::count(record.smtpAddress, ':') != 1)
        return false;
    m_imap.Show(record.imapAddress, record.imapFeature);
    m_smtp.Show(record.smtpAddress, record.smtpFeature);
    return true;
}

bool IMAPConfigPanelAction::GetDomainInfo(boost::shared_ptr<PluginNS::EMailDomainInfo>& record,
                                          std::wstring& errorText) const {
    if (!IsVisible())
        return false;
    for (const auto isSound : {&CServer::IsFilled, &CServer::HasPortNumber}) {
        const bool imapIsSound = (m_imap.*isSound)();
        if (imapIsSound && (m_smtp.*isSound)())
            continue;
        errorText = GetMText(imapIsSound ? "Pls check smtp settings" : "Pls check imap settings");
        return false;
    }
    constexpr int kNo = 2;
    if (boost::istarts_with(m_imap.host.GetText(), L"pop.", std::locale::classic()) &&
        IMessageBoxAction::ShowModalMessageYesNo(GetMText("imap address maybe pop.")) == kNo)
        return false;
    if (!record)
        record = boost::make_shared<PluginNS::EMailDomainInfo>();
    record->domainId.clear();
    record->imapAddress = m_imap.GetAddress();
    record->imapFeature = m_imap.GetFeature();
    record->smtpAddress = m_smtp.GetAddress();
    record->smtpFeature = m_smtp.GetFeature();
    return true;
}

} // namespace Varnu::UI
