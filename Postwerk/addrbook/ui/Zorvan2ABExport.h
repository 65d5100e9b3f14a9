#pragma once

#include "Postwerk/addrbook/model/AddrMgrABDataProvider.h"
#include "Postwerk/addrbook/ui/ContactDataUnit.h"

// What the address book's windows ask of the mail. Without an account nothing opens and nothing is found. UI
// thread.
namespace Varnu {

class IZorvanUIProvider {
public:
    virtual void ShowDialoga(const std::string& address) = 0; // all mail with that address
    virtual void ShowEMailEditor(const std::string& address) = 0;
    virtual void ShowEMailEditor(int labelId, const std::string& title) = 0;
    // A question; 1 is yes. Windows, rows and accounts may be gone when it returns.
    virtual int ShowMessageForm(const std::wstring& text) = 0;
    virtual void InviteUser(const std::string& address) = 0;

protected:
    ~IZorvanUIProvider() = default;
};

class IZorvanDataProvider {
public:
    // Appends the addresses that the mail has seen and the items lack.
    virtual void LoadPureAddressList(std::vector<PluginNS::CContactsItem::ptr>& items) = 0;
    virtual boost::shared_ptr<Data::abAddrInfo> GetPureAddressInfo(const std::string& address) = 0; // or null

    // The program doesn't call what follows.
    virtual boost::shared_ptr<Data::IAddrMgrABDataProvider> GetZorvanDataMigrator() = 0;

protected:
    ~IZorvanDataProvider() = default;
};

// There is one, and it works for the account that was set last.
class IZorvan2ABExport : public CBaseContextObject {
public:
    static boost::shared_ptr<IZorvan2ABExport> GetOrCreateZorvanExport();
    // The same, set to that account.
    static boost::shared_ptr<IZorvan2ABExport> For(const boost::shared_ptr<CEMailContext>& context);

    virtual boost::shared_ptr<IZorvanUIProvider> GetZorvanUIPart() = 0;
    virtual boost::shared_ptr<IZorvanDataProvider> GetZorvanDataPart() = 0;
};

} // namespace Varnu
