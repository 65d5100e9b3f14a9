#pragma once

#include "DllUIWrapper/helper/SystemSettings.h"
#include "tests/mailwire/servers/Command.h"
#include "tests/mailwire/servers/ServerFolder.h"

#include <filesystem>

// The store of object_store.py, which the settings of this program name from now on.
class Store {
public:
    static constexpr const char* kAccessKey = "0123456789abcdef0123456789abcdef";
    static constexpr const char* kSecretKey = "fedcba9876543210fedcba9876543210";

    static void WriteSettings(int port) {
        using Varnu::CSystemSettings;
        CSystemSettings::Set("cloudFileHost", "127.0.0.1");
        CSystemSettings::Set("cloudRegionHost", "127.0.0.1");
        CSystemSettings::Set("cloudPort", port);
        CSystemSettings::Set("cloudAccessKey", kAccessKey);
        CSystemSettings::Set("cloudSecretKey", kSecretKey);
    }
    // The one of this test program; programs that it starts, and the tests' plug-in, find its port in
    // $TEST_STORE_PORT.
    static Store& Get();

    int GetPort() const { return m_port; }
    std::filesystem::path operator/(const std::string& name) const { return m_folder / name; }
    std::string Object(const std::string& key) const; // empty when it isn't there
    void Put(const std::string& key, const std::string& content) const;

    // "part2 stall". The words are refuse, stall, cut, login, "say" with a whole reply, and for the step
    // "list" also late. An empty text mends it.
    void SetFault(const std::string& stepAndWord) const;
    // The steps of the requests since the last Reset, which also mends the fault.
    std::vector<std::string> Steps() const;
    int Count(const std::string& step) const;
    void Reset() const;

private:
    Store();

    const ServerFolder m_folder;
    const int m_port;
    const Process m_server;
};

// Writes a file with bytes that the seed decides, and gives them.
std::string MakeRandomFile(const std::filesystem::path& path, std::size_t size, unsigned seed = 1);
// What curl gets there; throws unless the status is 200.
std::string Fetch(const std::string& url);
