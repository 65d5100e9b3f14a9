#pragma once

#include <functional>
#include <list>
#include <map>
#include <string>

namespace Mailwire {

// Lets those that synchronise the same folder take turns. Belongs to one thread.
class Turns {
public:
    // True when it is this one's turn. Otherwise `whenFree` is called once it may ask again.
    bool Take(const std::string& folder, const void* who, std::function<void()> whenFree);
    void GiveBack(const std::string& folder, const void* who);

private:
    struct Folder {
        const void* holder = nullptr;
        std::list<std::function<void()>> waiting;
    };

    std::map<std::string, Folder> m_folders;
};

} // namespace Mailwire
