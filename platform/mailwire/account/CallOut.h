#pragma once

#include <exception>
#include <iostream>

namespace Mailwire {

// Calls the program. What it throws ends here, so that it can't stop the mail layer.
template <class Call>
void CallOut(const Call& call) {
    try {
        call();
    } catch (const std::exception& error) {
        std::clog << "The receiver of mail news failed: " << error.what() << std::endl;
    }
}

} // namespace Mailwire
