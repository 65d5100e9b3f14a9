#pragma once

#include "CloudFile/ICloudFile.h"
#include "CloudFile/context/EMailContext.h"

namespace Varnu::UI {

class ICloudFileFormAction {
public:
    // Without files: the account's net-disk window. With files: uploads them, behind a progress window over
    // the parent. UI thread.
    static void ShowForSelect(const context_ptr& context, ZQ::UI::INativeWindow* parent,
                              ICloudFilePluginDelegate* delegate, IDllList* files);
};

} // namespace Varnu::UI
