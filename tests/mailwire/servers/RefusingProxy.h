#pragma once

#include "tests/mailwire/servers/Proxy.h"

// Has a server refuse the commands that `chooses` picks, with these words: "NO [INUSE] Locked".
class RefusingProxy : public Proxy {
public:
    RefusingProxy(int serverPort, const std::string& words,
                  std::function<bool(const std::string& command)> chooses);
};
