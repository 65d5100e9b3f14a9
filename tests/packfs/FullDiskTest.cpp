#include "tests/packfs/Package.h"

#include <gmock/gmock.h>

#include <csignal>
#include <sys/resource.h>

using testing::ElementsAre;
using testing::Pair;

namespace {

// While it lives, no file grows beyond this size.
class FullDisk {
public:
    explicit FullDisk(rlim_t size) {
        getrlimit(RLIMIT_FSIZE, &m_before);
        const rlimit limit{size, m_before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &m_before);
        std::signal(SIGXFSZ, m_handler);
    }

private:
    rlimit m_before;
    void (*const m_handler)(int) = std::signal(SIGXFSZ, SIG_IGN);
};

// The disk fills up at every byte of the change in turn. With one slot in a block, adding needs a new block.
TEST(FullDiskTest, FailedChangeLeavesThePackageAsItWas) {
    const std::string content(40, 'n');
    for (const char* name : {"old.txt", "new.txt"}) {
        for (rlim_t room = 0;; ++room) {
            bool written = false;
            Package package("full.fs");
            ASSERT_TRUE(package.Create(1));
            ASSERT_TRUE(Add(*package, "old.txt", "old"));
            {
                const FullDisk disk(std::filesystem::file_size(package.path) + room);
                written = package->Replace(name, "", content.data(), content.size());
            }
            ASSERT_TRUE(written ? room > content.size() : room < 199);
            ASSERT_EQ(Read(*package, name) == content, written);
            ASSERT_TRUE(package.Open());
            if (written) {
                EXPECT_EQ(Read(*package, name), content);
                EXPECT_EQ(ReadAll(*package).count(name), 1u);
                break;
            }
            ASSERT_THAT(ReadAll(*package), ElementsAre(Pair("old.txt", "old"))) << name << room;
        }
    }
}

} // namespace
