#pragma once

#include "kernel/DataObjects.h"

// What the test plug-ins offer.
struct ZORVAN_API IProbe : IMiniComBase {
    virtual void GetPluginName(IDllStringA** out) = 0;
    virtual int CountUp() = 0; // a counter that the plug-in keeps in a singleton
};
