/*
 * Makes a server refuse chosen commands by sending it REFUSED in their place, which it doesn't
 * know, and then putting the wanted words where its complaint about that stands in the reply.
 */
#include "tests/mailwire/servers/RefusingProxy.h"

#include <regex>
#include <sstream>
#include <utility>

RefusingProxy::RefusingProxy(int serverPort, const std::string& words,
                             std::function<bool(const std::string& command)> chooses)
    : Proxy(
          serverPort,
          [words](std::string& reply) {
              static const std::regex unknown(R"(BAD Error in IMAP command REFUSED[^\r]*)");
              if (reply.find("REFUSED") != reply.npos)
                  reply = std::regex_replace(reply, unknown, words);
          },
          [chooses](std::string& bytes) {
              std::istringstream lines(std::exchange(bytes, {}));
              // The tag stays, so the client can match the answer: "a1 NOOP" becomes "a1 REFUSED".
              for (std::string line; std::getline(lines, line);)
                  bytes += (chooses(line) ? line.substr(0, line.find(' ')) + " REFUSED\r" : line) + "\n";
          }) {}
