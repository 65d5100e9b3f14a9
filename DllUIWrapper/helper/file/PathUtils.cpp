/*
 * Both overloads join in UTF-8 and tidy the result by its text alone, without a look at the disk:
 * "/a/b" with "../c" gives "/a/c".
 */
#include "DllUIWrapper/helper/file/PathUtils.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"

#include <boost/filesystem/path.hpp>

namespace Varnu {

std::wstring PathUtils::Combine(const std::wstring& base, const std::string& part) {
    const boost::filesystem::path path(CCodecConvertHelper::UnicodeToUtf8(base));
    return CCodecConvertHelper::Utf8ToUnicode((path / part).lexically_normal().string());
}

std::wstring PathUtils::Combine(const std::wstring& base, const std::wstring& part) {
    return Combine(base, CCodecConvertHelper::UnicodeToUtf8(part));
}

} // namespace Varnu
