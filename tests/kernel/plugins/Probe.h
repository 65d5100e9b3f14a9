#pragma once

#include "kernel/MiniCom.h"

// What the test plug-ins offer.
struct ZORVAN_API IProbe : IMiniComBase {
    virtual const char* GetPluginName() = 0;
    virtual int CountUp() = 0; // a counter that the plug-in keeps in a singleton
};
