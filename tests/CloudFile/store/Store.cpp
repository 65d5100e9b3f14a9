#include "tests/CloudFile/store/Store.h"

#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "tests/mailwire/servers/Loopback.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <iterator>
#include <random>

using Varnu::FileContentHelper;

Store::Store()
    : m_port(FreePort())
    , m_server({"/usr/bin/python3", OBJECT_STORE, m_folder.GetPath(), std::to_string(m_port), kAccessKey,
                kSecretKey}) {
    WaitForPort(m_port, "");
    WriteSettings(m_port);
    setenv("TEST_STORE_PORT", std::to_string(m_port).c_str(), 1);
}

Store& Store::Get() {
    static Store store;
    return store;
}

std::string Store::Object(const std::string& key) const {
    return FileContentHelper::Load(m_folder / ("objects/" + key));
}

void Store::Put(const std::string& key, const std::string& content) const {
    const auto path = *this / ("objects/" + key);
    create_directories(path.parent_path());
    std::ofstream(path) << content;
}

void Store::SetFault(const std::string& stepAndWord) const {
    FileContentHelper::Save(m_folder / "fault", stepAndWord);
}

std::vector<std::string> Store::Steps() const {
    std::ifstream log(m_folder / "log");
    return {std::istream_iterator<std::string>(log), {}};
}

int Store::Count(const std::string& step) const {
    return int(std::ranges::count(Steps(), step));
}

void Store::Reset() const {
    remove(*this / "log");
    remove(*this / "fault");
}

std::string MakeRandomFile(const std::filesystem::path& path, std::size_t size, unsigned seed) {
    std::string content(size, '\0');
    std::mt19937_64 random(seed);
    for (std::size_t at = 0; at < size; at += 8) {
        const std::uint64_t bytes = random();
        std::memcpy(&content[at], &bytes, std::min<std::size_t>(8, size - at));
    }
    std::ofstream(path) << content;
    return content;
}

std::string Fetch(const std::string& url) {
    return RunCommand({"curl", "-sSfg", "--noproxy", "*", url});
}
