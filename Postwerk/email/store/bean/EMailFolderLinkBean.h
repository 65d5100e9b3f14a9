#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/store/bean/BeanFwd.h"
#include "Postwerk/email/store/bean/BeanId.h"

#include <boost/enable_shared_from_this.hpp>

namespace Varnu::PluginNS::EMailNS {

// The columns of a folder link.
class CEMailFolderLinkPlainBean {
public:
    virtual ~CEMailFolderLinkPlainBean() = default;

    // 0: the server doesn't know of this link yet.
    unsigned int GetUID() const { return static_cast<unsigned int>(emailUID); }

    int recordId = 0;
    int emailRecordId = 0;
    int folderId = 0;
    int emailUID = 0; // the bits of the UID: negative from 2^31 on
};

// Places a mail in a folder.
class CEMailFolderLinkBean : public CBaseContextObject,
                             public CEMailFolderLinkPlainBean,
                             public boost::enable_shared_from_this<CEMailFolderLinkBean> {
public:
    static const char* GetClassName() { return "emailFolderLinkBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);
    int SessionKey() const { return recordId; }

    // The same bean each time, for as long as anybody holds it. Write loop.
    BeanPointerT<CEMailContentBean> GetEMail();

    void OnBeanLoaded() {}
    void OnCreated();
    void OnUpdated();
    void OnDeleting();

private:
    ZQ::ORM::WeakBeanPointerT<CEMailContentBean> m_email; // the mail holds its links
};

} // namespace Varnu::PluginNS::EMailNS
