#pragma once

#include "platform/mailwire/Records.h"

// Reads a whole mail into a mail record, numbered as a server would number its parts. Any thread. Created by
// the id "com.zorvan.email.parser".
struct ZORVAN_API IEMailParser : IMiniComBase {
    virtual bool Parse(const void* message, int length, IDllJsonData** out) = 0;
};
