#pragma once

#include "platform/viewkit/exchange/ExchangeData.h"

class QDropEvent;

namespace Viewkit {

// What is dragged. Of another program's drag it has only files that are offered as such.
ReceivedData DataOf(const QDropEvent& drag);

} // namespace Viewkit
