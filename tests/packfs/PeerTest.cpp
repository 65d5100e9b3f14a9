/*
 * Holds the C++ implementation of the package format against one in Python, in both directions:
 * what one writes, the other must read, after deletes and a rebuild too. The entries travel
 * between the two as JSON, with their contents in hex.
 */
#include "platform/json11/ParseOrNull.h"
#include "tests/packfs/Package.h"
#include "tests/support/OutputOf.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>

using json11::Json;

namespace {

// Runs the second implementation of the format on a package.
std::string Peer(const std::string& mode, const Package& package, const std::string& rest) {
    const char* data = std::getenv("TEST_DATA");
    // The quotes keep paths with spaces whole. The rest stays outside of them, so that it can
    // carry a redirection such as "4 < theirs.json".
    const std::string command = std::string("python3 '") + (data ? data : "tests/data") +
                                "/packfs/package.py' " + mode + " '" + package.path + "' " + rest;
    return OutputOf(command);
}

std::string Hex(const std::string& bytes) {
    std::string hex;
    // As a signed char, 0x89 would widen to ffffff89, and the buffer of three would keep "ff" of
    // it.
    for (const unsigned char byte : bytes) {
        char two[3];
        std::snprintf(two, sizeof two, "%02x", byte);
        hex += two;
    }
    return hex;
}

Json Entry(const std::string& name, const std::string& content) {
    // The contents go as hex because bytes such as 0x89 are not valid UTF-8 by themselves. The tab
    // and the quotes in "ext" have to survive the escaping.
    return Json::object{{"name", name}, {"meta", "m"}, {"ext", "\t\"" + name + "\""}, {"hex", Hex(content)}};
}

// Names with and without compression, with characters that JSON escapes and that it doesn't.
std::map<std::string, std::string> Contents() {
    std::map<std::string, std::string> all{{"index.html", "<p>"},
                                           {"README", std::string(5000, 'r')},
                                           {"a/\\\"\x01/中文.png", "\x89PNG"},
                                           {"empty", ""}};
    // 0.bin is empty, and 8.bin is 24000 times the byte 248. With the four above that makes 13
    // entries.
    for (int i = 0; i < 9; ++i)
        all[std::to_string(i) + ".bin"] = std::string(i * 3000, static_cast<char>(i * 31));
    return all;
}

TEST(PeerTest, ReadsWhatWeWroteAfterDeletesAndRebuildsToo) {
    Package package("ours.fs");
    ASSERT_TRUE(package.Create(3));
    Json::object expected;
    const auto contents = Contents();
    // Captures the expected entries by reference, so each call compares with what they are by
    // then.
    const auto check = [&](std::size_t blocks, bool dead) {
        const Json read = json11::ParseOrNull(Peer("read", package, ""));
        Json::object entries;
        for (const Json& entry : read["entries"].array_items())
            entries[entry["name"].string_value()] = entry;
        EXPECT_EQ(Json(entries), Json(expected));
        EXPECT_EQ(read["blocks"].array_items().size(), blocks);
        EXPECT_EQ(read["dead"].int_value() > 0, dead);
    };
    for (const auto& [name, content] : contents) {
        expected[name] = Entry(name, content);
        const std::string ext = expected[name]["ext"].string_value();
        ASSERT_TRUE(package->AddOrReplaceEx(name.c_str(), "m", ext.c_str(), content.data(), content.size()));
    }
    // The numbers fit Create(3) as three entries to a block: 13 entries need 5 blocks.
    check(5, false);
    for (const char* name : {"index.html", "README", "0.bin", "3.bin", "5.bin", "8.bin", "empty"}) {
        ASSERT_TRUE(package->Delete(name));
        expected.erase(name);
    }
    // Deleting seven only marks them dead and frees no block. The rebuild then brings the six that
    // are left into 2.
    check(5, true);
    package->Rebuild();
    check(2, false);
}

TEST(PeerTest, WritesWhatWeReadDeleteAndRebuild) {
    Package package("theirs.fs");
    Json::array entries;
    auto contents = Contents();
    for (const auto& [name, content] : contents)
        entries.push_back(Entry(name, content));
    // The stream is a temporary and closes at the end of this statement, so the file is complete
    // before Python reads it.
    std::ofstream("theirs.json") << Json(entries).dump();
    Peer("write", package, "4 < theirs.json");

    ASSERT_TRUE(package.Open());
    const auto expected = [&] {
        return std::multimap<std::string, std::string>(contents.begin(), contents.end());
    };
    EXPECT_EQ(ReadAll(*package), expected());
    ASSERT_TRUE(package->Delete("README"));
    contents.erase("README");
    package->Rebuild();
    ASSERT_TRUE(Add(*package, "added.txt", "ours"));
    contents["added.txt"] = "ours";
    EXPECT_EQ(ReadAll(*package), expected());
    EXPECT_EQ(json11::ParseOrNull(Peer("read", package, ""))["entries"].array_items().size(),
              contents.size());
}

} // namespace
