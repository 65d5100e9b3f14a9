#include "DllUIWrapper/helper/RawLogger.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"

#include <pthread.h>

#include <cstdarg>
#include <cstdio>
#include <ctime>
#include <iostream>
#include <string_view>

namespace log_ns {

namespace {

std::string TimeOfDay() {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    char text[16];
    return {text, std::strftime(text, sizeof text, "%H:%M:%S", &local)};
}

} // namespace

raw_logger::raw_logger(const char* file, const char* function, int line, log_severityLevel level)
    : m_level(level) {
    if (m_level < 0)
        return;
    std::string_view name = file;
    name.remove_prefix(name.rfind('\\') + 1);
    *this << AnyFormatString("[%1%] [%2%]\t[tid=%3$x]\t", TimeOfDay(), log_severityLevel_str[m_level],
                             pthread_self())
          << AnyFormatString("[%1%:%3%] [%2%] ", name, function, line);
}

raw_logger::~raw_logger() {
    if (m_level < 0)
        return;
    *this << '\n';
#ifdef WRITE_LOG_LINES
    std::cout << view();
#endif
}

raw_logger& raw_logger::RawLog(const char* format, ...) {
    char message[4000];
    std::va_list args;
    va_start(args, format);
    const int length = std::vsnprintf(message, sizeof message, format, args);
    va_end(args);
    *this << (length >= 0 && length < int(sizeof message) ? message : "... message too long.");
    return *this;
}

raw_logger& operator<<(raw_logger& line, const std::wstring& text) {
    line << Varnu::CCodecConvertHelper::UnicodeToUtf8(text);
    return line;
}

} // namespace log_ns
