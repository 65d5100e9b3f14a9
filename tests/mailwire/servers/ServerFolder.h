#pragma once

#include <string>

// Where cmake/setup unpacks the servers that must not be installed.
inline constexpr char kUnpackedServers[] = "/opt/zorvan-test-servers";

// A short temporary folder that the servers' own users may enter, removed with this object.
class ServerFolder {
public:
    ServerFolder();
    ~ServerFolder();
    ServerFolder(const ServerFolder&) = delete;
    ServerFolder& operator=(const ServerFolder&) = delete;

    std::string operator/(const std::string& name) const { return m_path + "/" + name; }
    const std::string& GetPath() const { return m_path; }
    void Write(const std::string& name, const std::string& content) const;
    void MakeFolder(const std::string& name, const char* owner = "root") const;

private:
    std::string m_path;
};
