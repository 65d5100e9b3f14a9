/*
 * Loads templates on first use and keeps them in a map under one lock.
 */
#include "Postwerk/helper/EMailTplManager.h"

#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/helper/FileSystemUtils.h"
#include "Postwerk/helper/ProgramLanguage.h"

namespace Varnu::PluginNS {

const std::string& CEMailTplManager::__Get(const std::string& name) {
    static const std::string missing;
    const std::lock_guard lock(m_mutex);
    std::string& text = m_texts[name];
    // A text that wasn't found is looked for again at the next call.
    if (text.empty())
        text = __GetByName(name);
    // References into a std::map outlast later insertions. The empty entry itself isn't handed
    // out, since a later call may fill it while the caller reads.
    return text.empty() ? missing : text;
}

std::string CEMailTplManager::__GetByName(const std::string& name) {
    const std::string text = __GetByName(ProgramLanguage::Get(), name);
    return text.empty() ? __GetByName("en", name) : text;
}

std::string CEMailTplManager::__GetByName(const std::string& language, const std::string& name) {
    std::string text;
    FileSystemUtils::GetContent(CGlobalPathManager::GetResFolderFile("tpl.fs@" + language + "/" + name),
                                text);
    return text;
}

} // namespace Varnu::PluginNS
