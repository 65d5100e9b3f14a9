#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/store/bean/BeanFwd.h"

#include <boost/enable_shared_from_this.hpp>

namespace Varnu::PluginNS::EMailNS {

// The columns of a conversation: what the list shows of it without reading its mails.
class CEMailGroupReadBean {
public:
    virtual ~CEMailGroupReadBean() = default;

    int groupid = 0;
    std::string m_threadId; // the server's, where it gives one
    int m_latestEMailId = 0;
    int m_fromServer = 0;
    unsigned long long display_priority = 0; // of the latest mail
    int m_num = 1;
    int m_readed = 1;  // all of its mails are
    int m_starred = 0; // any of its mails is
    int m_date = 0;
};

// A conversation. Its operations are for the write loop, and the caller saves what they change.
class CEMailGroupBean : public CBaseContextObject,
                        public CEMailGroupReadBean,
                        public boost::enable_shared_from_this<CEMailGroupBean> {
public:
    static const char* GetClassName() { return "emailGroupBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);
    int SessionKey() const { return groupid; }

    // As loaded, the latest comes first.
    BeanListT<CEMailContentBean>& GetEMails();
    // These two can make it unread or starred, never the reverse.
    bool AddEMail(const BeanPointerT<CEMailContentBean>& mail);
    bool UpdateReadAndStarred(bool read, bool starred);
    void CleanRefId();

    void OnBeanLoaded() {}
    void OnCreated();
    void OnUpdated();
    void OnDeleting();

    BeanListT<CEMailContentBean> m_emailList; // no column; empty: not loaded
    int m_joinedId = 0;                       // no column; of the one that is shown in its place
};

// The conversation that a message id belongs to.
class CEMailRefIdBean : public CBaseContextObject {
public:
    static const char* GetClassName() { return "emailRefIdBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);
    const std::string& SessionKey() const { return refid; }

    std::string refid;
    int groupid = 0;
};

} // namespace Varnu::PluginNS::EMailNS
