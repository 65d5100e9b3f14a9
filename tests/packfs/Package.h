/*
 * Helpers for the package tests: Package owns a file and the object that works on it, and the
 * functions add and read entries through the plain IFileSystem interface, so they serve packages
 * in memory as well. Create or Open must come before the object is used through * or ->.
 */
#pragma once

#include "packfs/IFileSystem.h"

#include <filesystem>
#include <map>
#include <string>

// A package file in the test's folder, gone with this object.
struct Package {
    explicit Package(const std::string& name) : path(name) {} // of ASCII letters
    ~Package() {
        // Closes the file before it is removed.
        object.reset();
        std::filesystem::remove(path);
    }

    bool Create(int slotsPerBlock) {
        object.reset(CreateFileFileSystem());
        return object->Create(std::wstring(path.begin(), path.end()).c_str(), slotsPerBlock);
    }
    bool Open(bool readOnly = false) {
        // A new object knows nothing from before, so what a test reads after this comes from the
        // file.
        object.reset(CreateFileFileSystem());
        return object->Open(std::wstring(path.begin(), path.end()).c_str(), readOnly);
    }
    IFileSystem& operator*() const { return *object->QueryInterface("IFileSystem"); }
    IFileSystem* operator->() const { return &**this; }

    std::string path;
    PackagePointer<IFileFileSystem> object;
};

inline bool Add(IFileSystem& package, const std::string& name, const std::string& content) {
    return package.Add(name.c_str(), content.data(), content.size());
}

// "missing" when the entry can't be read.
inline std::string Read(IFileSystem& package, const std::string& name) {
    IFileContentItem* item = nullptr;
    if (!package.Read(name.c_str(), &item))
        return "missing";
    PackagePointer<IFileContentItem> holder(item);
    // An entry without content may give no item, or an item without data; both count as "".
    return item ? std::string(item->GetData() ? item->GetData() : "", item->GetLength()) : "";
}

// Everything that the enumeration shows, by name.
inline std::multimap<std::string, std::string> ReadAll(IFileSystem& package) {
    IFileItemEnum* walk = nullptr;
    package.GetEnum(&walk);
    std::multimap<std::string, std::string> all;
    // Reads by name, so of two entries with one name the same content is listed twice. The holder
    // frees the enumeration after the loop.
    for (PackagePointer<IFileItemEnum> holder(walk); !walk->IsEnd(); walk->Next())
        all.emplace(walk->GetFileName(), Read(package, walk->GetFileName()));
    return all;
}
