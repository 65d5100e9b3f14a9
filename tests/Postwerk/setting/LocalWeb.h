#pragma once

#include "tests/mailwire/servers/Command.h"

#include <memory>

// In a program that links this, no web site is found but while such an object lives: then this computer
// stands for every site. It serves a folder's files, and has the certificate of one host.
class LocalWeb {
public:
    LocalWeb(const std::string& host, const std::string& folder);
    ~LocalWeb();
    LocalWeb(const LocalWeb&) = delete;
    LocalWeb& operator=(const LocalWeb&) = delete;

private:
    std::unique_ptr<Process> m_server;
};
