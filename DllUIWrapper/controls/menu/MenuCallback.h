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

} // namespace Varnu::UI
