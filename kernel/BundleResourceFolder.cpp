#include "kernel/Extcore.h"

#include <filesystem>

namespace fs = std::filesystem;

std::string ExtcoreNS::BundleResourceFolder() {
    std::error_code ignored;
    const fs::path home = fs::read_symlink("/proc/self/exe", ignored).parent_path();
    for (fs::path folder = home; folder.has_relative_path(); folder = folder.parent_path()) {
        if (fs::is_directory(folder / "Resources", ignored))
            return folder / "Resources";
    }
    return home / "Resources";
}
