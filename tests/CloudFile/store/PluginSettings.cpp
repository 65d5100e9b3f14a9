#include "tests/CloudFile/store/Store.h"

// As the plug-in is loaded.
[[maybe_unused]] static const bool written =
    (Store::WriteSettings(std::atoi(std::getenv("TEST_STORE_PORT"))), true);
