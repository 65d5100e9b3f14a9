/*
 * Finds the listeners of an account from one of its objects, and passes a rollback on to the
 * listeners of the database concerned.
 */
#include "Postwerk/email/store/listener/EMailDatabaseListener.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"

namespace Varnu::PluginNS {

namespace {

// Calls ForgetSince on each listener in the order given; a template, since the listeners share no
// type here.
void Forget(std::uint64_t mark, auto&... listeners) {
    (listeners.ForgetSince(mark), ...);
}

} // namespace

boost::shared_ptr<IEMailDatabaseListener>
IEMailDatabaseListener::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<IEMailDatabaseListener>(context);
}

boost::shared_ptr<IEMailDatabaseListener> IEMailDatabaseListener::Of(const CBaseContextObject& object) {
    // An object without a context and a context without services both end in null, which callers
    // must test.
    const auto services = object.GetContext() ? object.GetContext()->AppRes() : nullptr;
    return services ? services->EMailDatabaseListener() : nullptr;
}

void IEMailDatabaseListener::ForgetMailChangesSince(std::uint64_t mark) {
    // A listener belongs in just one of the two lists, that of the database its beans are stored
    // in.
    Forget(mark, m_content, m_group, m_part, m_folder, m_folderLink, m_draft, m_address, m_addressLink,
           m_contactGroup);
}

void IEMailDatabaseListener::ForgetMeetingChangesSince(std::uint64_t mark) {
    Forget(mark, m_meeting, m_meetingRule, m_meetingResponse);
}

} // namespace Varnu::PluginNS
