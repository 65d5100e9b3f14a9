#include "DllUIWrapper/helper/cipher/CityHash.h"

#include <gtest/gtest.h>

TEST(CityHash, GivesTheValuesThatStoredFilesAreNamedAfter) {
    const std::string digits = "0123456789abcdef";
    const std::pair<std::string, std::uint64_t> cases[] = {
        {"", 11160318154034397263u},
        {"a", 2603192927274642682u},
        {"42_1.2", 7937919748016206054u},
        {"a@b.de", 11267960147336450290u},
        {"0123456789", 12631666426400459317u},
        {digits + "0123", 8321472320692844101u},
        {digits + digits + digits, 14574325130198134027u},
        {std::string(100, 'x'), 8303281212501037101u},
    };
    for (const auto& [text, hash] : cases)
        EXPECT_EQ(Varnu::CityHash64(text), hash) << text;
}
