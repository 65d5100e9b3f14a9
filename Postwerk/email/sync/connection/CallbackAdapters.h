/*
 * Each class implements one callback interface of the mail layer and passes its calls on to stored
 * functions, turning error objects and buffers into results or plain values on the way. Four of
 * them wrap a single function by way of CFunctionObjectT; the one for signing in has three and
 * holds them itself.
 */
#pragma once

#include "DllUIWrapper/helper/Callback.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "platform/mailwire/Callbacks.h"

#include <boost/make_shared.hpp>

// Functions as the callback objects that the mail layer takes.
namespace Varnu {

class CommonSyncCallbackImpl
    : public CFunctionObjectT<CommonSyncCallbackImpl, ICommonSyncCallback, result_callback_t> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnSync(IDllErrorCode* error) override {
        _Call(PluginNS::CEMailErrorInfoWrapper::CreateByDll(error));
    }
};

// The function gets a code and the data. The error's own code goes first and the response code
// counts only when that is 0: 0 and 550 give 550 with null.
class CommonBinaryCallback : public CFunctionObjectT<CommonBinaryCallback, ICommonSyncBinaryCallback,
                                                     IEMailOneSolution::download_callback_t> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnSync(IDllErrorCode* error, IDllBuffer* data) override {
        // A refusal must not pass for an empty part.
        if (const int code = error->GetCode() ? error->GetCode() : error->GetResponseCode())
            return _Call(code, nullptr);
        // Made even when there is no buffer, so null data comes with a failure only and an empty
        // part is an empty string.
        const auto bytes = boost::make_shared<std::string>();
        // Taken by length, so zero bytes within the data are kept.
        if (data)
            bytes->assign(static_cast<const char*>(data->GetData()), data->GetLength());
        _Call(0, bytes);
    }
};

class CommonProgressCallbackImpl
    : public CFunctionObjectT<CommonProgressCallbackImpl, ICommonProgressCallback,
                              boost::function<void(int)>> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnProgress(unsigned long bytes) override { _Call(static_cast<int>(bytes)); }
};

class EMailCheckCallbackImpl
    : public CFunctionObjectT<EMailCheckCallbackImpl, IEMailCheckCallback, boost::function<void(int)>> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    // The interface tells no more than that something has changed, so the number is a constant 0.
    void OnEmailChanged() override { _Call(0); }
};

class EMailAuthCallbackImpl : public CBaseMiniComImplT<EMailAuthCallbackImpl, IEMailAuthCb> {
public:
    EMailAuthCallbackImpl(const boost::function<void()>& onAuthed, const result_callback_t& onError,
                          const boost::function<void(const std::string&)>& onSecureLine)
        : m_onAuthed(onAuthed)
        , m_onError(onError)
        , m_onSecureLine(onSecureLine) {}

    void OnAuthed() override { CallCopy(m_onAuthed); }
    void OnAuthError(IDllErrorCode* error) override {
        CallCopy(m_onError, PluginNS::CEMailErrorInfoWrapper::CreateByDll(error));
    }
    // The name becomes a std::string for the function, so it must not be null.
    void OnSecureLine(const char* server) override { CallCopy(m_onSecureLine, server); }

private:
    const boost::function<void()> m_onAuthed;
    const result_callback_t m_onError;
    const boost::function<void(const std::string&)> m_onSecureLine;
};

} // namespace Varnu
