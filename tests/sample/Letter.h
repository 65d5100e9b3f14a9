#pragma once

#include <ctime>
#include <string>
#include <vector>

class Dovecot;

// A mail that a test or a sample puts into a folder of the server. Texts are UTF-8, addresses may have a
// name: "Ann Example <ann@example.org>".
struct Letter {
    struct File {
        std::string name, type, content;
    };

    std::string from = "Ann Example <ann@example.org>";
    std::string to = {}; // empty: the mailbox's owner
    std::string cc = {};
    std::string subject = "Subject";
    std::string text = "Text";
    bool isHtml = false;
    std::vector<File> files = {};
    std::string id = {};      // without the angle brackets; empty: one of its own
    std::string answers = {}; // the id of the first mail of its conversation
    std::time_t time = 0;     // 0: a little later than the last one, an hour ago at first
    std::string folder = "INBOX";
    bool read = false;
    bool starred = false;

    // The folder must exist, and have a name in ASCII.
    void PutInto(const Dovecot& server, const std::string& user) const;
};

// Settings of a Dovecot whose users also have Archive, Junk and Trash.
extern const char kAllSystemFolders[];
