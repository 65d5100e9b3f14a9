#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/IdentityCache.h"
#include "Postwerk/email/store/StoreClients.h"

#include <string>
#include <tuple>

namespace Varnu::PluginNS {

// The account's attachments, pictures and invitations, one object for each. The lists append to `out`. UI
// thread.
class CEMailPartManager : public CBaseContextObject, public IEMailPartCache {
public:
    using filter_t = std::tuple<std::string, std::vector<std::string>>; // a keyword and extensions

    static boost::shared_ptr<CEMailPartManager> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    boost::shared_ptr<CEMailAttachmentPartInfo> GetPartByLocalPath(const std::string& localPath);
    void GetEMailPartList(int mailId, email_part_list_t& out);
    void GetBatchEMailPartList(const id_set_t& mailIds, email_part_list_t& out);
    // The attachments of all mails, newest first.
    void GetEMailPartListByNum(int count, const filter_t& filter, email_part_list_t& out);

    // For the store's listener. True when one of them was cached.
    bool ClearCalendarCache(const std::vector<std::string>& keys) override {
        return m_calendars.Remove(keys);
    }
    bool ClearAttachmentCache(const std::vector<std::string>& keys) override {
        return m_attachments.Remove(keys);
    }

private:
    using row_t = ZQ::ORM::BeanPointerT<EMailNS::CEMailAttachmentPartBean>;

    boost::shared_ptr<CEMailAttachmentPartInfo> __Adopt(const row_t& row);
    void __Adopt(const std::vector<row_t>& rows, email_part_list_t& out);

    CIdentityCacheT<std::string, CEMailAttachmentPartInfo> m_attachments;
    CIdentityCacheT<std::string, CEMailAttachmentPartInfo> m_calendars;
};

} // namespace Varnu::PluginNS
