#pragma once

#include <string>
#include <string_view>

namespace Mailwire {

// An address in UTF-8 as people are shown it. It is the last thing by which they are told apart, so nothing
// in it goes unseen, and a host with letters that could pass for Latin ones is written as computers write it.
// Before the "@", where computers know no other way, such letters are marked when they stand among Latin
// ones. What nobody sees is marked; around an address it goes, but for a sender's, which would then pass for
// a friend's.
std::string WithoutDisguise(std::string email, bool isSender = false);

// With its host as computers write it, in whatever letters that is.
std::string WithPlainHost(const std::string& address);

// Unicode has Latin letters, dots and at signs in many forms, which look alike and compare as different.
std::string WithPlainSigns(std::string_view text);

// A name, in plain signs, as it may stand alone for an address: none that would pass for another one, and
// without the hosts of others within it.
std::string WithoutOtherAddresses(const std::string& name, std::string_view email);

} // namespace Mailwire
