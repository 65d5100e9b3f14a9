/*
 * Splits a command text of names and values, joined by "&", into a map.
 */
#pragma once

#include <map>
#include <sstream>
#include <string>

class EMailEditorCmdUtlis {
public:
    // Reads "a=1&b=2". Pieces without "=" are skipped, and nothing is decoded.
    static bool ParseCommand(const std::string& text, std::map<std::string, std::string>& values) {
        // Only the first "=" of a piece divides it, so "a=1=2" gives "a" the value "1=2". A
        // repeated name keeps its last value.
        std::istringstream pieces(text);
        for (std::string piece; std::getline(pieces, piece, '&');)
            if (const auto sign = piece.find('='); sign != std::string::npos)
                values[piece.substr(0, sign)] = piece.substr(sign + 1);
        return true;
    }
};
