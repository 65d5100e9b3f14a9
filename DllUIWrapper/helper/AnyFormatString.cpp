#include "DllUIWrapper/helper/AnyFormatString.h"

template class boost::basic_format<char>;
template class boost::basic_format<wchar_t>;
