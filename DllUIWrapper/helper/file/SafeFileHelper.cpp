/*
 * The writing methods meet in Replace, which settles the access rights, lets WriteNew fill a new
 * file in the target's folder and renames that over the target. The content comes as a function
 * that fills an open file, so a string and a copy made block by block take the same way. Links are
 * resolved before Replace by TargetOf, which SaveAs leaves out. Read and Copy get their source
 * from WithOrdinaryFile.
 */
#include "DllUIWrapper/helper/file/SafeFileHelper.h"

#include "DllUIWrapper/helper/cipher/UUIDHelper.h"

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <functional>
#include <limits>
#include <optional>
#include <sys/stat.h>
#include <unistd.h>

namespace Varnu {

namespace {

// A write may take less than it was given, so the rest is offered again, as it is after a signal.
bool WriteAll(int file, std::string_view content) {
    while (!content.empty()) {
        const ssize_t written = write(file, content.data(), content.size());
        if (written > 0)
            content.remove_prefix(written);
        else if (errno != EINTR)
            return false;
    }
    return true;
}

bool ReadAll(int file, const std::function<bool(std::string_view)>& take) {
    std::string block(1 << 18, '\0');
    for (;;) {
        const ssize_t length = read(file, block.data(), block.size());
        if (length == 0)
            return true;
        // A signal only repeats the read. When `take` refuses a block, the whole reading counts as
        // failed.
        if (length < 0 ? errno != EINTR : !take({block.data(), std::size_t(length)}))
            return false;
    }
}

// What it is tells only the open file: another user may have put a pipe there, and opening it would wait.
bool WithOrdinaryFile(const std::string& path, const std::function<bool(int file)>& use) {
    // O_NOFOLLOW refuses a link only as the last element of the path; links among the folders are
    // still followed.
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
    if (file < 0)
        return false;
    struct stat opened {};
    const bool done = fstat(file, &opened) == 0 && S_ISREG(opened.st_mode) && use(file);
    close(file);
    return done;
}

using fill_t = std::function<bool(int file)>;

// Leaves no file behind when it fails.
bool WriteNew(const std::string& path, const fill_t& fill, std::optional<mode_t> rights) {
    // O_EXCL fails on any existing name, even a link, so the unlink below can only hit a file made
    // here.
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, rights.value_or(0666));
    if (file < 0)
        return false;
    // The umask may have taken bits from the rights given to open, which fchmod restores. The
    // content has to reach the disk before the rename, or a crash could leave the name with an
    // incomplete file.
    const bool written = (!rights || fchmod(file, *rights) == 0) && fill(file) && fsync(file) == 0;
    // Closing comes first in the condition, so it happens after a failure too; it may itself
    // report a late write error.
    if (close(file) == 0 && written)
        return true;
    unlink(path.c_str());
    return false;
}

// A path with no file yet stays as it is. So does a link that leads nowhere, which the rename then
// replaces.
std::string TargetOf(const std::string& path) {
    std::error_code missing;
    const std::filesystem::path target = std::filesystem::canonical(path, missing);
    return missing ? path : target.string();
}

// Without rights of its own the new file gets those of the old one.
bool Replace(const std::filesystem::path& target, const fill_t& fill, std::optional<mode_t> rights) {
    struct stat old {};
    const bool exists = lstat(target.c_str(), &old) == 0 && !S_ISLNK(old.st_mode);
    // A rename asks only for rights to the folder, so without this test it would replace a
    // write-protected file.
    if (exists && (!S_ISREG(old.st_mode) || access(target.c_str(), W_OK) != 0))
        return false;

    // The mask drops the set-user, set-group and sticky bits.
    if (exists && !rights)
        rights = old.st_mode & 0777;
    // A short name of its own: the old name with something added could be too long.
    const auto beside = target.parent_path() / ("." + UUIDHelper::RandomOne() + ".tmp");
    if (!WriteNew(beside, fill, rights))
        return false;
    if (std::rename(beside.c_str(), target.c_str()) == 0)
        return true;
    unlink(beside.c_str());
    return false;
}

} // namespace

bool CSafeFileHelper::Write(const std::string& path, std::string_view content) {
    return Replace(
        TargetOf(path), [&](int file) { return WriteAll(file, content); }, std::nullopt);
}

bool CSafeFileHelper::WritePrivate(const std::string& path, std::string_view content) {
    return Replace(
        TargetOf(path), [&](int file) { return WriteAll(file, content); }, 0600);
}

bool CSafeFileHelper::SaveAs(const std::string& path, std::string_view content) {
    return Replace(
        path, [&](int file) { return WriteAll(file, content); }, std::nullopt);
}

bool CSafeFileHelper::Copy(const std::string& from, const std::string& to) {
    return WithOrdinaryFile(from, [&](int source) {
        const auto fill = [&](int file) {
            return ReadAll(source, [&](std::string_view block) { return WriteAll(file, block); });
        };
        // When reading the source breaks off, the filling fails before the rename and the target
        // keeps its old content.
        return Replace(TargetOf(to), fill, std::nullopt);
    });
}

std::optional<std::string> CSafeFileHelper::Read(const std::string& path) {
    std::string content;
    const auto add = [&](std::string_view block) {
        content += block;
        // The limit is 2147483647 / 2 = 1073741823 bytes. Reading stops with the block that passes
        // it.
        return content.size() <= std::numeric_limits<int>::max() / 2;
    };
    const bool isWhole = WithOrdinaryFile(path, [&](int file) { return ReadAll(file, add); });
    return isWhole ? std::optional(std::move(content)) : std::nullopt;
}

} // namespace Varnu
