/*
 * Feeds a table in tests with sections of items and keeps count of what the table asks of it. A
 * test fills sections and the two hooks, hands the adapter to the table and later reads asked,
 * made and wrongType. A path with a negative row means the section's header throughout.
 */
#pragma once

#include "platform/viewkit/Table.h"
#include "platform/viewkit/Testing.h"
#include "platform/viewkit/Window.h"
#include "tests/viewkit/Helpers.h"

#include <functional>
#include <set>
#include <vector>

// Sections of items, each shown by a panel that carries its item's id as user data.
struct Lists : ZQ::UI::ITableViewAdapter {
    struct Section {
        ZQ::UI::item_id_t id;
        std::vector<ZQ::UI::item_id_t> rows;
    };
    std::vector<Section> sections;
    // A header of height 0 does not turn up among the visible cells, so tests that leave it at 0
    // see rows only.
    int rowHeight = 20, headerHeight = 0;
    std::function<int(ZQ::UI::item_id_t)> typeOf = [](auto) { return 1; };
    std::function<void(ZQ::UI::IUIObject*, ZQ::UI::index_path_t)> dress = [](auto*, auto) {};

    std::vector<ZQ::UI::index_path_t> asked; // for a view
    int made = 0;                            // views, not taken from the ones offered
    int wrongType = 0;

    int GetSectionCount() override { return static_cast<int>(sections.size()); }
    int GetRowCount(int section) override { return static_cast<int>(sections[section].rows.size()); }
    ZQ::UI::item_id_t GetItemId(ZQ::UI::index_path_t path) override {
        return path.row < 0 ? sections[path.section].id : sections[path.section].rows[path.row];
    }
    int GetItemHeight(ZQ::UI::index_path_t) override { return rowHeight; }
    int GetSectionItemHeight(int) override { return headerHeight; }
    int GetViewType(ZQ::UI::index_path_t path) override { return path.row < 0 ? 0 : typeOf(GetItemId(path)); }
    ZQ::UI::IUIObject* GetView(ZQ::UI::index_path_t path, ZQ::UI::IUIObject* reused) override {
        asked.push_back(path);
        // The state of a view holds its type plus 100, so 102 for type 2. It is compared here,
        // before SetState overwrites it below.
        wrongType += reused && reused->GetState() != GetViewType(path) + 100;
        ZQ::UI::IUIObject* const view = reused ? reused : Services().GetXmlUIService()->CreateView("row.xml");
        made += !reused;
        view->SetState(GetViewType(path) + 100);
        view->SetUserData(reinterpret_cast<void*>(GetItemId(path)));
        dress(view, path);
        return view;
    }
};
