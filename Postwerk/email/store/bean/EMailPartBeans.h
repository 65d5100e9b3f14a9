#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/store/bean/BeanFwd.h"

#include <boost/enable_shared_from_this.hpp>

namespace Varnu::PluginNS::EMailNS {

// The columns that all parts of a mail have.
class CEMailContentPartBean : public CBaseContextObject {
public:
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);
    const std::string& SessionKey() const { return m_key; }

    std::string m_key; // the mail's id for its text, "<mail's id>_<m_partId>" for the others
    std::string m_mimeType;
    std::string m_partId;
    int m_len = 0;
    std::string m_fileName;
    int m_encoding = 0;
    std::string m_charset;
    std::string m_contentId; // the header of that name
    int m_inline = 0;        // a value of inline_t
    int contentid = 0;       // the mail
};

// A mail's text. It has no hooks, so the database gives it no context.
class CEMailTextPartBean : public CEMailContentPartBean {
public:
    static const char* GetClassName() { return "emailTextPartBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    std::string m_text;
};

enum inline_t : int {
    kNotInText = 0,
    kInText = 1,
    kFileInText = 2 // a photo that stands between two texts, and is listed as a file too
};

// The values of CEMailAttachmentPartBean::beantype.
enum part_bean_type_t : int {
    kAttachmentPart = 0,
    kCalendarPart = 1,
    kCloudPart = 2,
    kFurtherTextPart = 3, // its content is stored with the mail's text
    kOtherFormPart = 4    // plain text that is stored in its place if the HTML shows nothing
};

// The local path of an invitation that was read and holds no meeting.
constexpr const char* kNoMeeting = "no meeting";

// An attachment, an inline image or an invitation.
class CEMailAttachmentPartBean : public CEMailContentPartBean,
                                 public boost::enable_shared_from_this<CEMailAttachmentPartBean> {
public:
    static const char* GetClassName() { return "emailAttachmentPartBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    bool IsInlineChanged() const { return m_inline != m_inlineAtLoad; }

    void OnBeanLoaded() { m_inlineAtLoad = m_inline; }
    void OnCreated();
    void OnUpdated();
    void OnDeleting();

    std::string localpath; // of an invitation empty, or kNoMeeting
    int beantype = kAttachmentPart;
    std::string meetingid;

    int m_inlineAtLoad = 0; // no column
};

} // namespace Varnu::PluginNS::EMailNS
