#pragma once

#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

// Whom the name means by which an address is shown.
enum class bearer_t {
    Owner,   // of the address, whoever else writes mail in the name, as trackers and strangers do
    Unclear, // whoever else is called so
    Another, // perhaps: a group, in short a friend, or the person
};

// The owner is a contact to whom the person writes, while no other contact and no group is called so. A name
// that only the contact's card gives to the address may be a stranger's idea. UI thread.
bearer_t WhoIsCalled(const boost::shared_ptr<CEMailContext>& context, const std::string& name,
                     const std::string& address);
// Whether the name alone could pass for that of another, so that the address is to be seen, too. UI thread.
bool MayBeAnother(const boost::shared_ptr<CEMailContext>& context, const std::string& name,
                  const std::string& address);
// The first name, by which people go among several, unless that alone could pass for a friend's. UI thread.
std::string NameAmongOthers(const boost::shared_ptr<CEMailContext>& context, const std::string& name,
                            const std::string& address);
// Whether the owner of the address writes mail by that name, or the person knows them so. In others' mail,
// any words may stand for it. UI thread.
bool IsOwnName(const boost::shared_ptr<CEMailContext>& context, const std::string& name,
               const std::string& address);
// Whether the person neither has the address in the book nor has written there. UI thread.
bool IsStranger(const boost::shared_ptr<CEMailContext>& context, const std::string& address);
// Whether the person has it in the book or has written there unasked. Anybody may get an answer. UI thread.
bool IsFriend(const boost::shared_ptr<CEMailContext>& context, const std::string& address);
constexpr std::size_t kRoomOfLine = 50; // letters that a reminder has in a line
constexpr std::size_t kRoomOfCell = 32; // and a list of people
// The end says whose an address is: one that begins with a friend's would pass for it where a line is cut.
std::string EndInSight(const std::string& address, std::size_t room = kRoomOfLine);
// For places where no address stands beside the name: the name with it, unless it can only be the owner's or
// is that of somebody to whom the person writes. Both are cut to the room. UI thread.
std::string NameWithOrigin(const boost::shared_ptr<CEMailContext>& context, const std::string& name,
                           const std::string& address, std::size_t room = kRoomOfLine);

} // namespace Varnu::PluginNS
