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

} // namespace

CMiniComPointerT<IDllErrorCode> MakeErrorCode(const Result& result) {
    return new ErrorCode(result);
}

} // namespace Mailwire
