#pragma once

#include <syslog.h>

#include <string>

inline void WriteSystemLog(const std::string& message) {
    syslog(LOG_USER | LOG_INFO, "%s", message.c_str());
}
