#pragma once

#include "DllUIWrapper/helper/LazyInstance.h"
#include "ScriptAddinLoader/IScriptAddinLoader.h"
#include "platform/json11/Json.h"

#include <mutex>
#include <string>

namespace Varnu {

// The script plug-ins, for the pages that take them in. Everything answers false while the loader's plug-in
// is missing. Any thread.
class CJSPluginManager : public CLazyInstanceT<CJSPluginManager> {
public:
    CJSPluginManager();

    // The manifests of the enabled plug-ins that take part in the page, one for each entry that names it.
    bool GetPluginInfoFor(const std::string& page, json11::Json& out);
    // The others also answer for disabled plug-ins.
    bool GetPluginInfoByGUID(const std::string& guid, json11::Json& out);
    // A missing file is empty.
    bool GetPluginFileContent(const std::string& guid, const std::string& path, std::string& out);
    // "zorvanplugin://<guid>/<path>". In style sheets "__extension_id__" becomes the guid.
    bool GetPluginFileContentByURL(const std::string& url, std::string& out);

private:
    bool __ReadFile(const std::string& guid, const std::string& path, std::string& out);

    std::mutex m_mutex; // around every use of the loader
    const CMiniComPointerT<IScriptAddinLoader> m_loader;
};

} // namespace Varnu

namespace G {
Varnu::CJSPluginManager* JSPluginManager();
} // namespace G
