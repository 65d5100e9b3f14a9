#pragma once

#include "CloudFile/context/EMailContext.h"
#include "CloudFile/manager/CloudFileInfoBean.h"

namespace Varnu::PluginNS {

class NetDiskMenuUtils {
public:
    // At the pointer, unless nothing can be done with the file. UI thread.
    static void PopupFor(const context_ptr& context, const record_ptr& record,
                         const records_callback_t& insert, bool insertAllowed,
                         const records_callback_t& uploadAgain);
};

} // namespace Varnu::PluginNS
