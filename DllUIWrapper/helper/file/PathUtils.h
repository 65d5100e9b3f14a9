#pragma once

#include <string>

namespace Varnu {

// Joins paths with one slash and folds "." and "..": text from outside has to be a clean file name before it
// is joined. An absolute part doesn't replace the base. Narrow parts are UTF-8. Any thread.
class PathUtils {
public:
    static std::wstring Combine(const std::wstring& base, const std::string& part);
    static std::wstring Combine(const std::wstring& base, const std::wstring& part);
    template <class First, class Second, class... Rest>
    static std::wstring Combine(const std::wstring& base, const First& first, const Second& second,
                                const Rest&... rest) {
        return Combine(Combine(base, first), second, rest...);
    }
};

} // namespace Varnu
