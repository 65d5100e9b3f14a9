#pragma once

#include "Postwerk/addrbook/ui/ContactDataUnit.h"

#include <functional>
#include <unordered_set>

namespace ZQ::UI {
struct INativeWindow;
}

// How the windows of the mail reach the address book. A null context means the current account; for an
// account that is not running nothing opens and nothing is found. UI thread.
namespace Varnu {

class CEMailContext;

namespace UI {
class CXmlForm;
}

namespace PluginNS {
class CDraftAddressMetaInfoList;
}

class IABModuleUIProvider {
public:
    using context_ptr = boost::shared_ptr<CEMailContext>;
    using list_ptr = boost::shared_ptr<PluginNS::CDraftAddressMetaInfoList>;
    using selected_t = std::function<void(bool confirmed, list_ptr chosen)>; // once; null unless confirmed

    virtual void ShowContactsListview() = 0;
    // The pop-up of an address or a label, at the pointer.
    virtual void PopupContactCardFrom(const context_ptr& context, const std::string& name,
                                      const std::string& address, bool readOnly) = 0;
    virtual void PopupContactCardFrom(const context_ptr& context, int labelId, bool readOnly) = 0;
    // The dialog for choosing recipients, and that for choosing members, which offers no labels.
    virtual void PopupEmailAddrSelectForm(const context_ptr& context, UI::CXmlForm* parent,
                                          const list_ptr& list, const selected_t& done) = 0;
    virtual void PopupEmailAddrSelectForm(const context_ptr& context, UI::CXmlForm* parent,
                                          const std::vector<std::string>& addresses,
                                          const selected_t& done) = 0;

protected:
    ~IABModuleUIProvider() = default;
};

// What is unknown is null.
class IABModuleDataProvider {
public:
    using context_ptr = boost::shared_ptr<CEMailContext>;
    // The typed text, the recipients that are chosen already, and the most addresses of one group.
    using query_t = std::tuple<std::string, boost::shared_ptr<PluginNS::CDraftAddressMetaInfoList>, int>;
    using found_t = std::function<void(bool found, PluginNS::contacts_sections_t&)>;

    // It answers before it returns.
    virtual void AsyncGetAutoCompeleteFormData(const context_ptr& context, const query_t& query,
                                               const found_t& done) = 0;
    virtual boost::shared_ptr<PluginNS::CAddressExtInfo> GetAddressExtInfo(const context_ptr& context,
                                                                           const std::string& address) = 0;
    virtual boost::shared_ptr<PluginNS::CLabelExtInfo> GetLabelExtInfo(const context_ptr& context,
                                                                       int labelId) = 0;
    // These two copy every member. A row that asks about one address takes IsVip.
    virtual boost::shared_ptr<PluginNS::contactsSection_t> GetGroupExtInfo(const context_ptr& context,
                                                                           int groupId) = 0;
    virtual boost::shared_ptr<PluginNS::contactsSection_t> GetVipGroupExtInfo(const context_ptr& context) = 0;
    virtual bool IsVip(const context_ptr& context, const std::string& address) = 0;
    // Whether a person of this name has other addresses only.
    virtual bool HasNamesake(const context_ptr& context, const std::string& name,
                             const std::string& address) = 0;
    virtual std::unordered_set<std::string>
    GetAddressExtInfoSet(const context_ptr& context) = 0; // of all persons

    // The program doesn't call what follows.
    void GetAvatrBuffForUser(const context_ptr&, const std::string&) {}

protected:
    ~IABModuleDataProvider() = default;
};

class IABModuleMain {
public:
    // Lives until the at-exit manager ends.
    static boost::shared_ptr<IABModuleMain> GetOrCreateABModule();
    virtual ~IABModuleMain() = default;

    // Takes over the main window's page of contacts, and the button that leads there.
    virtual void Init(ZQ::UI::INativeWindow* mainWindow) = 0;
    virtual void SetContext(const boost::shared_ptr<CEMailContext>& context) = 0; // of that page; may be null
    virtual boost::shared_ptr<IABModuleUIProvider> GetABModuleUIPart() = 0;
    virtual boost::shared_ptr<IABModuleDataProvider> GetABModuleDataPart() = 0;
};

} // namespace Varnu
