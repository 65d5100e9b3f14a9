#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/platform/KeptFiles.h"
#include "Postwerk/email/store/bean/BeanFwd.h"

#include <boost/enable_shared_from_this.hpp>

namespace Varnu::PluginNS::EMailNS {

// A mail that is being written or sent.
class CEMailDraftBean : public CBaseContextObject, public boost::enable_shared_from_this<CEMailDraftBean> {
public:
    static const char* GetClassName() { return "emailDraftBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);
    const std::string& SessionKey() const { return m_guid; }

    void OnBeanLoaded() { CKeptFiles::RelocatePictures(m_body); }
    void OnCreated();
    void OnUpdated();
    void OnDeleting();

    std::string m_guid;
    std::string m_from;
    std::string m_subject;
    std::string m_to;
    std::string m_cc;
    std::string m_bcc;
    std::string m_body;
    int m_state = 0; // 2: sending has failed
    int m_createdate = 0;
    std::string m_refs;
    int bReady = 0; // 1: listed
    std::string m_senthtml;
    std::string m_plain;
    int m_draftType = 0;
    std::string m_sent;
    int answeredId = 0;
    std::string answeredSender;
};

// A file of a draft; it goes with the draft's row, and can't be stored before it.
class DraftAttachmentBean : public CBaseContextObject {
public:
    static const char* GetClassName() { return "draftAttachmentBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);
    int SessionKey() const { return recordid; }

    void OnBeanLoaded() { CKeptFiles::Relocate(fullPath); }

    int recordid = 0;
    std::string cid;
    std::string fullPath;
    std::string filename;
    std::string guid; // the draft
    int bAttachment = 0;
    int fileType = 0;
    std::string content;
};

} // namespace Varnu::PluginNS::EMailNS
