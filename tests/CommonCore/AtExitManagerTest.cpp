/*
 * Checks that callbacks and lazily made instances are disposed of when the CAtExitManager in force
 * goes out of scope, the last one first. Callbacks registered while no manager exists are not run.
 */
#include "DllUIWrapper/helper/LazyInstance.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

using Varnu::CAtExitManager;

namespace {

std::string deleted;

// Each letter makes a class of its own with its own instance and failure count. The constructor
// throws until failures is used up.
template <char name>
struct Lazy : Varnu::CLazyInstanceT<Lazy<name>> {
    Lazy() {
        if (failures > 0) {
            --failures;
            throw std::runtime_error("not yet");
        }
    }
    ~Lazy() override { deleted += name; }
    static inline int failures = 0;
};

TEST(AtExitManager, RunsCallbacksLastFirstAlsoThoseThatCallbacksAdd) {
    std::string ran;
    CAtExitManager::RegisterCallback([&] { ran += "early"; });
    {
        CAtExitManager manager;
        CAtExitManager::RegisterCallback([&] { ran += 'A'; });
        // Adds a callback while the others are already running and then throws; neither may stop
        // the rest.
        CAtExitManager::RegisterCallback([&] {
            ran += 'B';
            CAtExitManager::RegisterCallback([&] { ran += 'D'; });
            throw std::runtime_error("ends here");
        });
        CAtExitManager::RegisterCallback({});
        CAtExitManager::RegisterCallback([&] { ran += 'C'; });
    }
    CAtExitManager::RegisterCallback([&] { ran += "late"; });
    // C was added last and runs first, the empty callback is skipped, then B adds D, which runs
    // before the older A.
    EXPECT_EQ(ran, "CBDA");
}

TEST(LazyInstance, GoesWithTheManagerInReverseOrder) {
    {
        CAtExitManager manager;
        Lazy<'X'>::failures = 1;
        EXPECT_THROW(Lazy<'X'>::GetInstancePtr(), std::runtime_error);
        // The failed attempt left nothing behind, so this call constructs the instance, and both
        // functions return the same one.
        EXPECT_EQ(Lazy<'X'>::GetInstancePtr(), Lazy<'X'>::GetInstance());
        Lazy<'Y'>::GetInstance();
        EXPECT_EQ(deleted, "");
    }
    // X was finished before Y and is therefore deleted after it.
    EXPECT_EQ(deleted, "YX");
}

} // namespace
