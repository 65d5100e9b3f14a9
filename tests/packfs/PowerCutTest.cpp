/*
 * Plays power cuts on a package in memory. Each round takes the bytes before and after six
 * replacements, mixes them as a disk might have been left, opens the mixture and checks every
 * entry. What was settled before the round must be intact, and what was just written may be old,
 * new or missing, but never a blend. The next round goes on from what was found.
 */
#include "tests/packfs/Package.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>

namespace {

std::string BytesOf(IMemoryFileSystem& package) {
    return {static_cast<const char*>(package.GetResultData()), std::size_t(package.GetResultLength())};
}

// What the disk may hold: every page as it was or as it became, and of what was appended only the beginning.
std::string AfterPowerCut(std::string disk, const std::string& written, std::mt19937& dice) {
    constexpr std::size_t kPage = 4096;
    // Throws if the package has become shorter, so this relies on replacements never shrinking it.
    const std::string appended = written.substr(disk.size());
    for (std::size_t at = 0; at < disk.size(); at += kPage)
        if (dice() % 2) {
            // The last page may be short: 5000 bytes are one page of 4096 and one of 904.
            const std::size_t length = std::min(kPage, disk.size() - at);
            disk.replace(at, length, written, at, length);
        }
    // The 1 lets all of the appended bytes survive as well, and avoids a division by zero when
    // there are none.
    return disk + appended.substr(0, dice() % (appended.size() + 1));
}

TEST(PowerCutTest, LosesOnlyWhatWasJustWrittenAndMixesNothing) {
    for (int seed = 0; seed < 500; ++seed) {
        SCOPED_TRACE(seed);
        // The seed fixes every throw, so a failing trace can be played again.
        std::mt19937 dice(seed);
        PackagePointer<IMemoryFileSystem> package(CreateMemoryFileSystem());
        package->Create(1 + dice() % 5);
        std::map<std::string, std::string> kept;
        std::set<std::string> written;
        const auto replaceOne = [&] {
            const std::string name = std::string(1, 'a' + dice() % 12) + ".txt";
            // The name in front tells whose content it is, and the running number at the end makes
            // each one unique.
            const std::string content =
                name + std::string(dice() % 3000, 'x') + std::to_string(written.size());
            EXPECT_TRUE(package->QueryInterface("IFileSystem")
                            ->Replace(name.c_str(), "", content.data(), content.size()));
            written.insert(content);
            return std::pair(name, content);
        };
        for (int cut = 0; cut < 5; ++cut) {
            const std::string before = BytesOf(*package);
            std::set<std::string> unsure;
            for (int i = 0; i < 6; ++i)
                unsure.insert(replaceOne().first);
            const std::string disk = AfterPowerCut(before, BytesOf(*package), dice);
            ASSERT_TRUE(package->Open(disk.data(), int(disk.size())));
            // Either version of these may have survived, so the old content is no longer a
            // promise.
            for (const std::string& name : unsure)
                kept.erase(name);

            const auto next = replaceOne(); // comes where the last one was cut off
            kept[next.first] = next.second;
            const std::string whole = BytesOf(*package);
            ASSERT_TRUE(package->Open(whole.data(), int(whole.size())));
            IFileSystem& files = *package->QueryInterface("IFileSystem");
            for (const auto& [name, content] : kept)
                ASSERT_TRUE(Read(files, name) == content) << name;
            for (const std::string& name : unsure) {
                const std::string content = Read(files, name);
                // The name rules out the content of another entry, and the set rules out a text
                // put together from two.
                ASSERT_TRUE(content == "missing" || (content.starts_with(name) && written.contains(content)))
                    << name;
                // What was found is on the disk now, and has to outlast the later cuts.
                if (content != "missing")
                    kept[name] = content;
            }
        }
    }
}

} // namespace
