#pragma once

#include <QString>

namespace Viewkit {

// A missing text is an empty one.
inline QString FromWide(const wchar_t* text) {
    return text ? QString::fromWCharArray(text) : QString();
}

inline QString FromUtf8(const char* text) {
    return QString::fromUtf8(text);
}

} // namespace Viewkit
