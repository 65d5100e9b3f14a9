#pragma once

#include "DllUIWrapper/helper/Callback.h"
#include "platform/viewkit/Menu.h"

#include <boost/function.hpp>

namespace Varnu::UI {

// A function of the command id as what a menu takes: menu.SetCallback(new CMenuFunction(...)).
class CMenuFunction
    : public CFunctionObjectT<CMenuFunction, ZQ::UI::IMenuCallback, boost::function<void(int)>> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnItemClick(ZQ::UI::IUIObject*, int id) override { _Call(id); }
};

// Hears that a menu has closed, before what was chosen in it is reported.
class CMenuClosed
    : public CFunctionObjectT<CMenuClosed, ZQ::UI::IMenuEventCallback, boost::function<void()>> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnMenuWillOpen() override {}
    void OnMenuDidClose() override { _Call(); }
};

} // namespace Varnu::UI
