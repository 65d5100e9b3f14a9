#pragma once

#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "kernel/Extcore.h"
#include "platform/viewkit/Testing.h"
#include "tests/CloudFile/store/Store.h"

// A store that works, with the plug-in loaded and the settings filled.
inline const Store& UseCloud() {
    const Store& store = Store::Get();
    [[maybe_unused]] static const bool loaded = GetExtcore()->LoadPlugin(
        Varnu::CGlobalPathManager::GetResFolderFile("../tests/test_skyshelf.dylib").c_str());
    Store::WriteSettings(store.GetPort());
    store.Reset();
    ZQ::Testing::TakeMessages();
    return store;
}
