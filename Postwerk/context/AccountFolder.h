#pragma once

#include <string>

namespace Varnu {

// An account's folder inside the application's data folder. The name comes from a file that people may edit.
class CAccountFolder {
public:
    // One element of a path, which no file of the program's own has.
    static bool IsUsableName(const std::string& name);
    // Two spellings of one folder are the same.
    static bool IsSame(const std::string& name, const std::string& other);
    // Deletes the plain files in it, and the folder when nothing else is there. A name that leads out of the
    // data folder, or to that folder itself, deletes nothing.
    static void Delete(const std::string& name);

    // Notes in the folder that its account was deleted. Its databases are open for a while yet, and the
    // program may be killed before they can go.
    static void SetDeleted(const std::string& name, bool isDeleted);
    // Deletes all folders with that note.
    static void DeleteLeftOnes();
};

} // namespace Varnu
