#pragma once

#include "platform/viewkit/Browser.h"

#include <map>
#include <string>

class QWidget;

// The web engine lies in a library of its own, loaded with the first browser view: linked to the toolkit it
// would delay every start of every program by its loading.
namespace Viewkit {

using SchemeFactories = std::map<std::string, CMiniComPointerT<IUrlSchemeAsyncHandlerFactory>>;

struct EngineView {
    QWidget* widget = nullptr;
    IChromeViewAction* action = nullptr; // goes with the widget
};

// What that library exports. The factories are keyed by URL scheme, looked up at each request, and outlive
// every view.
using MakeEngineView = EngineView (*)(const SchemeFactories& factories);
inline constexpr const char* kMakeEngineView = "MakeViewkitEngineView";

} // namespace Viewkit
