#pragma once

namespace Varnu {

// Leads the https traffic of new browser views through the local relay while a sign-in runs. UI thread.
class CChromeInit {
public:
    static void Init(); // nothing changes when the relay does not start
    static void StopForWebToken();
};

} // namespace Varnu
