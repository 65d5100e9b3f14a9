#pragma once

#include "platform/viewkit/Testing.h"
#include "tests/mailwire/servers/Command.h"

// The real mouse and keyboard of the tests' screen. What they do arrives with the next events.
inline void Hand(std::vector<std::string> steps) {
    steps.insert(steps.begin(), "xdotool");
    RunCommand(steps);
}
