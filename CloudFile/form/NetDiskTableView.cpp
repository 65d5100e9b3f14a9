/*
 * Lists the cloud files of one account and keeps the list current. Each change notice and each
 * further page starts a new query, whose answer rebuilds the rows on the UI thread. Files that
 * were just added or sent again wait by guid in m_awaited, and the next list selects them.
 * Inserting goes through the callback that the owning form gave, and uploading again goes to the
 * account's queue.
 */
#include "CloudFile/form/NetDiskTableView.h"

#include "CloudFile/form/NetDiskMenu.h"
#include "CloudFile/manager/CloudFileInfoManager.h"
#include "CloudFile/sync/CloudFileProcessQueue.h"
#include "DllUIWrapper/helper/BindWeak.h"

#include <boost/make_shared.hpp>

#include <unordered_map>

namespace Varnu::UI {

using ZQ::UI::index_path_t;

void CNetDiskTableView::OnAttach() {
    m_table.EnableMultiSelect(true);
    m_table.SetListItemRightClick([this](index_path_t path) { __OnItemRClick(path); });
    m_table.SetListItemDbClick([this](index_path_t path) { __OnItemDBClick(path); });
    m_changed = GetContext()->NotifyManager()->OnFileInfoChanged.Add([this] { __DoSearch(); });
    __DoSearch();
}

void CNetDiskTableView::LoadNextPage() {
    ++m_page;
    __DoSearch();
}

void CNetDiskTableView::__DoSearch() {
    GetContext()->CloudFileInfoManager()->AsyncLoad(
        {m_page, "", 0}, OnUIThread(BindWeak(weak_from_this(), &CNetDiskTableView::__OnGetList)));
}

// A file keeps its row object, by which the table keeps the selection.
void CNetDiskTableView::__OnGetList(bool hasMore, const record_list_t& records) {
    std::unordered_map<std::string, ItemList::value_type> known;
    for (const auto& row : m_items)
        known[row->record->m_guid] = row;
    ItemList rows;
    for (const record_ptr& record : records) {
        // A guid that isn't known yet gets a null entry here, which the next lines fill. Known
        // rows are overwritten in place, so the pointer stays the same while the record behind it
        // is new.
        auto& row = known[record->m_guid];
        if (!row)
            row = boost::make_shared<CNetdiskCellData>();
        *row = {GetContext(), record, BindWeak(weak_from_this(), &CNetDiskTableView::__UploadAgain)};
        rows.push_back(row);
    }
    SetListData(std::move(rows), hasMore);
    // The selection is given by positions in m_items, so the new rows have to be set first.
    __SelectAwaited();
}

void CNetDiskTableView::SelectWhenListed(const record_list_t& records) {
    for (const record_ptr& record : records)
        m_awaited.insert(record->m_guid);
}

void CNetDiskTableView::__SelectAwaited() {
    std::vector<index_path_t> paths;
    for (int row = 0; row < int(m_items.size()); ++row)
        if (m_awaited.contains(m_items[row]->record->m_guid))
            paths.push_back({0, row});
    // Emptied after one list, whether the files were found or not, so that later reloads leave the
    // user's own selection alone.
    m_awaited.clear();
    if (!paths.empty())
        m_table.SelectIndexList(paths);
}

// Whoever does that in the window wants to insert the file.
void CNetDiskTableView::__UploadAgain(const record_list_t& records) {
    // Noted before the push, so that a list which the push brings about already finds the guids
    // waiting.
    SelectWhenListed(records);
    GetContext()->CloudFileProcessQueue()->Push(records, {});
}

record_ptr CNetDiskTableView::__RecordAt(index_path_t path) const {
    // Yields null for a path outside the first section or the current rows, and callers skip such
    // paths.
    return path.section == 0 && path.row >= 0 && path.row < int(m_items.size()) ? m_items[path.row]->record
                                                                                : nullptr;
}

record_list_t CNetDiskTableView::GetSelectedItemList() const {
    std::vector<index_path_t> paths;
    m_table.GetSelectedIndexList(paths);
    record_list_t records;
    for (const index_path_t path : paths)
        if (const record_ptr record = __RecordAt(path))
            records.push_back(record);
    return records;
}

void CNetDiskTableView::__OnItemRClick(index_path_t path) {
    if (const record_ptr record = __RecordAt(path))
        PluginNS::NetDiskMenuUtils::PopupFor(GetContext(), record, m_insert, m_insertAllowed,
                                             BindWeak(weak_from_this(), &CNetDiskTableView::__UploadAgain));
}

void CNetDiskTableView::__OnItemDBClick(index_path_t path) {
    if (const record_ptr record = __RecordAt(path))
        CallCopy(m_insert, record_list_t{record});
}

} // namespace Varnu::UI
