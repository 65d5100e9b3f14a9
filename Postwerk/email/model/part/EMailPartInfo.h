#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/Forward.h"

#include <boost/enable_shared_from_this.hpp>
#include <boost/weak_ptr.hpp>

#include <string>

// The MIME parts of a stored mail. Nothing here writes. UI thread.
namespace Varnu::PluginNS {

class IEMailPartBase {
public:
    virtual ~IEMailPartBase() = default;

    virtual const std::string GetMIMEType() = 0;
    virtual const std::string GetPartId() = 0;
    virtual int GetEncoding() = 0; // an index into kEncodingArray
    virtual const std::string GetCharset() = 0;
    virtual int GetEMailRecordId() = 0;
    virtual bool IsEmpty() = 0; // its content is not downloaded yet
};

template <class Bean>
class CEMailPartBaseT : public IEMailPartBase {
public:
    const std::string GetMIMEType() override;
    const std::string GetPartId() override;
    int GetEncoding() override;
    const std::string GetCharset() override;
    int GetEMailRecordId() override;
    bool GetRawBeanInfo(Bean& out) const;

protected:
    explicit CEMailPartBaseT(const boost::shared_ptr<Bean>& row) : m_row(row) {}

    const boost::shared_ptr<Bean> m_row;
};
extern template class CEMailPartBaseT<EMailNS::CEMailAttachmentPartBean>;
extern template class CEMailPartBaseT<EMailNS::CEMailTextPartBean>;

// An attachment or an inline picture.
class CEMailAttachmentPartInfo : public CEMailPartBaseT<EMailNS::CEMailAttachmentPartBean>,
                                 public CBaseContextObject {
public:
    using row_t = boost::shared_ptr<EMailNS::CEMailAttachmentPartBean>;

    // The mail may be null.
    static boost::shared_ptr<CEMailAttachmentPartInfo> CreateNew(const row_t& row,
                                                                 const boost::shared_ptr<CEMailInfo>& mail);
    CEMailAttachmentPartInfo(const row_t& row, const boost::shared_ptr<CEMailInfo>& mail);

    int GetBeanType() const;
    bool IsAttachmentPart() const; // belongs into the mail's list of files
    bool IsCalendar() const;
    bool IsImagePart() const;
    bool IsInline() const;
    bool IsBinaryPart() const;
    bool IsHtmlPart() const;

    std::string GetPrimaryKey() const;
    std::string GetLocalPath() const; // its key in the attachment store
    int GetContentId() const;         // the record id of its mail
    int GetLength() const;            // in bytes, about right until the part is downloaded

    // Never empty. It is the sender's text: no path may be made of it as it is.
    std::string GetFileName() const;
    std::string GetExt() const; // without the dot, never empty

    bool IsEmpty() override;
    // Over a copy of the row, without a mail.
    virtual boost::shared_ptr<CEMailAttachmentPartInfo> Clone() const;

    // The program doesn't call what follows.
    bool IsTextMimeType() const;
    void SetIsInline(bool isInline);     // in memory only
    std::string GetContentIdStr() const; // the Content-ID header
    int GetEmailTimeOfPart() const;

private:
    const boost::weak_ptr<CEMailInfo> m_mail;
};

// A meeting invitation.
class CEMailMeetingPartInfo : public CEMailAttachmentPartInfo {
public:
    static boost::shared_ptr<CEMailMeetingPartInfo> CreateNew(const row_t& row,
                                                              const boost::shared_ptr<CEMailInfo>& mail);
    using CEMailAttachmentPartInfo::CEMailAttachmentPartInfo;

    std::string GetMeetingId() const;
    bool IsEmpty() override { return GetMeetingId().empty(); }
    boost::shared_ptr<CEMailAttachmentPartInfo> Clone() const override;
};

// A link to a file in cloud storage.
class CEMailCloudPartInfo : public CEMailAttachmentPartInfo {
public:
    static boost::shared_ptr<CEMailCloudPartInfo> CreateNew(const row_t& row,
                                                            const boost::shared_ptr<CEMailInfo>& mail);
    using CEMailAttachmentPartInfo::CEMailAttachmentPartInfo;

    bool IsEmpty() override { return GetLocalPath().empty(); }
    boost::shared_ptr<CEMailAttachmentPartInfo> Clone() const override;
};

// A mail's body, always as HTML.
class CEMailTextPartInfo : public CEMailPartBaseT<EMailNS::CEMailTextPartBean>,
                           public CBaseContextObject,
                           public boost::enable_shared_from_this<CEMailTextPartInfo> {
public:
    using row_t = boost::shared_ptr<EMailNS::CEMailTextPartBean>;

    static boost::shared_ptr<CEMailTextPartInfo> CreateByRaw(const row_t& row,
                                                             const boost::shared_ptr<CEMailInfo>& mail);
    CEMailTextPartInfo(const row_t& row, const boost::shared_ptr<CEMailInfo>& mail);

    const std::string& GetText() const;
    bool HasSummary() const { return !GetText().empty(); }
    bool IsEmpty() override { return GetText().empty(); }
    bool IsHtmlPart() const; // as it was sent
    boost::shared_ptr<CEMailInfo> GetEMail() const { return m_mail.lock(); }
    boost::shared_ptr<CEMailTextPartInfo> Clone() const; // shares row and mail

private:
    const boost::weak_ptr<CEMailInfo> m_mail;
};

} // namespace Varnu::PluginNS
