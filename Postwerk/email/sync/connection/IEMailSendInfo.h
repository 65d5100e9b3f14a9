#pragma once

#include <boost/function.hpp>
#include <boost/shared_ptr.hpp>

#include <string>
#include <vector>

struct ISenderEMail;

namespace Varnu::PluginNS {

class CEMailDraftItemInfo;

// A draft as a message that is ready to be sent.
class IEMailSendInfo {
public:
    using factory_t = boost::function<boost::shared_ptr<IEMailSendInfo>(
        ISenderEMail* emptyMessage, const boost::shared_ptr<CEMailDraftItemInfo>& draft)>;

    // Drafts stand a floor above the connection: the function that fills a message from one is put in here
    // before the first account.
    static factory_t& Factory() {
        static factory_t factory;
        return factory;
    }

    virtual ~IEMailSendInfo() = default;
    virtual ISenderEMail* GetRaw() = 0;
    virtual boost::shared_ptr<std::vector<unsigned char>> GetSendingData() = 0; // null when it can't be made
    virtual std::wstring GetSubject() = 0;
    virtual void SetMessageId(const std::string& id) = 0;

    // The program doesn't call what follows.
    virtual std::string GetGUID() = 0;
};

} // namespace Varnu::PluginNS
