#pragma once

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

// How much mail an account has exchanged with whom. UI thread.
class CEMailReportManager : public CBaseContextObject {
public:
    static boost::shared_ptr<CEMailReportManager> CreateOne(const boost::shared_ptr<CEMailContext>& context) {
        return boost::make_shared<CEMailReportManager>(context);
    }
    using CBaseContextObject::CBaseContextObject;

    // The busiest correspondent first. Both times belong to the period; mail in the trash doesn't count.
    std::vector<EMailNS::contact_report_single> GetContactReportList(unsigned int startTime,
                                                                     unsigned int endTime) {
        return GetContext()->AppRes()->EMailDatabaseManager()->GetContactReportList(startTime, endTime);
    }
};

} // namespace Varnu::PluginNS
