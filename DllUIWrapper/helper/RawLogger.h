#pragma once

#include <cstdint>
#include <sstream>
#include <string>

namespace log_ns {

enum log_severityLevel : std::int32_t { debug, info, warning, error, fatal };
inline constexpr const char* log_severityLevel_str[] = {"debug", "info", "warning", "error", "fatal"};

// One log line: a statement makes a temporary, streams its message in, and the line ends with the statement.
// Only the kernel writes its lines, to standard output; elsewhere they are dropped. A negative level disables
// the line.
class raw_logger : public std::ostringstream {
public:
    raw_logger(const char* file, const char* function, int line, log_severityLevel level);
    ~raw_logger() override;

    // Appends a printf-style message; one of 4000 bytes or more is replaced by a note.
    [[gnu::format(printf, 2, 3)]] raw_logger& RawLog(const char* format, ...);

private:
    const log_severityLevel m_level;
};

raw_logger& operator<<(raw_logger& line, const std::wstring& text);

} // namespace log_ns

// LOG_LINE(error) << "message";
#define LOG_LINE(level) log_ns::raw_logger(__FILE__, __func__, __LINE__, log_ns::level)
