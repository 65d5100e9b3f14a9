#pragma once

#include "platform/mailwire/Sender.h"
#include "platform/mailwire/send/PartWriting.h"
#include "platform/mailwire/send/Smtp.h"

namespace Mailwire {

// A mail that a person sends, put together from what the program hands over.
class OutgoingMail : public CBaseMiniComImplT<OutgoingMail, ISenderEMail> {
public:
    void SetFrom(const char* name, const char* address) override;
    void AddTo(const char* name, const char* address) override { AddRecipient(m_to, name, address); }
    void AddCc(const char* name, const char* address) override { AddRecipient(m_cc, name, address); }
    void AddBcc(const char* name, const char* address) override { AddRecipient(m_bcc, name, address); }
    void SetSubject(const char* subject) override;
    void SetBody(const char* html) override;
    void AddInlinePart(const char* cid, const char* type, const char* fileName, const void* data,
                       int length) override;
    void AddAttachment(const char* type, const char* fileName, const void* data, int length) override;
    void SetReferences(const char* references) override;
    void SetMessageId(const char* id) override;
    void SetDate(int seconds) override;
    void AddCalendarPart(const char* type, const void* data, int length) override;
    bool GetMessage(IDllBuffer** out) override;
    void SetHandover(ISendHandover* handover) override { m_handover = handover; }

    // Why this mail can't be sent; empty when it can.
    const std::string& GetFault() const { return m_fault; }
    const Envelope& GetEnvelope() const { return m_envelope; }
    ISendHandover* GetHandover() const { return m_handover.Get(); }

    // What everybody may read, and the one line more that stays with the sender.
    std::string Compose() const;
    std::string ComposeBcc() const;
    // Both in one text, the line first. GetMessage leaves it here for the sending that follows.
    CMiniComPointerT<IDllBuffer> TakeMessage();

private:
    CMiniComPointerT<IDllBuffer> ComposeWhole() const;
    std::string ReadStrictly(const char* text);
    void AddRecipient(std::string& list, const char* name, const char* address);
    std::string FormatReferences() const;

    std::string m_fault;
    Envelope m_envelope;

    std::string m_from; // this and the next are written as in a header
    std::string m_to;
    std::string m_cc;
    std::string m_bcc;
    std::string m_subject;
    std::string m_references; // joined by ";"
    std::string m_id;
    unsigned m_date = 0;

    std::string m_body;
    std::vector<OutgoingPart> m_inlineParts;
    std::vector<OutgoingPart> m_calendar;
    std::vector<OutgoingPart> m_attachments;

    CMiniComPointerT<ISendHandover> m_handover;
    CMiniComPointerT<IDllBuffer> m_message; // as it was handed out, until something is changed
};

} // namespace Mailwire
