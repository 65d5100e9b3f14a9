#pragma once

#include "DllUIWrapper/helper/Callback.h"
#include "platform/viewkit/Object.h"

// Functions as the event objects that controls take.
namespace Varnu::UI {

class CClickEventWrapper
    : public CFunctionObjectT<CClickEventWrapper, ZQ::UI::IGuiNotifyEvent, boost::function<void()>> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void Fire(ZQ::UI::IUIObject*, IMiniComBase*) override { _Call(); }
};

// The function learns which control it was.
class CClickEventWrapper2 : public CFunctionObjectT<CClickEventWrapper2, ZQ::UI::IGuiNotifyEvent,
                                                    boost::function<void(ZQ::UI::IUIObject*)>> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void Fire(ZQ::UI::IUIObject* sender, IMiniComBase*) override { _Call(sender); }
};

// Called when the toolkit destroys a control.
class BaseControlLifeProxy
    : public CFunctionObjectT<BaseControlLifeProxy, ZQ::UI::IGuiControlLifeCycle, boost::function<void()>> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnDestroy(ZQ::UI::IUIObject*) override { _Call(); }
};

} // namespace Varnu::UI
