#pragma once

namespace Varnu {

// Gives the browser the module's six URL schemes. Once, on the UI thread, before the first page.
void RegisterChromeProtocol();

} // namespace Varnu
