#pragma once

#include "platform/mailwire/Callbacks.h"
#include "platform/mailwire/record/Result.h"

#include <memory>

namespace Mailwire {

// Answers a request exactly once. One that goes without an answer is answered "stopped", so whoever drops a
// request ends it properly.
class Reply {
public:
    static std::shared_ptr<Reply> To(ICommonSyncCallback* callback);
    static std::shared_ptr<Reply> To(ICommonSyncBinaryCallback* callback);

    Reply(const Reply&) = delete;
    Reply& operator=(const Reply&) = delete;
    ~Reply();

    void Answer(const Result& result, const std::string& bytes = {});

private:
    Reply(ICommonSyncCallback* callback, ICommonSyncBinaryCallback* binaryCallback);

    CMiniComPointerT<ICommonSyncCallback> m_callback;
    CMiniComPointerT<ICommonSyncBinaryCallback> m_binaryCallback;
};

} // namespace Mailwire
