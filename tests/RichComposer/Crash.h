#pragma once

#include "tests/ViewkitBrowser/Renderers.h"

#include <signal.h>

// Ends the processes of this program's pages, as a crash would. False when there was none.
inline bool EndRenderers() {
    const std::vector<pid_t> renderers = OwnRenderers();
    for (const pid_t renderer : renderers)
        kill(renderer, SIGKILL);
    return !renderers.empty();
}
