#pragma once

#include "platform/json11/Json.h"
#include "platform/mailwire/Records.h"

#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu::PluginNS {

// How an operation on the mail servers ended. Read-only, any thread.
class IEMailErrorInfoWrapper {
public:
    virtual ~IEMailErrorInfoWrapper() = default;
    virtual std::string Dump() = 0;
    virtual std::string What() = 0;
    virtual int GetCode() = 0;         // of the connection, 0 when it worked
    virtual int GetResponseCode() = 0; // the server's refusal, 0 when it accepted
    virtual bool GetData(IDllJsonData** out) = 0;
    virtual bool IsSuccess() = 0;
    virtual bool IsNetworkError() = 0;
    virtual std::string GetSmtpError() = 0;
    virtual std::string GetErrorInfo() = 0;
    virtual bool IsLoginError() = 0;
    virtual std::string GetTextCode() = 0;
};

// What the mail servers' side reported.
class CEMailErrorInfoWrapper : public IEMailErrorInfoWrapper {
public:
    static boost::shared_ptr<IEMailErrorInfoWrapper> CreateByDll(IDllErrorCode* error);

    explicit CEMailErrorInfoWrapper(IDllErrorCode* error);

    std::string Dump() override;
    std::string What() override;
    int GetCode() override { return m_error->GetCode(); }
    int GetResponseCode() override { return m_error->GetResponseCode(); }
    bool GetData(IDllJsonData** out) override;
    bool IsSuccess() override { return GetCode() == 0 && GetResponseCode() == 0; }
    bool IsNetworkError() override { return GetCode() != 0; }
    std::string GetSmtpError() override;
    std::string GetErrorInfo() override;
    bool IsLoginError() override;
    std::string GetTextCode() override;

private:
    std::string GetMessage() const;
    std::string GetStatus() const;

    const CMiniComPointerT<IDllErrorCode> m_error;
    CMiniComPointerT<IDllJsonData> m_detail;
    CMiniComPointerT<IDllJsonData> m_info;
};

// A result that the module decides itself.
boost::shared_ptr<IEMailErrorInfoWrapper> CreateLocalEMailErrorInfo(int code, const json11::Json& data);
// The failure of a request that can't be made at all; What answers with the reason.
boost::shared_ptr<IEMailErrorInfoWrapper> CreateStoppedEMailErrorInfo(const std::string& reason = "Stopped");

} // namespace Varnu::PluginNS
