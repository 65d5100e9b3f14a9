#pragma once

#include <gmime/gmime.h>

#include <memory>
#include <string>

namespace Mailwire {

struct FreeGlib {
    void operator()(void* memory) const { g_free(memory); }
};
struct ReleaseObject {
    void operator()(void* object) const { g_object_unref(object); }
};

using GlibText = std::unique_ptr<char, FreeGlib>;
template <class Object>
using GlibObject = std::unique_ptr<Object, ReleaseObject>;

// How mail is read: tolerantly, with text of no known character set taken for UTF-8 or Windows-1252. The
// first call prepares the library.
GMimeParserOptions* ReadingOptions();

inline std::string Text(const char* text) {
    return text ? text : "";
}
std::string Lower(std::string text); // of ASCII
std::string Trim(const std::string& text);
std::string WithoutBrackets(std::string id);

// Header text whose encoded words the library reads in full. It drops those that follow a padded base64 word,
// so all base64 words become quoted-printable ones then.
std::string WithReadableWords(const std::string& text);

} // namespace Mailwire
