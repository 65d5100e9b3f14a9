#pragma once

#include "platform/viewkit/Table.h"

constexpr int kRows = 100'000;

// Rows of 60 pixels in two kinds. A file of its own, so that the compiler can't see through the calls.
struct Rows : ZQ::UI::ITableViewAdapter {
    int made = 0, asked = 0;

    int GetSectionCount() override;
    int GetRowCount(int section) override;
    ZQ::UI::item_id_t GetItemId(ZQ::UI::index_path_t path) override;
    int GetItemHeight(ZQ::UI::index_path_t path) override;
    int GetSectionItemHeight(int section) override;
    int GetViewType(ZQ::UI::index_path_t path) override;
    ZQ::UI::IUIObject* GetView(ZQ::UI::index_path_t path, ZQ::UI::IUIObject* reused) override;
};
