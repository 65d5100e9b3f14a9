/*
 * Compares reading 10,000 small contents from one package with reading them from separate files.
 * Contents writes both forms from the same bytes before the timed loop starts, and its destructor
 * removes them. Both sides build the names with Name, so that they ask for the same entries in the
 * same order.
 */
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/FileSystemWrapper.h"

#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>
#include <random>
#include <stdexcept>
#include <string>

// Opening a package and reading each of its entries, beside reading the same contents from as many plain
// files. The argument is the length of each content.
namespace {

constexpr int kEntries = 10000;

std::string Name(int i) {
    return "pages/entry" + std::to_string(i) + ".html";
}

struct Contents {
    explicit Contents(std::size_t length) : folder(std::filesystem::temp_directory_path() / "packfs_bench") {
        // Clears what a broken run may have left, so that the package starts empty.
        std::filesystem::remove_all(folder);
        std::filesystem::create_directories(folder / "pages");
        CFileSystemWrapper package;
        package.Create((folder / "package.fs").wstring());
        // Has the default seed, so each run gets the same bytes. Being random, they leave a
        // compressor next to nothing to gain.
        std::minstd_rand random;
        for (int i = 0; i < kEntries; ++i) {
            std::string content(length, '\0');
            for (char& byte : content)
                byte = static_cast<char>(random());
            if (!package.Write(Name(i), "", content.data(), static_cast<int>(length)) ||
                !(std::ofstream(folder / Name(i), std::ios::binary) << content))
                throw std::runtime_error("can't write below " + folder.string());
        }
    }
    ~Contents() { std::filesystem::remove_all(folder); }
    std::filesystem::path folder;
};

void ReadPackage(benchmark::State& state) {
    const Contents contents(state.range(0));
    for (auto _ : state) {
        // Opened anew in each pass, so the time includes opening.
        CFileSystemWrapper package;
        package.Open((contents.folder / "package.fs").wstring(), true);
        for (int i = 0; i < kEntries; ++i) {
            std::string content;
            // The length is checked as well, so an entry cut short doesn't pass as a fast read.
            // The error marks the run as failed but doesn't leave this inner loop.
            if (!package.Read(Name(i), content) || content.size() != static_cast<std::size_t>(state.range(0)))
                state.SkipWithError("an entry is missing");
        }
    }
}

void ReadPlainFiles(benchmark::State& state) {
    const Contents contents(state.range(0));
    for (auto _ : state)
        for (int i = 0; i < kEntries; ++i)
            if (Varnu::FileContentHelper::Load((contents.folder / Name(i)).string()).size() !=
                static_cast<std::size_t>(state.range(0)))
                state.SkipWithError("a file is missing");
}

// The longest contents come to 500 MB in each form, so about 1 GB must fit into the temporary
// folder.
BENCHMARK(ReadPackage)->Arg(500)->Arg(5000)->Arg(50000)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadPlainFiles)->Arg(500)->Arg(5000)->Arg(50000)->Unit(benchmark::kMillisecond);

} // namespace
