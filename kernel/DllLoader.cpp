#include "kernel/DllLoader.h"

#include "DllUIWrapper/helper/RawLogger.h"
#include "kernel/SystemLog.h"

#include <dlfcn.h>

#include <iomanip>

CDllLoader::CDllLoader(const std::string& path) : m_handle(dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL)) {
    if (m_handle) {
        WriteSystemLog("load dll ok:" + path);
        LOG_LINE(debug) << "load dll ok:" << std::quoted(path, '"', '&');
    } else {
        const char* reason = dlerror();
        WriteSystemLog("load dll error:" + path + ":" + (reason ? reason : ""));
    }
}
