/*
 * Keeps the selected rows sorted and without duplicates, so that Contains can search by halves.
 * The changing methods hand a new list to Set, which filters it, and then put back the anchor and
 * the moving end that Set has overwritten.
 */
#include "platform/viewkit/table/TableSelection.h"

#include <algorithm>

namespace Viewkit {

bool TableSelection::Contains(index_path_t path) const {
    return std::ranges::binary_search(m_paths, path);
}

void TableSelection::Set(const TableModel& model, std::vector<index_path_t> paths) {
    std::erase_if(paths, [&](index_path_t path) { return path.row < 0 || !model.Has(path); });
    if (!multiple && paths.size() > 1)
        paths.resize(1);
    // Taken before the sorting: given (0, 5) and (0, 2), the anchor is (0, 2), the last one handed
    // in.
    m_anchor = m_moving = paths.empty() ? index_path_t() : paths.back();
    std::ranges::sort(paths);
    paths.erase(std::ranges::unique(paths).begin(), paths.end());
    m_paths = std::move(paths);
}

void TableSelection::Toggle(const TableModel& model, index_path_t path) {
    std::vector<index_path_t> paths = m_paths;
    if (std::erase(paths, path) == 0)
        paths.push_back(path);
    Set(model, std::move(paths));
    m_anchor = m_moving = path;
}

void TableSelection::ExtendTo(const TableModel& model, index_path_t path) {
    // Without an anchor the range is that one row.
    const index_path_t anchor = m_anchor.row < 0 ? path : m_anchor;
    std::vector<index_path_t> paths;
    for (index_path_t step = std::min(anchor, path); step.row >= 0 && step <= std::max(anchor, path);
         step = model.Below(step))
        paths.push_back(step);
    Set(model, std::move(paths));
    m_anchor = anchor;
    m_moving = path;
}

void TableSelection::Follow(const TableModel& model, const TableModel& former) {
    // Asked before Set overwrites both ends.
    const auto ends = model.Follow(former, {m_anchor, m_moving});
    Set(model, model.Follow(former, m_paths));
    m_anchor = ends[0];
    m_moving = ends[1];
}

} // namespace Viewkit
