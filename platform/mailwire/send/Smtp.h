#pragma once

#include "platform/mailwire/account/Config.h"
#include "platform/mailwire/record/Result.h"

#include <functional>
#include <string_view>
#include <vector>

namespace Mailwire {

struct Envelope {
    std::string sender;
    std::vector<std::string> recipients;
};

// Told the bytes that have gone out so far, at least once a second; false ends the sending.
using OnSent = std::function<bool(std::size_t sent)>;

// Hands a message to a mail server: for all recipients, or for none when the server refuses one.
Result SendBySmtp(const ServerConfig& server, const Envelope& envelope, std::string_view message,
                  const OnSent& onSent);

} // namespace Mailwire
