#pragma once

#include <string>

namespace Mailwire {

// An address in UTF-8 as people are shown it. It is the last thing by which they are told apart, so nothing
// in it goes unseen, and a host with letters that could pass for Latin ones is written as computers write it.
// Before the "@", where computers know no other way, such letters are marked when they stand among Latin
// ones. What nobody sees is marked; around an address it goes, but for a sender's, which would then pass for
// a friend's.
std::string WithoutDisguise(std::string email, bool isSender = false);

// With its host as computers write it, in whatever letters that is.
std::string WithPlainHost(const std::string& address);

} // namespace Mailwire
