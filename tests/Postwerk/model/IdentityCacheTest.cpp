/*
 * Checks that a cache limited to ten objects forgets those nobody else holds, yet keeps giving the
 * same object for a key as long as someone holds it.
 */
#include "Postwerk/email/model/IdentityCache.h"

#include <boost/make_shared.hpp>
#include <gtest/gtest.h>

#include <numeric>

namespace Varnu::PluginNS {
namespace {

TEST(IdentityCache, LetsGoOfWhatNobodyHoldsBeyondItsLimit) {
    CIdentityCacheT<int, int> cache(10);
    const auto add = [&](int key) {
        return cache.FindOrAdd(key, [&] { return boost::make_shared<int>(key); });
    };
    std::vector<boost::shared_ptr<int>> held;
    for (int key = 0; key < 1000; ++key)
        if (const auto object = add(key); key % 100 == 0)
            held.push_back(object);

    std::vector<int> keys(1000);
    std::iota(keys.begin(), keys.end(), 0);
    // Ten of the thousand objects are held (keys 0, 100 and so on to 900), so at most twenty may
    // still be found.
    EXPECT_LE(cache.FindAll(keys).size(), 2 * held.size());
    for (const auto& object : held)
        EXPECT_EQ(add(*object), object);
}

TEST(IdentityCache, LetsGoOfThousandsSoonAfterTheyWereUsedAtOnce) {
    CIdentityCacheT<int, int> cache(10, std::chrono::seconds(0));
    const auto add = [&](int key) {
        return cache.FindOrAdd(key, [&] { return boost::make_shared<int>(key); });
    };
    std::vector<int> keys(1000);
    std::iota(keys.begin(), keys.end(), 0);
    std::vector<boost::shared_ptr<int>> held;
    std::ranges::transform(keys, std::back_inserter(held), add);
    EXPECT_EQ(cache.FindAll(keys), held);

    held.clear();
    // One more addition after the references are gone has to be enough for the first thousand to
    // vanish; key 1000 is not among those looked up.
    add(1000);
    EXPECT_TRUE(cache.FindAll(keys).empty());
}

} // namespace
} // namespace Varnu::PluginNS
