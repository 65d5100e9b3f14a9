#pragma once

// In a program that links this, no web site is found but while such an object lives: then every site lies
// behind that port of the loopback address.
class LocalWeb {
public:
    explicit LocalWeb(int port);
    ~LocalWeb();
    LocalWeb(const LocalWeb&) = delete;
    LocalWeb& operator=(const LocalWeb&) = delete;
};
