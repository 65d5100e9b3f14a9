#pragma once

#include <filesystem>

// Inserts the rows of a mail database into a new file with SQLite alone: the same tables, indexes and
// settings, a transaction for each 1,000 mails. Gives the seconds that the inserting takes.
double InsertSameRows(const std::filesystem::path& database);
