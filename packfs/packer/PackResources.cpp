#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/FileSystemWrapper.h"
#include "DllUIWrapper/helper/format/WideText.h"

#include <filesystem>
#include <iostream>
#include <map>
#include <set>
#include <sstream>
#include <stdexcept>
#include <string>

namespace fs = std::filesystem;

// Stages the program's resources: pack_resources SOURCE TARGET. A folder whose name has an ending, such as
// "web.fs", becomes one package of that name, everything else is copied as it is. Inside a package, a folder
// such as "edit.js" becomes one script: its files, joined in the order of their names. In a page or a script,
// the line "<!--#include NAME-->" is replaced by that entry of the package. Only what differs is written.
// What an earlier run staged goes with its source; the file "TARGET.staged" remembers it. Hidden files are
// skipped.
namespace {

using Contents = std::map<std::string, std::string>;

bool IsHidden(const fs::path& path) {
    return path.filename().string().starts_with('.');
}

std::string ReadFile(const fs::path& path) {
    return Varnu::FileContentHelper::Load(path.string());
}
void CollectFolder(const fs::path& folder, const std::string& prefix, Contents& contents) {
    for (const fs::directory_entry& entry : fs::directory_iterator(folder)) {
        const std::string name = prefix + entry.path().filename().string();
        if (IsHidden(entry.path()))
            continue;
        if (!entry.is_directory()) {
            contents[name] = ReadFile(entry.path());
        } else if (entry.path().extension() == ".js") {
            Contents parts;
            CollectFolder(entry.path(), "", parts);
            for (const auto& part : parts)
                contents[name] += part.second;
        } else {
            CollectFolder(entry.path(), name + "/", contents);
        }
    }
}

void ResolveIncludes(Contents& contents) {
    constexpr std::string_view kOpen = "<!--#include ", kClose = "-->\n";
    constexpr int kMostIncludes = 100; // more than that go round in a circle
    for (auto& [name, page] : contents) {
        if (!name.ends_with(".html") && !name.ends_with(".js"))
            continue;
        int count = 0;
        for (std::size_t at; (at = page.find(kOpen)) != page.npos;) {
            const std::size_t from = at + kOpen.size(), end = page.find(kClose, from);
            const auto included = contents.find(page.substr(from, end - from));
            if (end == page.npos || included == contents.end() || included->first == name ||
                ++count > kMostIncludes)
                throw std::runtime_error("can't resolve an include of " + name);
            page.replace(at, end + kClose.size() - at, included->second);
        }
    }
}

Contents ReadPackage(const fs::path& path) {
    Contents contents;
    CFileSystemWrapper package;
    IFileItemEnum* walk = nullptr;
    if (!package.Open(Varnu::Wide(path), true) || !package.GetEnum(&walk))
        return contents;
    for (PackagePointer<IFileItemEnum> holder(walk); !walk->IsEnd(); walk->Next())
        package.Read(walk->GetFileName(), contents[walk->GetFileName()]);
    return contents;
}

void WritePackage(const fs::path& path, const Contents& contents) {
    const fs::path fresh = path.string() + ".new";
    CFileSystemWrapper package;
    bool whole = package.Create(Varnu::Wide(fresh));
    for (const auto& [name, content] : contents)
        whole = whole && package.Write(name, "", content.data(), static_cast<int>(content.size()));
    if (!whole)
        throw std::runtime_error("can't write " + fresh.string());
    fs::rename(fresh, path);
}

void Stage(const fs::path& source, const fs::path& target, std::set<std::string>& staged) {
    fs::create_directories(target);
    for (const fs::directory_entry& entry : fs::directory_iterator(source)) {
        const fs::path name = entry.path().filename();
        if (IsHidden(name))
            continue;
        if (entry.is_directory() && !name.has_extension()) {
            Stage(entry.path(), target / name, staged);
            continue;
        }
        staged.insert((target / name).string());
        if (!entry.is_directory()) {
            if (!fs::exists(target / name) || ReadFile(entry.path()) != ReadFile(target / name))
                fs::copy_file(entry.path(), target / name, fs::copy_options::overwrite_existing);
            continue;
        }
        Contents contents;
        CollectFolder(entry.path(), "", contents);
        ResolveIncludes(contents);
        if (!fs::exists(target / name) || ReadPackage(target / name) != contents)
            WritePackage(target / name, contents);
    }
}

// The list holds no whole paths: beside a copy of the target, it would have the files of the original
// removed.
void RemoveFormer(const fs::path& target, const std::set<std::string>& staged) {
    const std::string listFile = target.string() + ".staged";
    const std::string former = Varnu::FileContentHelper::Load(listFile);
    std::istringstream lines(former);
    for (std::string name; std::getline(lines, name);)
        if (fs::path(name).is_relative() && !staged.contains((target / name).string()))
            fs::remove(target / name);
    std::string list;
    for (const std::string& path : staged)
        list += fs::path(path).lexically_relative(target).string() + '\n';
    if (list != former && !Varnu::FileContentHelper::Save(listFile, list))
        throw std::runtime_error("can't write " + listFile);
}

} // namespace

int main(int argc, char** argv) try {
    if (argc != 3)
        throw std::runtime_error("usage: pack_resources SOURCE TARGET");
    std::set<std::string> staged;
    Stage(argv[1], argv[2], staged);
    RemoveFormer(argv[2], staged);
} catch (const std::exception& error) {
    std::cerr << "pack_resources: " << error.what() << '\n';
    return 1;
}
