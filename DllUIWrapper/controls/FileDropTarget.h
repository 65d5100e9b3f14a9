#pragma once

#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/DllUtils.h"
#include "platform/viewkit/Exchange.h"

#include <boost/function.hpp>

namespace Varnu::UI {

// Takes files that are dropped on a control and tells their full paths.
class CFileDropTarget : public CFunctionObjectT<CFileDropTarget, ZQ::UI::IDragDropCallback,
                                                boost::function<void(const std::vector<std::wstring>&)>> {
public:
    using CFunctionObjectT::CFunctionObjectT;

    bool OnDragOver(ZQ::UI::IDragDropParam* param) override { return param->HasFiles(); }
    bool OnDrop(ZQ::UI::IDragDropParam* param) override {
        CMiniComPointerT<IDllList> files;
        if (!param->GetFiles(files.Receive()))
            return false;
        std::vector<std::wstring> paths;
        DllUtils::DllListToWStringList(files.Get(), paths);
        _Call(paths);
        return true;
    }
};

} // namespace Varnu::UI
