#pragma once

#include <string>

// A meeting's id is the UID that its organizer has given it, and where another organizer's meeting had that
// already, the organizer's address behind it.
namespace Varnu::PluginNS::MeetingIds {

constexpr char kSeparator = '\x1f';

inline std::string UidOf(const std::string& id) {
    return id.substr(0, id.find(kSeparator));
}
inline std::string WithOrganizer(const std::string& uid, const std::string& organizer) {
    return uid + kSeparator + organizer;
}
// Of what somebody says of a meeting that is somebody else's, as far as anybody knows.
inline std::string BySender(const std::string& id, const std::string& sender) {
    return WithOrganizer(UidOf(id), "by " + sender);
}
// Of no meeting: it keeps what was answered to one of which nothing else is known yet.
inline std::string OfEarlyAnswers(const std::string& id) {
    return WithOrganizer(UidOf(id), " ");
}
// Of no meeting either: it keeps whom the person has taken off the list.
inline std::string OfLeftOut(const std::string& id) {
    return WithOrganizer(UidOf(id), " off");
}

} // namespace Varnu::PluginNS::MeetingIds
