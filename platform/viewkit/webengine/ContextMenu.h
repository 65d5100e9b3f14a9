/*
 * Describes a click in a page in the menu's own terms.
 */
#pragma once

#include "platform/viewkit/Browser.h"

class QWebEngineContextMenuRequest;

namespace Viewkit {

CMiniComPointerT<IChromeContextMenuParam> DescribeClick(const QWebEngineContextMenuRequest& request);

} // namespace Viewkit
