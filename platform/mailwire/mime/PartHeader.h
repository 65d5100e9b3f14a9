#pragma once

#include "platform/json11/Json.h"
#include "platform/mailwire/mime/Parameters.h"

#include <optional>
#include <string>

namespace Mailwire {

constexpr const char* kMailType = "message/rfc822";
constexpr int kDeepestPart = 100; // what is nested deeper is left out
constexpr int kMostParts = 1000;  // of one mail, as are those behind them

// What is known of a MIME part, whether the server told it or the mail was read here.
struct PartHeader {
    std::string id; // the section number on the server
    std::string type;
    std::string charset;
    std::string format, delsp; // of plain text: whether its lines go on
    std::string method; // of a calendar: what it wants of the recipient. A file that is passed on has none
    std::string name;
    bool isSigned = false; // with its signature in one block, which holds the parts
    bool hasDisposition = false;
    bool isInline = false;
    std::string fileName;
    std::string encoding;
    std::string contentId;
    std::optional<uint32_t> length; // as transferred; a multipart has none

    // A type that makes no sense is text.
    void SetType(const std::string& written, const Parameters& parameters);
    void SetDisposition(const std::string& written, const Parameters& parameters);
    // Names a mail within the mail after its subject, so that a mail program opens it.
    void SetSubject(std::string_view written);
    json11::Json ToRecord() const;
};

// What the mail's text is written in: the first part that says it. Servers call text US-ASCII that doesn't.
void LearnCharset(std::string& known, const std::string& type, const std::string& charset);

// The section number of a part's child, counted from 1.
std::string ChildId(const std::string& parentId, int number);
// Puts that first which shows the other parts of a "multipart/related".
void PutStartFirst(json11::Json::array& parts, const Parameters& parameters);

} // namespace Mailwire
