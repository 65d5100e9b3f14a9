#pragma once

#include "CloudFile/context/EMailContext.h"
#include "CloudFile/manager/CloudFileInfoBean.h"

namespace ZQ::UI {
struct INativeWindow;
}

namespace Varnu::UI {

class IUploadProgressFormAction {
public:
    // Follows uploads that have begun, in a window that blocks its parent until all have ended, or out of
    // sight when the parent doesn't show. `done` gets each file when it is whole in the store. UI thread.
    static void ShowModal(const context_ptr& context, const record_list_t& records,
                          ZQ::UI::INativeWindow* parent, const records_callback_t& done);
};

} // namespace Varnu::UI
