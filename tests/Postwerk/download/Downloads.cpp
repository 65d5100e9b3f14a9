/*
 * Builds mails with files as raw text and waits for what an account makes of them. A test puts the
 * result of MailWith on a server, looks the mail up by its id and asks for its parts. Arrivals
 * notes the parts announced while it is subscribed, so it has to exist before the first request.
 */
#include "tests/Postwerk/download/Downloads.h"

#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "platform/viewkit/Testing.h"

#include <boost/beast/core/detail/base64.hpp>

Dovecot& SharedServer() {
    static Dovecot server;
    return server;
}

std::string Base64(const std::string& bytes) {
    // 57 bytes become 76 characters, the longest line that MIME allows for base64. As 57 is a
    // multiple of 3, padding can stand only at the very end.
    constexpr std::size_t kPerLine = 57;
    std::string text;
    for (std::size_t done = 0; done < bytes.size(); done += kPerLine) {
        char line[80];
        const std::size_t count = std::min(kPerLine, bytes.size() - done);
        text.append(line, boost::beast::detail::base64::encode(line, bytes.data() + done, count))
            .append("\r\n");
    }
    return text;
}

// As 7 is odd, each full block of 256 bytes holds every value once, and the second term shifts
// each block by one: byte 0 is 0, byte 256 is 1.
std::string EveryByte(std::size_t length) {
    std::string bytes(length, 0);
    for (std::size_t i = 0; i < length; ++i)
        bytes[i] = static_cast<char>(i * 7 + i / 256);
    return bytes;
}

std::string MailWith(const std::string& subject, const std::vector<File>& files) {
    std::string mail =
        "From: ann@example.org\r\nSubject: " + subject + "\r\nMessage-ID: <" + subject +
        "@example.org>\r\nMIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n"
        "--b\r\nContent-Type: text/plain\r\n\r\nsee the files\r\n";
    for (const File& file : files)
        mail += "--b\r\nContent-Type: " + file.type + "\r\nContent-Disposition: attachment; filename=\"" +
                file.name + "\"\r\nContent-Transfer-Encoding: base64\r\n\r\n" + Base64(file.bytes) + "\r\n";
    return mail + "--b--\r\n";
}

std::vector<File> NumberedFiles(int count) {
    std::vector<File> files;
    // Name and content carry the id that the file gets in MailWith: a count of 2 makes 2.bin and
    // 3.bin.
    for (int part = 2; part < count + 2; ++part)
        files.push_back({std::to_string(part) + ".bin", "part " + std::to_string(part)});
    return files;
}

boost::shared_ptr<Varnu::PluginNS::CEMailInfo> MailOf(const SyncedAccount& account, int mailId) {
    return account.Services().EMailInfoManager()->GetEMail(mailId);
}

std::string WaitForText(const SyncedAccount& account, int mailId) {
    const auto text = [&] { return MailOf(account, mailId)->GetTextPart()->GetText(); };
    // A timeout isn't reported here. The text returned is then empty, and the caller's check has
    // to notice it.
    ZQ::Testing::WaitFor([&] { return !text().empty(); });
    return text();
}

// The callback keeps the address of this object, which therefore must not be copied or moved. It
// drops the mail's id, so equal part ids of two mails look the same.
Arrivals::Arrivals(const SyncedAccount& account)
    : subscription(account.Context()->UINotifyManager()->onAttachmentDownloaded.Add(
          [this](int, const std::string& partId) { parts.push_back(partId); })) {}

bool Arrivals::WaitFor(std::size_t count) const {
    return ZQ::Testing::WaitFor([&] { return parts.size() >= count; });
}
