#pragma once

#include <string>

// Opens a plug-in library, whose components register themselves meanwhile. The library stays open until the
// process ends, because its threads and objects may live as long.
class CDllLoader {
public:
    explicit CDllLoader(const std::string& path);
    bool IsLoaded() const { return m_handle != nullptr; }

private:
    void* m_handle;
};
