#pragma once

#include "kernel/DataObjects.h"

inline constexpr char kMxRecordComponentId[] = "com.zorvan.network.mxrecord";

// Tells a domain's mail provider by the names of its mail exchangers. One thread at a time.
struct ZORVAN_API IMxRecordLib : IMiniComBase {
    // JSON: "dnsServer" (empty for the system's own) and "domainPatternList", an array of objects that each
    // map a provider's id to regular expressions for host names. False when the text is not of that form.
    virtual bool SetPatterns(const char* json) = 0;
    // Waits for the name server, four seconds at most.
    virtual bool FindProvider(const wchar_t* domain, IDllStringW** providerId) = 0;
};
