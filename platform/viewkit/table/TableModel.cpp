/*
 * Keeps a copy of a table's ids, types and heights and answers from it what lies where. Rows of
 * all sections stand in one array, with tops counted from the start of their section's rows, so
 * folding moves only the tops of later sections. Between finds items by binary search over these
 * tops, while Below and Above walk the rows that are not folded. Follow, ShiftOf and TopOfNews
 * compare the model with a former one to find out what a reload has moved.
 */
#include "platform/viewkit/table/TableModel.h"

#include <algorithm>
#include <climits>
#include <ranges>
#include <unordered_map>

namespace Viewkit {

TableModel TableModel::Read(ZQ::UI::ITableViewAdapter& adapter, const std::set<item_id_t>& foldedHeaders) {
    TableModel model;
    model.m_sections.resize(std::max(0, adapter.GetSectionCount()));
    std::size_t rows = 0;
    // Counts first, so that the row array is allocated once; the second pass relies on these
    // counts. Negative counts and heights are taken as 0.
    for (int s = 0; Section & section : model.m_sections) {
        section.firstRow = rows;
        section.rowCount = std::max(0, adapter.GetRowCount(s++));
        rows += section.rowCount;
    }
    model.m_rows.reserve(rows);
    for (int s = 0; Section & section : model.m_sections) {
        section.id = adapter.GetItemId({s, -1});
        section.type = adapter.GetViewType({s, -1});
        section.headerHeight = std::max(0, adapter.GetSectionItemHeight(s));
        section.folded = foldedHeaders.contains(section.id);
        // Rows of folded sections are read too, so unfolding needs no adapter. Heights of 40, 0
        // and 60 give tops of 0, 40 and 40 and a rowsHeight of 100.
        for (int r = 0; r < section.rowCount; ++r) {
            const index_path_t path{s, r};
            const item_id_t id = adapter.GetItemId(path);
            const int type = adapter.GetViewType(path);
            model.m_rows.push_back({id, section.rowsHeight, type});
            section.rowsHeight += std::max(0, adapter.GetItemHeight(path));
        }
        ++s;
    }
    model.Place(0);
    return model;
}

void TableModel::Place(std::size_t fromSection) {
    // Each top builds on the one before, so those before fromSection must be right already.
    for (std::size_t s = fromSection; s < m_sections.size(); ++s)
        m_sections[s].top = s == 0 ? 0 : m_sections[s - 1].top + m_sections[s - 1].Height();
}

int TableModel::Height() const {
    return m_sections.empty() ? 0 : m_sections.back().top + m_sections.back().Height();
}

bool TableModel::Has(index_path_t path) const {
    // Row -1 is the section's header and counts as present.
    return path.section >= 0 && path.section < std::ssize(m_sections) && path.row >= -1 &&
           path.row < m_sections[path.section].rowCount;
}

TableModel::Item TableModel::At(index_path_t path) const {
    const Section& section = m_sections[path.section];
    if (path.row < 0)
        return {path, section.id, section.type, section.top, section.headerHeight};
    const Row& row = m_rows[section.firstRow + path.row];
    // A height is the distance to the next top: tops 0, 40, 40 with a rowsHeight of 100 give 40, 0
    // and 60. The last row must not look further, as tops begin again at 0 in the next section.
    // The path must be one that Has accepts.
    const int end = path.row + 1 < section.rowCount ? (&row)[1].top : section.rowsHeight;
    return {path, row.id, row.type, section.top + section.headerHeight + row.top, end - row.top};
}

void TableModel::SetFolded(int section, bool folded) {
    m_sections[section].folded = folded;
    // Folding leaves the section's own top where it is.
    Place(section + 1);
}

index_path_t TableModel::PathAt(int y) const {
    // A strip one high meets at most one item, as those without height are left out; outside the
    // content the path is empty.
    const std::vector<Item> items = Between(y, y + 1);
    return items.empty() ? index_path_t() : items.front().path;
}

std::vector<TableModel::Item> TableModel::Between(int top, int bottom) const {
    std::vector<Item> items;
    const auto add = [&](index_path_t path) {
        if (const Item item = At(path); item.height > 0 && item.top < bottom && item.top + item.height > top)
            items.push_back(item);
    };
    // The last section that begins at or above the top, then on until the bottom.
    auto section = std::ranges::upper_bound(m_sections, top, {}, &Section::top);
    if (section != m_sections.begin())
        --section;
    for (; section != m_sections.end() && section->top < bottom; ++section) {
        const int number = static_cast<int>(section - m_sections.begin());
        add({number, -1});
        if (section->folded)
            continue;
        const auto first = m_rows.begin() + section->firstRow, end = first + section->rowCount;
        const int origin = section->top + section->headerHeight;
        // With tops 0, 40, 40 and a search for 40, upper_bound ends behind the third row and the
        // step back lands on it, past the one without height. While the header is in sight the
        // value may be negative, and the walk begins at the first row.
        auto row = std::ranges::upper_bound(first, end, top - origin, {}, &Row::top);
        if (row != first)
            --row;
        for (; row != end && origin + row->top < bottom; ++row)
            add({number, static_cast<int>(row - first)});
    }
    return items;
}

index_path_t TableModel::Below(index_path_t path) const {
    for (int s = std::max(0, path.section); s < std::ssize(m_sections); ++s) {
        // A header has row -1, so its first row comes next. Folded and empty sections are passed
        // over, and beyond the last row the path is empty.
        const int row = s == path.section ? path.row + 1 : 0;
        if (!m_sections[s].folded && row < m_sections[s].rowCount)
            return {s, row};
    }
    return {};
}

index_path_t TableModel::Above(index_path_t path) const {
    for (int s = path.section; s >= 0; --s) {
        // From row 0 or a header this is negative, and the search goes on at the last row of the
        // section before.
        const int row = (s == path.section ? path.row : m_sections[s].rowCount) - 1;
        if (!m_sections[s].folded && row >= 0)
            return {s, row};
    }
    return {};
}

index_path_t TableModel::LastRow() const {
    // Starts one behind the last row, a path that Above takes but At must not be given.
    return m_sections.empty() ? index_path_t()
                              : Above({static_cast<int>(m_sections.size()) - 1, m_sections.back().rowCount});
}

index_path_t TableModel::Within(index_path_t from, int distance) const {
    const auto step = [&](index_path_t path) { return distance < 0 ? Above(path) : Below(path); };
    const auto near = [&](index_path_t path) {
        return path.row >= 0 && std::abs(At(path).top - At(from).top) <= std::abs(distance);
    };
    // Takes at least one step, however short the distance. With rows of 40 and a distance of 100
    // it stops 80 away, since the next would be 120.
    index_path_t to = step(from);
    while (to.row >= 0 && near(step(to)))
        to = step(to);
    return to;
}

index_path_t TableModel::FindHeader(item_id_t id) const {
    const auto found = std::ranges::find(m_sections, id, &Section::id);
    return found == m_sections.end() ? index_path_t()
                                     : index_path_t{static_cast<int>(found - m_sections.begin()), -1};
}

std::vector<index_path_t> TableModel::Follow(const TableModel& former,
                                             const std::vector<index_path_t>& paths) const {
    std::vector<index_path_t> places(paths.size());
    // Rows that have left their place are looked for in a single pass over the rows, not one by
    // one. Several paths may share an id, and the first row found with it answers for them all.
    // Rows that are gone keep an empty path.
    std::unordered_multimap<item_id_t, std::size_t> moved;
    for (std::size_t i = 0; i < paths.size(); ++i) {
        if (!former.Has(paths[i]))
            continue;
        const item_id_t id = former.At(paths[i]).id;
        if (Has(paths[i]) && At(paths[i]).id == id)
            places[i] = paths[i];
        else if (paths[i].row < 0)
            places[i] = FindHeader(id);
        else
            moved.emplace(id, i);
    }
    for (std::size_t s = 0; s < m_sections.size() && !moved.empty(); ++s) {
        const Section& section = m_sections[s];
        for (int r = 0; r < section.rowCount && !moved.empty(); ++r) {
            const auto [first, last] = moved.equal_range(m_rows[section.firstRow + r].id);
            for (auto found = first; found != last; ++found)
                places[found->second] = {static_cast<int>(s), r};
            moved.erase(first, last);
        }
    }
    return places;
}

int TableModel::ShiftOf(const TableModel& former, int top, int bottom) const {
    std::vector<index_path_t> rows;
    for (const Item& item : former.Between(top, bottom))
        if (item.path.row >= 0)
            rows.push_back(item.path);
    const std::vector<index_path_t> places = Follow(former, rows);
    std::vector<int> shifts;
    for (std::size_t i = 0; i < rows.size(); ++i)
        if (Has(places[i]))
            shifts.push_back(At(places[i]).top - former.At(rows[i]).top);
    std::ranges::sort(shifts);
    // The median, so single rows that jumped do not count: shifts of 0, 40, 40, 40 and -200 give
    // 40. A positive shift means that the rows now lie lower.
    return shifts.empty() ? 0 : shifts[shifts.size() / 2];
}

std::optional<int> TableModel::TopOfNews(const TableModel& former, int top, int bottom) const {
    constexpr std::size_t kNeighbours = 5; // any of them may have gone up itself, with an answer
    std::optional<int> news;
    for (const Item& item : former.Between(top, bottom)) {
        // Only the first rows of sections are looked at: has anything come between them and what
        // stood above?
        if (item.path.row != 0)
            continue;
        std::vector<index_path_t> rows{item.path};
        for (index_path_t path = former.Above(item.path); path.row >= 0 && rows.size() <= kNeighbours;
             path = former.Above(path))
            rows.push_back(path);
        const std::vector<index_path_t> places = Follow(former, rows);
        const auto topOf = [&](index_path_t path) { return Has(path) ? At(path).top : -1; };
        const int first = topOf(places.front());
        index_path_t above; // the lowest that still stands there
        for (const index_path_t path : places | std::views::drop(1))
            if (topOf(path) < first && topOf(path) > topOf(above))
                above = path;
        // Either the row itself is gone, or it had neighbours and none is above it now. A row that
        // never had any is compared with the table's beginning.
        if (first < 0 || (above.row < 0 && rows.size() > 1)) // gone
            continue;
        const index_path_t next = Below(above);
        // A row now stands between the two. If it is the first of its section, the header's top
        // counts: with the header at 160 and the row at 200 the answer is 160. The highest such
        // place wins.
        if (Has(next) && topOf(next) < first)
            news = std::min(news.value_or(INT_MAX), topOf({next.section, next.row == 0 ? -1 : next.row}));
    }
    return news;
}

} // namespace Viewkit
