#pragma once

#include <filesystem>
#include <string>
#include <vector>

// An account's database file, seen from outside the program.
class Tables {
public:
    using Rows = std::vector<std::string>; // columns are joined by "|"

    explicit Tables(const std::filesystem::path& accountFolder, const std::string& name = "emails.db");

    const std::filesystem::path& GetFile() const { return m_file; }
    Rows operator()(const std::string& sql) const;
    // Whatever the mail store derives equals a fresh count.
    void ExpectConsistent() const;

private:
    std::filesystem::path m_file;
};
