#pragma once

#include "DllUIWrapper/helper/NotifyItem.h"

// What happens to the cloud files of one account. Fired on the UI thread.
class CNotifyManager {
public:
    NOTIFY_ITEM(OnFileInfoChanged, void());
    NOTIFY_ITEM(OnFileUploadProgress, void(int percent, std::string guid));
    NOTIFY_ITEM(OnFileSetStoreSizeProgress, void()); // the stored total may have changed
    NOTIFY_ITEM(OnAccountRemoved, void());
    NOTIFY_ITEM(OnFinish, void()); // the program ends
};
