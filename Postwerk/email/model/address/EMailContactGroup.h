#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/Forward.h"

#include <boost/enable_shared_from_this.hpp>

#include <optional>
#include <string>

namespace Varnu::PluginNS {

// A sender category: one of the program's six, one that the person made, or, with the record id 0, the
// senders without any. UI thread.
class CEMailContactGroup : public CBaseContextObject,
                           public boost::enable_shared_from_this<CEMailContactGroup> {
public:
    enum Type { Custom, Vip, Social, Finance, Travel, Notify, Promotions };
    using row_t = boost::shared_ptr<EMailNS::CEMailContactGroupBean>;

    static boost::shared_ptr<CEMailContactGroup> CreateNew(const boost::shared_ptr<CEMailContext>& context,
                                                           const row_t& row);
    CEMailContactGroup(const boost::shared_ptr<CEMailContext>& context, const row_t& row);

    // The type whose title has this text id, such as "Category Social"; Custom for any other text.
    static Type GetTypeByTextId(const std::string& textId);

    int GetRecordId() const;
    int GetGroupType() const;
    std::string GetGroupTitle() const;   // as stored: empty for the program's own
    std::wstring GetWGroupTitle() const; // as shown
    std::string GetGroupIconName() const;
    std::string GetGroupMenuIconName() const;

    email_address_list_t GetAddressList(); // without the hidden ones
    int GetUnreadCount();                  // of their mails
    bool IsEmpty() { return __Members().empty(); }
    void ResetAddressList() { m_members.reset(); }
    void Reload();

private:
    const email_address_list_t& __Members();

    row_t m_row;
    std::optional<email_address_list_t> m_members;
};

} // namespace Varnu::PluginNS
