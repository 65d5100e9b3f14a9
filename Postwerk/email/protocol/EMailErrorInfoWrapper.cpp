/*
 * Presents the outcome of a mail operation through one interface, whether the servers' side
 * reported it or the module made it up. CEMailErrorInfoWrapper unpacks the nested data once, in
 * its constructor, and its methods choose between the connection's message and the server's
 * status. Texts for people go through Guess, as servers may answer in various encodings.
 */
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"

#include "DllUIWrapper/helper/format/StringFormatUtils.h"
#include "Postwerk/email/protocol/EMailRecords.h"
#include "Postwerk/email/protocol/TextCodecWrapper.h"
#include "platform/mailwire/record/DllJsonData.h"
#include "platform/mailwire/record/Result.h"

#include <algorithm>
#include <boost/algorithm/string/predicate.hpp>

namespace Varnu::PluginNS {

namespace {

// How servers that send no code begin their answer to a wrong name or password.
constexpr const char* AUTH_INVALID_PREFIXES[] = {
    "LOGIN",
    "incorrect username or password",
    "login failed",
    "invalid login or password",
    "login login error password error",
    "authentication failed",
    "invalid login credentials",
    "Please log in via your web browser",
    "Please using authorized code to login",
};

// Keeps the text as it is unless the codec comes up with a better reading.
std::string Guess(const std::string& text) {
    std::string better;
    return CTextCodecWrapper::Guess(text, better) ? better : text;
}

// It has a single code: 0 is success and anything else counts as a network error, so there is
// never a server's refusal or a login error.
class CLocalEMailErrorInfo : public IEMailErrorInfoWrapper {
public:
    CLocalEMailErrorInfo(int code, const json11::Json& data) : m_code(code), m_data(data) {}

    std::string Dump() override {
        return json11::Json(json11::Json::object{{"code", m_code}, {"info", m_data}}).dump();
    }
    std::string What() override { return Dump(); }
    int GetCode() override { return m_code; }
    int GetResponseCode() override { return 0; }
    bool GetData(IDllJsonData** out) override { return DllJsonData(m_data).GetJsonData(nullptr, out); }
    bool IsSuccess() override { return m_code == 0; }
    bool IsNetworkError() override { return m_code != 0; }
    // Without a "msg" string the whole result is given as JSON, so the text isn't empty.
    std::string GetSmtpError() override {
        return m_data["msg"].is_string() ? m_data["msg"].string_value() : Dump();
    }
    std::string GetErrorInfo() override { return Dump(); }
    bool IsLoginError() override { return false; }
    std::string GetTextCode() override { return {}; }

private:
    const int m_code;
    const json11::Json m_data;
};

} // namespace

boost::shared_ptr<IEMailErrorInfoWrapper> CEMailErrorInfoWrapper::CreateByDll(IDllErrorCode* error) {
    return boost::shared_ptr<IEMailErrorInfoWrapper>(new CEMailErrorInfoWrapper(error));
}

// The error must not be null. If it has no data, or the data no "info", the members stay null and
// the getters below answer with empty strings.
CEMailErrorInfoWrapper::CEMailErrorInfoWrapper(IDllErrorCode* error) : m_error(error) {
    if (m_error->GetData(m_detail.Receive()))
        m_detail->GetJsonData("info", m_info.Receive());
}

std::string CEMailErrorInfoWrapper::Dump() {
    return DumpJson(m_detail.Get());
}

std::string CEMailErrorInfoWrapper::GetMessage() const {
    return m_detail ? m_detail->GetString("msg") : "";
}

std::string CEMailErrorInfoWrapper::GetStatus() const {
    return m_info ? m_info->GetString("status") : "";
}

std::string CEMailErrorInfoWrapper::GetTextCode() {
    return m_info ? m_info->GetString("textcode") : "";
}

bool CEMailErrorInfoWrapper::GetData(IDllJsonData** out) {
    return m_info && m_info->GetJsonData("data", out);
}

// A failed connection is explained by the message, a refusal by the server's status; success gives
// an empty text.
std::string CEMailErrorInfoWrapper::What() {
    return Guess(IsNetworkError() ? GetMessage() : IsSuccess() ? "" : GetStatus());
}

// Unlike What, this doesn't look at the codes: the status comes first, and the message stands in
// when it is empty.
std::string CEMailErrorInfoWrapper::GetErrorInfo() {
    const std::string status = GetStatus();
    return Guess(status.empty() ? GetMessage() : status);
}

std::string CEMailErrorInfoWrapper::GetSmtpError() {
    constexpr std::size_t kMostBytes = 2000; // of which people read the first ones
    if (IsNetworkError())
        return Guess(GetMessage());
    std::string lines;
    CMiniComPointerT<IDllJsonData> list;
    CMiniComPointerT<IDllList> items;
    if (!IsSuccess() && m_info && m_info->GetJsonData("lines", list.Receive()) &&
        list->GetList(items.Receive())) {
        // Stops once enough is gathered, though the last line may overshoot: two lines of 1500
        // bytes make 3000.
        for (int i = 0; i < items->GetCount() && lines.size() < kMostBytes; ++i) {
            CMiniComPointerT<IDllJsonData> line;
            if (items->GetItem(i, line.ReceiveVoid()))
                lines += line->GetString(nullptr);
        }
    }
    // Cut after Guess, since another encoding can change the length.
    return StringFormatUtils::Shorten(Guess(lines), kMostBytes);
}

bool CEMailErrorInfoWrapper::IsLoginError() {
    // A login error needs an answer from the server, so a broken connection never counts as one.
    if (IsNetworkError() || IsSuccess() || !m_info)
        return false;
    return boost::iequals(GetTextCode(), "AUTHENTICATIONFAILED") ||
           std::ranges::any_of(AUTH_INVALID_PREFIXES, [status = GetStatus()](const char* prefix) {
               // Only the beginning is compared, ignoring case: "Login failed for bob" matches,
               // "Your login failed" doesn't.
               return boost::istarts_with(status, prefix);
           });
}

boost::shared_ptr<IEMailErrorInfoWrapper> CreateLocalEMailErrorInfo(int code, const json11::Json& data) {
    return boost::shared_ptr<IEMailErrorInfoWrapper>(new CLocalEMailErrorInfo(code, data));
}

// Built like a report from the servers' side, so What and the others treat it as one. The wrapper
// takes its own reference before the temporary error code goes.
boost::shared_ptr<IEMailErrorInfoWrapper> CreateStoppedEMailErrorInfo(const std::string& reason) {
    return CEMailErrorInfoWrapper::CreateByDll(MakeErrorCode(Failed(Mailwire::Fault::Stopped, reason)).Get());
}

} // namespace Varnu::PluginNS
