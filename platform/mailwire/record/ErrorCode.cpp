#include "platform/mailwire/record/DllJsonData.h"
#include "platform/mailwire/record/Result.h"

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

// The program repeats what has not reached the server, and takes a refusal for its last word.
Result AsToldToProgram(const Result& result) {
    if (!result.isTemporaryRefusal)
        return result;
    json11::Json::object detail = result.detail.object_items();
    detail["msg"] = result.detail["info"]["status"];
    return {static_cast<int>(Fault::Busy), 0, detail};
}

} // namespace

CMiniComPointerT<IDllErrorCode> MakeErrorCode(const Result& result) {
    return new ErrorCode(AsToldToProgram(result));
}

} // namespace Mailwire
