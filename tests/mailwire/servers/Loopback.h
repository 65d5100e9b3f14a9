#pragma once

#include <string>

// A socket that waits for connections on a free port of the loopback address.
int Listen(int& port);
// A socket that is connected to this port of the loopback address, -1 when nobody listens there.
int ConnectTo(int port);

// A port of the loopback address that nobody listened on a moment ago.
int FreePort();
// Returns once somebody accepts connections there; throws after a minute, telling what the log says.
void WaitForPort(int port, const std::string& logFile);
// Returns once nobody accepts connections there: what a server has started may outlive it for a moment.
void WaitForClosedPort(int port);
