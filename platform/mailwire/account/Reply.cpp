#include "platform/mailwire/account/Reply.h"

#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/GuardedCall.h"

namespace Mailwire {

std::shared_ptr<Reply> Reply::To(ICommonSyncCallback* callback) {
    return std::shared_ptr<Reply>(new Reply(callback, nullptr));
}

std::shared_ptr<Reply> Reply::To(ICommonSyncBinaryCallback* callback) {
    return std::shared_ptr<Reply>(new Reply(nullptr, callback));
}

Reply::Reply(ICommonSyncCallback* callback, ICommonSyncBinaryCallback* binaryCallback)
    : m_callback(callback)
    , m_binaryCallback(binaryCallback) {}

Reply::~Reply() {
    Answer(Failed(Fault::Stopped, "Stopped"));
}

void Reply::Answer(const Result& result, const std::string& bytes) {
    const auto callback = std::move(m_callback);
    const auto binaryCallback = std::move(m_binaryCallback);
    Varnu::GuardedCall([&] {
        if (callback)
            callback->OnSync(MakeErrorCode(result).Get());
        if (binaryCallback) {
            CMiniComPointerT<IDllBuffer> buffer;
            Varnu::DllUtils::StringToDllBuffer(bytes, buffer.Receive());
            binaryCallback->OnSync(MakeErrorCode(result).Get(), buffer.Get());
        }
    });
}

} // namespace Mailwire
