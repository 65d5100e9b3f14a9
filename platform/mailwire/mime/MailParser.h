/*
 * Puts mail reading behind the program's parser interface, adding no state itself.
 */
#pragma once

#include "platform/mailwire/Parser.h"

namespace Mailwire {

class MailParser : public CBaseMiniComImplT<MailParser, IEMailParser> {
public:
    bool Parse(const void* message, int length, IDllJsonData** out) override;
};

} // namespace Mailwire
