/*
 * Appends the text count times; zero or less gives an empty string.
 */
#pragma once

#include <string>

inline std::string Repeat(const std::string& text, int count) {
    std::string repeated;
    while (count-- > 0)
        repeated += text;
    return repeated;
}
