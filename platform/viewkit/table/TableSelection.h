#pragma once

#include "platform/viewkit/table/TableModel.h"

namespace Viewkit {

// The selected rows of a table. Headers are never selected.
class TableSelection {
public:
    bool multiple = true;

    const std::vector<index_path_t>& Paths() const { return m_paths; } // in row order
    bool Contains(index_path_t path) const;

    void Set(const TableModel& model, std::vector<index_path_t> paths); // what is no row is left out
    void Toggle(const TableModel& model, index_path_t path);
    void ExtendTo(const TableModel& model, index_path_t path); // everything from the row picked before
    void Follow(const TableModel& model, const TableModel& former);

    index_path_t Last() const { return m_paths.empty() ? index_path_t() : m_paths.back(); }
    index_path_t Moving() const { return m_moving; } // the end that ExtendTo has moved

private:
    std::vector<index_path_t> m_paths;
    index_path_t m_anchor, m_moving;
};

} // namespace Viewkit
