#pragma once

#include <optional>
#include <string>
#include <string_view>

// From bytes as they travel to bytes and text as they were meant. Any thread.
namespace Mailwire {

// Undoes a transfer encoding ("base64", "quoted-printable"); other encodings leave the bytes as they are.
std::string DecodeTransfer(std::string_view bytes, const std::string& encoding);
std::string DecodeBase64(std::string_view text);
// Turns `mark` with two hexadecimal digits into that byte.
std::string DecodeEscapes(std::string_view text, char mark);

// What was signed together with its signature (S/MIME). Nothing is said of whether that is right.
std::optional<std::string> TakeSignedContent(const std::string& bytes);

// Text of this character set as valid UTF-8 without NUL. Names mean what they mean to a web browser, unless
// the text surely is UTF-8, and only what is damaged gets replaced.
std::string ToUtf8(std::string text, const std::string& charset);
// The same when nobody says which set it is: what isn't UTF-8 is read as Windows-1252, unless it is Chinese
// or stands among texts that are.
std::string ToValidUtf8(std::string text, bool isAmongChinese = false);
// Header lines as UTF-8, up to the empty one. Old programs write them as the mail's text, whose character set
// this is, and don't say so. Where that can't be, all lines stay as they are.
std::string ReadLinesAsText(std::string_view lines, const std::string& charset);
// Whether a text is Chinese that isn't UTF-8, as old programs write it.
bool IsOldChinese(std::string_view text);

} // namespace Mailwire
