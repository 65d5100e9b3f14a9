#include "platform/mailwire/record/Result.h"

#include "platform/mailwire/record/DllJsonData.h"

namespace Mailwire {

namespace {

class ErrorCode : public CBaseMiniComImplT<ErrorCode, IDllErrorCode> {
public:
    explicit ErrorCode(const Result& result) : m_result(result) {}

    int GetCode() override { return m_result.code; }
    int GetResponseCode() override { return m_result.response; }
    bool GetData(IDllJsonData** out) override {
        return DllJsonData(m_result.detail).GetJsonData(nullptr, out);
    }

private:
    const Result m_result;
};

} // namespace

Result Succeeded(const json11::Json& data) {
    if (data.is_null())
        return {};
    return {0, 0, json11::Json::object{{"info", json11::Json::object{{"data", data}}}}};
}

Result Failed(Fault fault, const std::string& message) {
    return {static_cast<int>(fault), 0, json11::Json::object{{"msg", message}}};
}

Result Refused(Refusal refusal, const std::string& status, const std::string& textCode) {
    json11::Json::object info{{"status", status}};
    if (!textCode.empty())
        info["textcode"] = textCode;
    return {0, static_cast<int>(refusal), json11::Json::object{{"info", info}}};
}

Result RefusedBySmtp(int reply, std::vector<std::string> lines) {
    for (std::size_t i = 0; i + 1 < lines.size(); ++i)
        lines[i] += ' '; // whoever shows them joins them with nothing between
    return {0, reply, json11::Json::object{{"info", json11::Json::object{{"lines", lines}}}}};
}

CMiniComPointerT<IDllErrorCode> MakeErrorCode(const Result& result) {
    return new ErrorCode(result);
}

} // namespace Mailwire
