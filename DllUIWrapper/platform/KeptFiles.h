#pragma once

#include <boost/function.hpp>

#include <string>

namespace Varnu {

// The files that drafts and signatures refer to. They lie in the program's own temporary folder, which
// outlives a restart, and none ever replaces another. Each answers the new path, or nothing when the file
// could not be written. UI thread.
class CKeptFiles {
public:
    // A name that is taken gets a number.
    static std::wstring Store(const std::string& name, const std::string& content);
    // Keeps the name.
    static std::wstring Copy(const std::wstring& source);
    // The same for what takes a moment, away from the UI thread, on which the answer comes.
    static void CopyLater(const std::wstring& source, const boost::function<void(std::wstring)>& done);

    static bool IsKept(const std::wstring& path);
    // Whether such a file lay there in a former home, and is missing.
    static bool IsLost(const std::wstring& path);
    // Corrects a stored path, or those that stand in quotes in a stored text: the data folder may have moved
    // to another home since. Any thread.
    static void Relocate(std::string& text);
    // The same for a mail that is being written, which may quote a stranger's words. There only the editor's
    // own pictures name such files.
    static void RelocatePictures(std::string& html);
};

} // namespace Varnu
