/*
 * Joins flowed lines in one pass. Each line's end is held back until the next line shows whether
 * it continues the paragraph, and the last one is added after the loop. A line continues the one
 * before only if that ended with a blank and both have as many quotation marks.
 */
#include "platform/mailwire/mime/FlowedText.h"

#include <algorithm>

namespace Mailwire {

std::string JoinFlowedLines(std::string_view text, bool dropsBlank) {
    std::string joined;
    std::string_view lineEnd; // of the line before
    std::size_t depth = 0;    // its quotation marks
    bool goesOn = false;
    while (!text.empty()) {
        std::string_view line = text.substr(0, text.find('\n'));
        const std::size_t length = std::min(line.size() + 1, text.size());
        line = line.substr(0, line.size() - line.ends_with('\r'));

        const std::size_t marks = std::min(line.find_first_not_of('>'), line.size());
        std::string_view words = line.substr(marks);
        const bool isStuffed = words.starts_with(' '); // so that no first character is misread
        words.remove_prefix(isStuffed);
        // The signature's mark ends with a blank too, but neither joins a paragraph nor goes on.
        const bool isSignature = words == "-- ";
        if (!goesOn || marks != depth || isSignature || words.empty()) {
            joined += lineEnd;
            joined += line.substr(0, marks > 0 ? marks + isStuffed : 0);
        }
        goesOn = words.ends_with(' ') && !isSignature;
        depth = marks;
        words.remove_suffix(goesOn && dropsBlank);
        joined += words;

        // Taken after the return was cut off the line, so it holds "\r\n" or "\n" as written, or
        // nothing at the text's end.
        lineEnd = text.substr(line.size(), length - line.size());
        text.remove_prefix(length);
    }
    return joined += lineEnd;
}

} // namespace Mailwire
