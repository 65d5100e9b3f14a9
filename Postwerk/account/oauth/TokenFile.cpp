#include "Postwerk/account/oauth/TokenFile.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/cipher/CityHash.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/SafeFileHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"

#include <boost/algorithm/string/case_conv.hpp>

namespace Varnu {

std::wstring SerializationImpl::GetPath(const std::string& name) {
    const auto hash = CityHash64(boost::to_lower_copy(name, std::locale::classic()));
    return CGlobalPathManager::GetAppFolderFile(std::to_string(hash) + ".oauth2");
}

bool SerializationImpl::Load(IDllBuffer** out) {
    const std::lock_guard lock(m_mutex);
    const std::string content = m_name.empty() ? "" : FileContentHelper::Load(GetPath(m_name));
    if (!content.empty())
        DllUtils::StringToDllBuffer(content, out);
    return !content.empty();
}

bool SerializationImpl::Save(const char* name, void* data, int length) {
    const std::lock_guard lock(m_mutex);
    m_name = name;
    return data && CSafeFileHelper::WritePrivate(CCodecConvertHelper::UnicodeToUtf8(GetPath(m_name)),
                                                 std::string_view(static_cast<const char*>(data), length));
}

} // namespace Varnu
