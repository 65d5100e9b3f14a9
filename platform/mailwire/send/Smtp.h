#pragma once

#include "platform/mailwire/account/Config.h"
#include "platform/mailwire/record/Result.h"

#include <functional>
#include <memory>
#include <string_view>
#include <vector>

namespace Mailwire {

struct Envelope {
    std::string sender;
    std::vector<std::string> recipients;
};

// Told the bytes that have gone out so far, at least once a second; false ends the sending.
using OnSent = std::function<bool(std::size_t sent)>;
// Asked before the last byte goes out; false stops the sending.
using OnHandover = std::function<bool()>;

// The connection to a mail server, which stays open from one message to the next. One thread.
class SmtpLine {
public:
    // Hands a message over: for all recipients, or for none when the server refuses one. Once the last byte
    // is out, an end that `onSent` asks for waits some seconds for the server's answer.
    Result Send(const ServerConfig& server, const Envelope& envelope, std::string_view message,
                const OnSent& onSent, const OnHandover& onHandover = nullptr);
    void Close() { m_connection.reset(); } // doesn't wait for the server
    int GetSendCount() const { return m_sendCount; }

private:
    std::shared_ptr<void> m_connection;
    ServerConfig m_server;
    int m_sendCount = 0;
};

} // namespace Mailwire
