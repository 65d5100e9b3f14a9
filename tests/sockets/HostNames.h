#pragma once

// A test program that links this finds these hosts, whatever the machine's name servers say; other names go
// to the system.
inline constexpr const char* kSilentHost = "silent.test";   // its look-up never ends
inline constexpr const char* kTwoAddresses = "two.test";    // 127.0.0.2, then 127.0.0.1
inline constexpr const char* kUnknownHost = "unknown.test"; // has no address
inline constexpr const char* kIPv6Host = "six.test";        // ::1 only
