/*
 * Gives what GLib and GMime hand out an owner that frees it. GlibText is for memory that g_free
 * takes, GlibObject for one reference that the holder itself owns; a borrowed pointer must go into
 * neither.
 */
#pragma once

#include <gmime/gmime.h>

#include <memory>
#include <string>
#include <string_view>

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

void PrepareGmime(); // before the library's objects are used

// A std::string can't be made from null, which C libraries return for a missing text.
inline std::string Text(const char* text) {
    return text ? text : "";
}
std::string Lower(std::string text); // of ASCII
std::string Trim(std::string_view text);

} // namespace Mailwire
