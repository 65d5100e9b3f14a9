#include "Postwerk/addrbook/ui/Zorvan2ABExport.h"

#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/AtExitManager.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"
#include "Postwerk/email/ui/correspondent/DialogaManager.h"
#include "Postwerk/helper/Questions.h"

#include <unordered_set>

namespace Varnu {
namespace {

class CZorvan2ABExportImpl final : public IZorvan2ABExport,
                                   public IZorvanUIProvider,
                                   public IZorvanDataProvider,
                                   public boost::enable_shared_from_this<CZorvan2ABExportImpl> {
public:
    boost::shared_ptr<IZorvanUIProvider> GetZorvanUIPart() override { return shared_from_this(); }
    boost::shared_ptr<IZorvanDataProvider> GetZorvanDataPart() override { return shared_from_this(); }

    void ShowDialoga(const std::string& address) override {
        if (const auto services = __Services())
            services->DialogaManager()->popupOneChat(address);
    }

    void ShowEMailEditor(const std::string& address) override {
        if (const auto services = __Services())
            services->EMailReplyManager()->SendEMailTo(address);
    }

    void ShowEMailEditor(int labelId, const std::string& title) override {
        if (const auto services = __Services())
            services->EMailReplyManager()->SendEMailTo(labelId, title);
    }

    int ShowMessageForm(const std::wstring& text) override {
        return UI::IMessageBoxAction::ShowModalMessageYesNo(text);
    }

    void InviteUser(const std::string& address) override {
        const std::wstring question =
            AnyFormatString(LangUtils::GetMText("Send %1% a mail that recommends Zorvan, in your name?"),
                            CCodecConvertHelper::Utf8ToUnicode(address));
        if (const auto services = Confirm(question) ? __Services() : nullptr)
            services->EMailReplyManager()->InviteUser(address);
    }

    boost::shared_ptr<Data::IAddrMgrABDataProvider> GetZorvanDataMigrator() override {
        return boost::make_shared<Data::IAddrMgrABDataProvider>(GetContext());
    }

    void LoadPureAddressList(std::vector<PluginNS::CContactsItem::ptr>& items) override {
        const auto services = __Services();
        if (!services)
            return;
        std::unordered_set<std::string> listed;
        for (const auto& item : items)
            if (item->addressInfo)
                listed.insert(AsciiText::Lower(item->addressInfo->address));
        for (const auto& seen : services->EMailAddressManager()->GetEMailList())
            if (listed.insert(AsciiText::Lower(seen->GetEMail())).second)
                items.push_back(PluginNS::CContactsItem::CreateNew(
                    {seen->GetEMail(), seen->GetDisplayName(), seen->GetMemo()}));
    }

    boost::shared_ptr<Data::abAddrInfo> GetPureAddressInfo(const std::string& address) override {
        const auto services = __Services();
        const auto seen = services ? services->EMailAddressManager()->GetEMailAddress(address) : nullptr;
        if (!seen)
            return nullptr;
        return boost::make_shared<Data::abAddrInfo>(
            Data::abAddrInfo{address, seen->GetDisplayName(), seen->GetMemo()});
    }

private:
    boost::shared_ptr<CApplicationResource> __Services() const {
        return GetContext() ? GetContext()->AppRes() : nullptr;
    }
};

boost::shared_ptr<IZorvan2ABExport> g_zorvanExport;

} // namespace

boost::shared_ptr<IZorvan2ABExport> IZorvan2ABExport::GetOrCreateZorvanExport() {
    if (!g_zorvanExport) {
        g_zorvanExport = boost::make_shared<CZorvan2ABExportImpl>();
        CAtExitManager::RegisterCallback([] { g_zorvanExport.reset(); });
    }
    return g_zorvanExport;
}

boost::shared_ptr<IZorvan2ABExport> IZorvan2ABExport::For(const boost::shared_ptr<CEMailContext>& context) {
    const auto mail = GetOrCreateZorvanExport();
    mail->SetContext(context);
    return mail;
}

} // namespace Varnu
