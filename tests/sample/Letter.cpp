/*
 * Turns a Letter into the text of a mail message and hands it to a Dovecot server. PutInto writes
 * the headers and BodyOf adds the content type and the body, with Part building each piece and
 * DateOf the date. A counter kept for the whole process supplies the ids and times that letters
 * leave out.
 */
#include "tests/sample/Letter.h"

#include "tests/mailwire/servers/Dovecot.h"

const char kAllSystemFolders[] = R"(namespace inbox {
 mailbox Archive {
  auto = subscribe
  special_use = \All
 }
 mailbox Junk {
  auto = subscribe
  special_use = \Junk
 }
 mailbox Trash {
  auto = subscribe
  special_use = \Trash
 }
})";

namespace {

std::string DateOf(std::time_t time) {
    char text[40];
    std::tm utc{};
    std::strftime(text, sizeof text, "%a, %d %b %Y %H:%M:%S +0000", gmtime_r(&time, &utc));
    return text;
}

std::string Part(const std::string& type, const std::string& more, const std::string& content) {
    return "Content-Type: " + type + "\nContent-Transfer-Encoding: 8bit\n" + more + "\n" + content + "\n";
}

// The result starts with header lines that continue those from PutInto. Without files, the text's
// own Content-Type is that of the message; with files, the text moves behind the first "--next"
// and multipart/mixed takes its place.
std::string BodyOf(const Letter& letter) {
    std::string body =
        Part(letter.isHtml ? "text/html; charset=utf-8" : "text/plain; charset=utf-8", "", letter.text);
    if (letter.files.empty())
        return body;
    body = "Content-Type: multipart/mixed; boundary=next\n\n--next\n" + body;
    for (const Letter::File& file : letter.files)
        body +=
            "--next\n" + Part(file.type, "Content-Disposition: attachment; filename=\"" + file.name + "\"\n",
                              file.content);
    return body + "--next--\n";
}

} // namespace

void Letter::PutInto(const Dovecot& server, const std::string& user) const {
    static const std::time_t begin = std::time(nullptr) - 3600;
    static int count = 0;
    ++count;
    // The count also grows for letters with a time of their own, so defaults keep rising but may
    // skip seconds.
    const std::time_t when = time ? time : begin + count;

    std::string message = "From: " + from + "\nTo: " + (to.empty() ? user : to) + "\n";
    if (!cc.empty())
        message += "Cc: " + cc + "\n";
    if (!answers.empty())
        message += "In-Reply-To: <" + answers + ">\nReferences: <" + answers + ">\n";
    message += "Message-ID: <" + (id.empty() ? std::to_string(count) + "@letters.example" : id) + ">\n" +
               "Subject: " + subject + "\nDate: " + DateOf(when) + "\nMIME-Version: 1.0\n" + BodyOf(*this);
    server.Put(user, folder, message, std::string(starred ? "F" : "") + (read ? "S" : ""), when);
}
