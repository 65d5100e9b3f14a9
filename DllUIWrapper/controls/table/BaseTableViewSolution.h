#pragma once

#include "DllUIWrapper/controls/table/LoadingCellView.h"
#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/platform/UILoop.h"

#include <boost/shared_ptr.hpp>

#include <utility>
#include <vector>

namespace Varnu {

// A table with one row for each item and, while there are more items than it was given, a loading row behind
// them. List derives from this and has LoadNextPage(), which is called when the loading row comes into sight
// and ends in SetListData. Cell is a CBaseControlCellT with SetData(const boost::shared_ptr<Item>&) and a
// static GetHeight(). UI thread.
template <class List, class Item, class Cell>
class CBaseTableViewSolution : public ZQ::UI::ITableViewAdapter {
public:
    using ItemList = std::vector<boost::shared_ptr<Item>>;

    // Fills this table from now on, which runs List::OnAttach.
    void Attach(ZQ::UI::IUIObject* table) {
        m_table.Attach(table);
        m_table.SetAdapter(this);
        static_cast<List*>(this)->OnAttach();
    }
    void OnAttach() {}

    // All items, also those that were there before.
    void SetListData(ItemList items, bool hasMore) {
        ++m_generation;
        m_items = std::move(items);
        m_hasMore = hasMore;
        m_table.NotifyDataSetChanged();
    }

    int GetSectionCount() override { return m_hasMore ? 2 : 1; }
    int GetRowCount(int section) override {
        return section == kItems ? int(m_items.size()) : section == kLoading ? 1 : 0;
    }
    ZQ::UI::item_id_t GetItemId(ZQ::UI::index_path_t path) override {
        if (path.row < 0)
            return path.section;
        if (path.section == kItems)
            return reinterpret_cast<ZQ::UI::item_id_t>(m_items[path.row].get());
        // Each page has a loading row of its own: the table would follow one that stays to the new end.
        return path.section == kLoading ? 3 + 2 * m_generation : 0;
    }
    ZQ::UI::IUIObject* GetView(ZQ::UI::index_path_t path, ZQ::UI::IUIObject* reused) override {
        if (path.section == kItems) {
            Cell* const cell = Cell::HandleView(reused);
            cell->SetData(m_items[path.row]);
            return cell->GetControl();
        }
        if (path.section != kLoading)
            return nullptr;
        if (m_hasMore)
            __PostNextPage();
        return UI::CLoadingCellView::HandleView(reused)->GetControl();
    }
    int GetItemHeight(ZQ::UI::index_path_t path) override {
        return path.section == kItems     ? Cell::GetHeight()
               : path.section == kLoading ? UI::CLoadingCellView::GetHeight()
                                          : 0;
    }
    int GetViewType(ZQ::UI::index_path_t path) override {
        return path.row < 0 ? 0 : path.section == kItems ? 1 : 2;
    }
    int GetSectionItemHeight(int) override { return 0; }

protected:
    UI::CTableViewWrapper m_table;
    ItemList m_items;
    bool m_hasMore = true;

private:
    enum Section { kItems, kLoading };

    // Not at once, as the table is asking for its rows. A list that was replaced meanwhile asks for itself.
    void __PostNextPage() {
        UILoop::Post(m_life.Guard(boost::function<void()>([this, generation = m_generation] {
            if (generation == m_generation && m_hasMore)
                static_cast<List*>(this)->LoadNextPage();
        })));
    }

    int m_generation = 0; // counts the replacements of the list
    CLifeToken m_life;
};

} // namespace Varnu
