#pragma once

namespace Varnu {

// Joins the floors of the module. Both are called once, before the first account or window.

// Says how each service of an account is made, and what it does in the account's steps.
void InstallAccountServices();
// Says what the lower floors open or start when they ask for a window or an action.
void InstallAppActions();
// The same for pages; InstallAppActions includes it.
void InstallPageActions();

} // namespace Varnu
