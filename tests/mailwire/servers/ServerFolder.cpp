/*
 * Gives test servers a folder of their own under /tmp, fills it with files and with folders of a
 * chosen owner, and deletes the whole tree in the end.
 */
#include "tests/mailwire/servers/ServerFolder.h"

#include <filesystem>
#include <fstream>
#include <pwd.h>
#include <stdexcept>
#include <sys/stat.h>
#include <unistd.h>

ServerFolder::ServerFolder() : m_path("/tmp/mail.XXXXXX") {
    // mkdtemp writes the final name over the X's in m_path and lets only the owner in, hence the
    // chmod.
    if (!mkdtemp(m_path.data()) || chmod(m_path.c_str(), 0755) != 0)
        throw std::runtime_error("no temporary folder");
}

ServerFolder::~ServerFolder() {
    std::error_code ignored;
    // With an error code it doesn't throw, which would end the program here.
    std::filesystem::remove_all(m_path, ignored);
}

void ServerFolder::Write(const std::string& name, const std::string& content) const {
    std::ofstream(*this / name, std::ios::binary) << content;
}

void ServerFolder::MakeFolder(const std::string& name, const char* owner) const {
    std::filesystem::create_directories(*this / name);
    const passwd* user = getpwnam(owner);
    if (!user || chown((*this / name).c_str(), user->pw_uid, user->pw_gid) != 0)
        throw std::runtime_error("the mail servers can only be tested as root");
}
