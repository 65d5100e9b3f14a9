#pragma once

#include "DllUIWrapper/helper/Callback.h"
#include "platform/viewkit/Table.h"

namespace Varnu::UI {

// Offers the keys of a table to a function, which says whether it has taken one, while its owner lives.
class CTableKeyCallback : public CFunctionObjectT<CTableKeyCallback, ZQ::UI::ITableViewEventCallback,
                                                  boost::function<void(int, bool*)>> {
public:
    CTableKeyCallback(const CLifeToken& owner, const boost::function<bool(int key)>& takes)
        : CFunctionObjectT(owner.Guard(boost::function<void(int, bool*)>(
              [takes](int key, bool* handled) { *handled = takes(key); }))) {}

    void OnKeyDown(int key, bool* handled) override { _Call(key, handled); }
};

} // namespace Varnu::UI
