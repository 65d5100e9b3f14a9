#pragma once

#include <functional>
#include <string>
#include <thread>

// Keeps a second program away from a data folder: both would send, and write the same files.
class CSingleInstance {
public:
    // Called on a thread of its own when the program is started once more. False while the program ends.
    using raise_t = std::function<bool()>;

    CSingleInstance() = default;
    CSingleInstance(const CSingleInstance&) = delete;
    ~CSingleInstance();

    // False when another program uses the folder, which has then been asked to come to the front. Waits for
    // one that is just starting or ending. A folder that can't be opened is nobody's.
    bool Claim(const std::string& folder, const raise_t& raise);

private:
    void __Listen(const raise_t& raise);

    int m_folder = -1; // locked
    int m_listener = -1;
    std::thread m_thread;
};
