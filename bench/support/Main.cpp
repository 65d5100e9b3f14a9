// Runs benchmarks that are registered and run inside tests, in a home folder of their own.
#include <benchmark/benchmark.h>
#include <gtest/gtest.h>

#include <filesystem>

int main(int argc, char** argv) {
    std::string home = std::filesystem::temp_directory_path() / "mail_bench.XXXXXX";
    if (!mkdtemp(home.data()))
        return 1;
    setenv("HOME", home.c_str(), 1);
    unsetenv("XDG_DATA_HOME");
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    benchmark::Initialize(&argc, argv);
    testing::InitGoogleTest(&argc, argv);
    const int result = RUN_ALL_TESTS();
    std::filesystem::remove_all(home);
    return result;
}
