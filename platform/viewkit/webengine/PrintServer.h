#pragma once

#include <functional>

class QObject;

namespace Viewkit {

// Tells once whether the print server answers. Qt would ask it from the UI thread, and wait for minutes.
// Nothing is told when the receiver goes meanwhile.
void AskPrintServer(QObject* receiver, const std::function<void(bool answers)>& tell);

} // namespace Viewkit
