/*
 * Tells where the program, its data, its resources and its temporary files lie. Each getter works
 * out its folder at the first call and keeps it in a static string, so the returned pointer stays
 * good after the call and the caller must not free it.
 */
#include "kernel/Extcore.h"
#include "platform/viewkit/Services.h"
#include "platform/viewkit/app/Registry.h"

#include <QDir>
#include <QStandardPaths>

#include <string>

#ifdef __APPLE__
#include <mach-o/dyld.h>
#endif

namespace Viewkit {
namespace {

std::wstring ProgramFolder() {
#ifdef __APPLE__
    char path[4096];
    uint32_t size = sizeof path;
    // A path too long for the buffer makes the call fail, and the name stays empty.
    const QString program = _NSGetExecutablePath(path, &size) == 0 ? QString::fromUtf8(path) : QString();
#else
    const QString program = QStringLiteral("/proc/self/exe");
#endif
    // The canonical path follows links, including /proc/self/exe itself, before the file name is
    // cut off: /opt/app/bin/prog gives /opt/app/bin.
    return QFileInfo(QFileInfo(program).canonicalFilePath()).path().toStdWString();
}

// Callers create only their own folder in it.
std::wstring DataFolder() {
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    QDir().mkpath(folder);
    return folder.toStdWString();
}

class PathService : public ZQ::Services::INativePathService {
public:
    const wchar_t* GetExecutableFolder() override {
        static const std::wstring folder = ProgramFolder();
        return folder.c_str();
    }
    const wchar_t* GetAppDataFolder() override {
        static const std::wstring folder = DataFolder();
        return folder.c_str();
    }
    const wchar_t* GetResourceFolder() override {
        static const std::wstring folder =
            QString::fromStdString(ExtcoreNS::BundleResourceFolder()).toStdWString();
        return folder.c_str();
    }
    const wchar_t* GetTempFolder() override {
        static const std::wstring folder = QDir::tempPath().toStdWString();
        return folder.c_str();
    }
};

const ProvidesService<ZQ::Services::INativePathService, PathService> provider;

} // namespace
} // namespace Viewkit
