#pragma once

#include <set>
#include <string>

// The files that attachments become. Names are UTF-8.
namespace Varnu::PluginNS::AttachmentFiles {

// What a sender called the file, as one path element that every file system takes. Never empty.
std::string CleanName(const std::string& name);
// The clean name, with ".data" where it has no extension.
std::string NameOf(const std::string& name);
// The name, or "name (2).pdf" and so on when it is taken. It is taken afterwards.
std::string Distinct(const std::string& name, std::set<std::string>& taken);

// Whether a desktop may start what such a file holds, without asking, when it is to open it.
bool IsProgram(const std::string& name, const std::string& bytes);

// Copies for other programs to open, in a folder that only the person can read. They give the path, or
// nothing when the copy can't be written. Application loop.
std::wstring WriteReadOnlyCopy(const std::string& name, const std::string& extension,
                               const std::string& bytes);
std::wstring WriteCopy(const std::string& name, const std::string& bytes);

// Has the desktop open a file, or tells the person that it is a program. Any thread.
void Open(const std::wstring& path);

} // namespace Varnu::PluginNS::AttachmentFiles
