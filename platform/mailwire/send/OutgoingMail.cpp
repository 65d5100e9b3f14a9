/*
 * Collects a mail piece by piece and writes it out as one MIME text. Names, addresses and the
 * subject are put into header form as they are set, while the date, the ids and the parts are
 * formatted in Compose. A bad input doesn't stop a setter: it leaves a fault that no later call
 * clears, and GetMessage then gives nothing. Each setter here drops the text kept by GetMessage,
 * so that TakeMessage can't return one that is out of date.
 */
#include "platform/mailwire/send/OutgoingMail.h"

#include "platform/mailwire/mime/Gmime.h"
#include "platform/mailwire/send/HeaderWriting.h"

#include <algorithm>
#include <sstream>

namespace Mailwire {

namespace {

// Ids hold no blank at which WriteHeader could fold, so one id has to fit into a line of 998
// characters together with the header's name and its brackets.
constexpr std::size_t kLongestId = 900;

// A line break in a header's text would begin another header.
std::string ReadLine(const char* text) {
    std::string line = Text(text);
    std::replace_if(
        line.begin(), line.end(), [](char c) { return c == '\r' || c == '\n'; }, ' ');
    return line;
}

std::string Bytes(const void* data, int length) {
    return length > 0 ? std::string(static_cast<const char*>(data), static_cast<std::size_t>(length)) : "";
}

std::string MessageIdOf(const std::string& id) {
    return id.find('@') == std::string::npos ? id + "@" + kMailIdHost : id;
}

// Seconds are unsigned to reach beyond 2038: a time that arrives in SetDate as a negative int is
// read as the large number with the same bits.
std::string FormatDate(unsigned seconds) {
    GDateTime* date = g_date_time_new_from_unix_utc(seconds);
    const GlibText text(g_mime_utils_header_format_date(date));
    g_date_time_unref(date);
    return text.get();
}

// A text that holds several would go to the first, whichever of them a window had room for.
bool IsOneMailbox(std::string_view address) {
    // A quoted part before the @ may hold blanks and further @ signs, so it is skipped first: of
    // "a b"@x.org only @x.org is checked. A backslash takes the next character with it, which can
    // carry end past the text, hence the min.
    if (address.starts_with('"')) {
        std::size_t end = 1;
        while (end < address.size() && address[end] != '"')
            end += address[end] == '\\' ? 2 : 1;
        address.remove_prefix(std::min(end + 1, address.size()));
    }
    return address.find_first_of(" \t<>\"") == address.npos && address.find('@') == address.rfind('@');
}

} // namespace

// For text in which a blank instead of the break would change the meaning, such as an address or
// an id. The text is returned even so; the fault is what keeps the mail from going out.
std::string OutgoingMail::ReadStrictly(const char* text) {
    if (Text(text).find_first_of("\r\n") != std::string::npos)
        m_fault = "A line break stands where none may be";
    return Text(text);
}

void OutgoingMail::SetFrom(const char* name, const char* address) {
    m_message.Reset();
    m_envelope.sender = WithAsciiHost(ReadStrictly(address));
    m_from = FormatAddress(ReadLine(name), m_envelope.sender);
}

void OutgoingMail::AddRecipient(std::string& list, const char* name, const char* address) {
    m_message.Reset();
    const std::string written = Trim(ReadStrictly(address)), recipient = WithAsciiHost(written);
    if (written.find('@') != written.npos && !IsOneMailbox(written))
        m_fault = "This is not one address: " + written;
    // The header names a recipient as often as it was added, but the envelope, shared by To, Cc
    // and Bcc, holds each address once. The break after the comma is a fold that WriteHeader
    // recognizes, so it counts the line anew from there.
    list += (list.empty() ? "" : ",\r\n ") + FormatAddress(ReadLine(name), recipient);
    auto& recipients = m_envelope.recipients;
    if (std::find(recipients.begin(), recipients.end(), recipient) == recipients.end())
        recipients.push_back(recipient);
}

void OutgoingMail::SetSubject(const char* subject) {
    m_message.Reset();
    m_subject = FormatText(ReadLine(subject));
}

void OutgoingMail::SetReferences(const char* references) {
    m_message.Reset();
    m_references = ReadStrictly(references);
}

void OutgoingMail::SetMessageId(const char* id) {
    m_message.Reset();
    m_id = ReadStrictly(id);
}

void OutgoingMail::SetDate(int seconds) {
    m_message.Reset();
    m_date = static_cast<unsigned>(seconds);
}

void OutgoingMail::SetBody(const char* html) {
    m_message.Reset();
    m_body = Text(html);
}

void OutgoingMail::AddInlinePart(const char* cid, const char* type, const char* fileName, const void* data,
                                 int length) {
    m_message.Reset();
    m_inlineParts.push_back(
        {ReadStrictly(type), Bytes(data, length), "inline", ReadLine(fileName), ReadStrictly(cid)});
}

void OutgoingMail::AddAttachment(const char* type, const char* fileName, const void* data, int length) {
    m_message.Reset();
    m_attachments.push_back({ReadStrictly(type), Bytes(data, length), "attachment", ReadLine(fileName), ""});
}

void OutgoingMail::AddCalendarPart(const char* type, const void* data, int length) {
    m_message.Reset();
    // Without a disposition WritePart writes no Content-Disposition, so the calendar stands as
    // another form of the body and not as a file.
    const std::string calendar = Text(type).empty() ? "text/calendar" : ReadStrictly(type);
    m_calendar.push_back({calendar + "; charset=utf-8", Bytes(data, length), "", "", ""});
}

// Ids that can't be those of a mail would join strangers into one conversation, and servers refuse endless
// lines.
std::string OutgoingMail::FormatReferences() const {
    std::string formatted;
    std::istringstream references(m_references);
    for (std::string id; std::getline(references, id, ';');) {
        if (id == m_id)
            id = MessageIdOf(id);
        if (id.find('@') != std::string::npos && id.size() <= kLongestId)
            formatted += (formatted.empty() ? "<" : " <") + id + ">";
    }
    return formatted;
}

std::string OutgoingMail::Compose() const {
    std::string message;
    const auto add = [&](const char* name, const std::string& value) {
        if (!value.empty())
            message += WriteHeader(name, value);
    };
    add("From", m_from);
    add("To", m_to);
    add("Cc", m_cc);
    add("Subject", m_subject);
    add("Date", FormatDate(m_date));
    if (!m_id.empty())
        add("Message-ID", "<" + MessageIdOf(m_id) + ">");
    add("X-Zorvan-Guid", m_id);
    add("References", FormatReferences());
    add("MIME-Version", "1.0");

    // From the outside in: attachments beside everything else, the calendar beside the HTML, and
    // inline parts next to the HTML that refers to them. Levels without parts vanish, so a mail
    // with nothing but a body has no multipart at all.
    const Companions companions[] = {{"multipart/mixed", m_attachments},
                                     {"multipart/alternative", m_calendar},
                                     {"multipart/related; type=\"text/html\"", m_inlineParts}};
    WriteParts(message, {"text/html; charset=utf-8", m_body, "", "", ""}, companions);
    return message;
}

std::string OutgoingMail::ComposeBcc() const {
    return m_bcc.empty() ? "" : WriteHeader("Bcc", m_bcc);
}

CMiniComPointerT<IDllBuffer> OutgoingMail::ComposeWhole() const {
    // The Bcc line has to stay in front, as the sender removes it by its length alone.
    const std::string message = ComposeBcc() + Compose();
    CMiniComPointerT<IDllBuffer> buffer;
    buffer.Adopt(static_cast<IDllBuffer*>(CreateCommonData("IDllBuffer")));
    buffer->Set(message.data(), static_cast<int>(message.size()));
    return buffer;
}

bool OutgoingMail::GetMessage(IDllBuffer** out) {
    if (!m_fault.empty())
        return false;
    m_message = ComposeWhole();
    *out = CMiniComPointerT(m_message).Detach();
    return true;
}

CMiniComPointerT<IDllBuffer> OutgoingMail::TakeMessage() {
    // Composing again would draw new random boundaries, so reusing the kept text sends the very
    // bytes that GetMessage gave out.
    return m_message ? std::move(m_message) : ComposeWhole();
}

} // namespace Mailwire
