#pragma once

#include <ctime>
#include <string>

namespace Varnu {

// Whether an account is signed in to its mail server, since when, and if not, why.
struct account_line_t {
    enum state_t {
        Unknown, // it has not been tried yet
        SignedIn,
        Away,     // the server can't be reached, or says "not now"; it is tried again and again
        Insecure, // the same, as no secure connection to it can be made
        Refused,  // the server wants another password or consent; it is tried again when the person says so
    };

    bool IsDown() const { return IsAway() || state == Refused; }
    bool IsAway() const { return state == Away || state == Insecure; }
    std::wstring GetText() const; // for the person; empty unless it is down

    state_t state = Unknown;
    std::time_t since = 0;
    std::wstring reason; // in the server's or the system's words
};

} // namespace Varnu
