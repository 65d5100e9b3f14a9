#include "DllUIWrapper/helper/CodecConvertHelper.h"

#include <boost/locale/encoding_utf.hpp>

namespace Varnu {

std::wstring CCodecConvertHelper::Utf8ToUnicode(const std::string& text) {
    return boost::locale::conv::utf_to_utf<wchar_t>(text);
}

std::string CCodecConvertHelper::UnicodeToUtf8(const std::wstring& text) {
    return boost::locale::conv::utf_to_utf<char>(text);
}

} // namespace Varnu
