#include "Postwerk/account/MxLookup.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "kernel/Extcore.h"
#include "platform/mxrecord/IMxRecordLib.h"

namespace Varnu {
namespace {

// The person's own file, which starts as a copy of the shipped one.
std::string LoadPatterns() {
    const std::wstring path = CGlobalPathManager::GetAppFolderFile("mxpattern");
    if (!FileActionUtils::IsExists(path))
        FileActionUtils::WriteToDisk(
            path, FileContentHelper::Load(CGlobalPathManager::GetResFolderFile("mxpattern")));
    return FileContentHelper::Load(path);
}

} // namespace

std::string FindProviderByMx(const std::string& domain) {
    const auto component = ExtcoreNS::CreateComponent<IMxRecordLib>(kMxRecordComponentId);
    CMiniComPointerT<IDllStringW> id;
    if (!component || !component->SetPatterns(LoadPatterns().c_str()) ||
        !component->FindProvider(CCodecConvertHelper::Utf8ToUnicode(domain).c_str(), id.Receive()))
        return {};
    return CCodecConvertHelper::UnicodeToUtf8(id->GetCString());
}

} // namespace Varnu
