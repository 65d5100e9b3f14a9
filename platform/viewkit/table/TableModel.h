#pragma once

#include "platform/viewkit/Table.h"

#include <optional>
#include <set>
#include <vector>

namespace Viewkit {

using ZQ::UI::index_path_t;
using ZQ::UI::item_id_t;

// The copy of an adapter's sections and rows that a table works with between two reloads, and where each item
// lies. Only Read asks the adapter.
class TableModel {
public:
    struct Item {
        index_path_t path;
        item_id_t id = 0;
        int type = 0;
        int top = 0, height = 0;
    };

    static TableModel Read(ZQ::UI::ITableViewAdapter& adapter, const std::set<item_id_t>& foldedHeaders);

    int Height() const;
    bool Has(index_path_t path) const;
    Item At(index_path_t path) const; // for a path that there is
    bool IsFolded(int section) const { return m_sections[section].folded; }
    void SetFolded(int section, bool folded);

    index_path_t PathAt(int y) const; // (-1, -1) outside the items
    std::vector<Item> Between(int top, int bottom) const;

    // The row that a step up or down leads to; headers and folded rows are passed over. (-1, -1) at the end.
    // The step down from (-1, -1) leads to the first row.
    index_path_t Below(index_path_t path) const;
    index_path_t Above(index_path_t path) const;

    index_path_t LastRow() const;
    // The farthest row within that many pixels, up when negative, but one step at least.
    index_path_t Within(index_path_t from, int distance) const;

    // Where the items of a former copy are now: the same place if it still has the id, else the first row
    // with it, else (-1, -1).
    std::vector<index_path_t> Follow(const TableModel& former, const std::vector<index_path_t>& paths) const;
    // How far down most of the rows have moved that lay between these heights in a former copy.
    int ShiftOf(const TableModel& former, int top, int bottom) const;
    // Where rows begin that have come right above a section's first row, as new mail does. Only those first
    // rows count that lay between these heights in a former copy.
    std::optional<int> TopOfNews(const TableModel& former, int top, int bottom) const;

private:
    struct Row {
        item_id_t id;
        int top; // below the header
        int type;
    };
    struct Section {
        item_id_t id = 0;
        int type = 0, headerHeight = 0;
        int top = 0, rowsHeight = 0;
        std::size_t firstRow = 0;
        int rowCount = 0;
        bool folded = false;

        int Height() const { return headerHeight + (folded ? 0 : rowsHeight); }
    };

    void Place(std::size_t fromSection);
    index_path_t FindHeader(item_id_t id) const;

    std::vector<Section> m_sections;
    std::vector<Row> m_rows;
};

} // namespace Viewkit
