#pragma once

#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"
#include "Postwerk/email/sync/connection/IEMailSendInfo.h"
#include "kernel/MiniCom.h"

#include <optional>

namespace Varnu::PluginNS {

// A draft as a message of the mail layer, with its files read. Any one thread; once GetSendingData has been
// called it is only read.
class CEMailSendInfo : public IEMailSendInfo {
public:
    // A file that the message lacks.
    struct missing_t {
        std::string name;
        std::string part = {}; // of a stored mail, by its key; it is being downloaded
    };

    CEMailSendInfo(ISenderEMail* sender, CEMailDraftItemInfo& draft);
    ~CEMailSendInfo() override;

    std::string GetGUID() override { return m_id; }
    ISenderEMail* GetRaw() override { return m_sender.Get(); }
    boost::shared_ptr<std::vector<unsigned char>> GetSendingData() override;
    std::wstring GetSubject() override { return m_subject; }
    void SetMessageId(const std::string& id) override;

    // Such a message must not be sent.
    const std::optional<missing_t>& GetMissingFile() const { return m_missing; }

private:
    void Build(CEMailDraftItemInfo& draft);
    void __AddCalendar(const draft_attachment_list_t& attachments);
    void __AddFile(CEMailContext* context, const CDraftAttachmentInfo& file);
    void __AddPart(const CDraftAttachmentInfo& file, const std::string& type, const std::string& name,
                   std::string_view content);

    const CMiniComPointerT<ISenderEMail> m_sender;
    const std::string m_id;
    const std::wstring m_subject;
    std::optional<missing_t> m_missing;
    boost::shared_ptr<std::vector<unsigned char>> m_data;
};

// The message that was assembled from the draft before, or else a new one.
boost::shared_ptr<IEMailSendInfo> CreateEMailSendInfo(ISenderEMail* sender, const draft_ptr& draft);

// A copy of the draft that any thread may assemble: its labels have become their members, with names. UI
// thread.
draft_ptr CopyForSending(const draft_ptr& draft);

} // namespace Varnu::PluginNS
