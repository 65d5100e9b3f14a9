#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/store/bean/BeanFwd.h"

#include <boost/enable_shared_from_this.hpp>

namespace Varnu::PluginNS::EMailNS {

// A correspondent's address, and what the account knows of it. Mails in the trash don't count as latest or
// unread.
class CEMailPureAddressBean : public CBaseContextObject,
                              public boost::enable_shared_from_this<CEMailPureAddressBean> {
public:
    static const char* GetClassName() { return "emailPureAddressBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);
    int SessionKey() const { return addressid; }

    // Since it was loaded.
    bool IsUnseenChanged() const { return m_unseencount != m_unseencountAtLoad; }
    bool IsLatestChanged() const { return m_latestemailId != m_latestemailIdAtLoad; }
    bool IsGroupChanged() const { return m_type != m_typeAtLoad; }
    bool IsHiddenChanged() const { return hidden != m_hiddenAtLoad; }
    int GetDp() const { return m_refcount; }

    void OnBeanLoaded() {
        m_unseencountAtLoad = m_unseencount;
        m_typeAtLoad = m_type;
        m_latestemailIdAtLoad = m_latestemailId;
        m_hiddenAtLoad = hidden;
    }
    void OnCreated();
    void OnUpdated();
    void OnDeleting();

    int addressid = 0;
    std::string m_address;
    std::string m_name;
    int m_recvcount = 0; // mails that name it as a recipient,
    int m_sentcount = 0; // as the sender,
    int m_refcount = 0;  // and as either
    int hidden = 0;
    int m_userid = 0;
    int m_latesttick = 0;
    std::string m_nickname;
    unsigned int m_latestemail = 0; // the server date of its latest mail
    int m_latestemailId = 0;
    int m_unseencount = 0;
    int m_type = 0; // its contact group; 0: none
    int m_createdate = 0;

    // No columns.
    int m_unseencountAtLoad = 0;
    int m_typeAtLoad = 0;
    int m_latestemailIdAtLoad = 0;
    int m_hiddenAtLoad = 0;
};

// The values of CEMailAddressLinkBean::linktype.
enum address_link_type_t : int { kSenderLink = 0, kRecipientLink = 1 };

// An address's role in a mail.
class CEMailAddressLinkBean : public CBaseContextObject,
                              public boost::enable_shared_from_this<CEMailAddressLinkBean> {
public:
    static const char* GetClassName() { return "emailAddressLinkBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);
    int SessionKey() const { return recordid; }

    void OnBeanLoaded() {}
    void OnCreated();
    void OnUpdated();
    void OnDeleting();

    int recordid = 0;
    int addressid = 0;
    int contentid = 0;
    int linktype = kSenderLink;
};

// The text ids of the categories, by CEMailContactGroupBean::groupType. Type 0 is a group of the person's
// own.
inline constexpr const char* contact_type_name[] = {
    "Category None",   "Category VIP",    "Category Social",    "Category Finance",
    "Category Travel", "Category Notify", "Category Promotions"};
inline constexpr int kVipGroupType = 1;

// A category of senders.
class CEMailContactGroupBean : public CBaseContextObject,
                               public boost::enable_shared_from_this<CEMailContactGroupBean> {
public:
    static const char* GetClassName() { return "emailContactGroupBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);
    int SessionKey() const { return recordid; }

    bool IsGroupTitleChanged() const { return title != m_titleAtLoad; }

    void OnBeanLoaded() {
        if (GetContext())
            m_titleAtLoad = title;
    }
    void OnCreated();
    void OnUpdated();
    void OnDeleting();

    int recordid = 0;
    std::string title;
    int groupType = 0;

private:
    std::string m_titleAtLoad;
};

// The mails exchanged with one correspondent in a period, without those in the trash.
struct contact_report_single {
    int addressId = 0;
    std::string address;
    std::string nickName;
    int fromMeCount = 0;
    int toMeCount = 0;
    int totalCount = 0;
};

} // namespace Varnu::PluginNS::EMailNS
