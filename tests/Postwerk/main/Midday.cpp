#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>
#include <string>

namespace {

// The lists group mail by its day, so the tests run in the zone where it is midday: no day ends between
// their mails, or while they look.
class Midday : public testing::Environment {
    void SetUp() override {
        const int hoursWest = int(std::time(nullptr) / 3600 % 24) - 12;
        setenv("TZ", ("MID" + std::to_string(hoursWest)).c_str(), 1);
        tzset();
    }
};

[[maybe_unused]] const auto* const g_midday = testing::AddGlobalTestEnvironment(new Midday);

} // namespace
