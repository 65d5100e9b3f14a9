#pragma once

#include "platform/viewkit/Browser.h"

namespace Varnu {

// Tells pages which script plug-ins take part in them, and hands out their scripts. Added to a browser view
// beside the page's own callbacks; calls that are not about plug-ins are left to those.
class CJSPluginCallbackImpl : public CBaseMiniComImplT<CJSPluginCallbackImpl, IJavascriptCallback> {
public:
    void OnCall(const char* name, const char* argument, bool* handled,
                IJavascriptCallbackAsync* reply) override;
};

} // namespace Varnu
