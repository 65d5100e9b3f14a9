#pragma once

#include "CloudFile/form/NetDiskCellView.h"
#include "DllUIWrapper/controls/table/BaseTableViewSolution.h"

#include <set>
#include <string>

namespace Varnu::UI {

// The list of an account's cloud files, which follows their records. Made with boost::make_shared. UI thread.
class CNetDiskTableView
    : public boost::enable_shared_from_this<CNetDiskTableView>,
      public CBaseTableViewSolution<CNetDiskTableView, CNetdiskCellData, CNetDiskCellView>,
      public CBaseContextObject {
public:
    CNetDiskTableView(const context_ptr& context, records_callback_t insert)
        : CBaseContextObject(context)
        , m_insert(std::move(insert)) {}

    void OnAttach();
    void LoadNextPage();
    void SetInsertAllowed(bool allowed) { m_insertAllowed = allowed; } // in the rows' menu
    record_list_t GetSelectedItemList() const;
    void SelectWhenListed(const record_list_t& records); // by the next list

private:
    void __DoSearch();
    void __OnGetList(bool hasMore, const record_list_t& records);
    void __SelectAwaited();
    void __UploadAgain(const record_list_t& records);
    void __OnItemRClick(ZQ::UI::index_path_t path);
    void __OnItemDBClick(ZQ::UI::index_path_t path);
    record_ptr __RecordAt(ZQ::UI::index_path_t path) const; // null outside the files' rows

    int m_page = 0;
    std::set<std::string> m_awaited; // guids of the files to select
    CTypedNotifyWrapper m_changed;
    const records_callback_t m_insert;
    bool m_insertAllowed = false;
};

} // namespace Varnu::UI
