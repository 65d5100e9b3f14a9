#include "platform/viewkit/Application.h"
#include "platform/viewkit/Controls.h"
#include "platform/viewkit/Dialogs.h"
#include "platform/viewkit/Popover.h"
#include "platform/viewkit/Testing.h"

namespace ZQ::UI {

INativeApplication* CreateApplication() {
    return nullptr;
}

INativeApplication* GetApplication() {
    return nullptr;
}

} // namespace ZQ::UI
