#include "Postwerk/calendar/sync/MeetingSpeaker.h"

#include "Postwerk/account/EMailDomainManager.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"

namespace Varnu::PluginNS {

using EMailNS::CEMailMeetingBean;

namespace {

// Of several senders together it is none that anybody has: nobody knows who of them has written. A sender may
// also call himself by the name of a host alone.
std::string HostOf(const std::string& address) {
    const std::size_t sign = address.find('@');
    return sign == address.npos ? "" : address.substr(sign + 1);
}

// What stands behind a plus is overlooked by most providers, dots by a few.
std::string UserOf(const std::string& address) {
    return address.substr(0, address.find_first_of("+@"));
}

std::string PlainUserOf(const std::string& address) {
    std::string user = UserOf(address);
    std::erase(user, '.');
    return user;
}

} // namespace

bool IsAnswer(const std::string& method) {
    return method == "REPLY" || method == "COUNTER" || method == "REFRESH";
}

bool MayBeSameMailbox(const std::string& one, const std::string& other) {
    return HostOf(one) == HostOf(other) && PlainUserOf(one) == PlainUserOf(other);
}

bool AreColleagues(const std::string& one, const std::string& other) {
    const std::string host = HostOf(one);
    return host == HostOf(other) && !G::EMailDomainManager()->IsPublic(host);
}

// No list knows all providers where anybody can have a second address, or one with other dots.
bool SpeaksFor(const std::string& sender, const std::string& attendee, const std::string& person) {
    const std::string host = HostOf(sender);
    if (host != HostOf(attendee))
        return false;
    return AreColleagues(sender, person) || UserOf(sender) == UserOf(attendee) ||
           (G::EMailDomainManager()->GetDomainId(host) == "gmail.com" && MayBeSameMailbox(sender, attendee));
}

CMeetingSpeakers::CMeetingSpeakers(const std::string& ownAddress, const calendar_source_t& source)
    : m_ownAddress(ownAddress)
    , m_source(source)
    , m_sender(source.isOwn ? ownAddress : source.senderOf(source.mailId).value_or("")) {
    if (m_sender == ownAddress && !source.isOwn)
        m_sender = EMailNS::kSomebody;
}

void CMeetingSpeakers::DoubtSenderOf(const std::string& organizer) {
    if (m_source.isPassedOn && (m_sender == organizer || m_sender == EMailNS::kSomebody))
        m_sender = EMailNS::kNoAddress;
}

speaker_t CMeetingSpeakers::For(const std::string& organizer, const std::string& sender) const {
    const standing_t standing = sender != organizer      ? standing_t::Deputy
                                : sender == m_ownAddress ? standing_t::Person
                                                         : standing_t::Organizer;
    return {standing, sender};
}

speaker_t CMeetingSpeakers::OfText(const std::string& organizer, const CEMailMeetingBean& stored) const {
    if (m_sender == organizer)
        return For(organizer, m_sender);
    speaker_t speaker = For(stored.organizer, m_sender);
    if (speaker.standing == standing_t::Organizer && (organizer.empty() || m_source.isPassedOn))
        speaker.standing = standing_t::Deputy;
    return speaker;
}

// Older programs didn't keep who has sent an invitation. When that mail is gone too, it may have been whoever
// speaks now, but never in the person's name.
speaker_t CMeetingSpeakers::OfStored(const CEMailMeetingBean& stored) const {
    std::string sender = stored.inviter;
    if (sender.empty())
        sender = m_source.senderOf(stored.emailrecordid)
                     .value_or(stored.organizer == m_ownAddress ? m_ownAddress : m_sender);
    if (stored.flag == EMailNS::meeting_flag_junk)
        return {standing_t::Junk, sender};
    return IsAnswer(stored.meetingmethod) ? speaker_t{standing_t::Attendee, sender}
                                          : For(stored.organizer, sender);
}

} // namespace Varnu::PluginNS
