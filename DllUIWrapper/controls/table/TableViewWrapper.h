#pragma once

#include "DllUIWrapper/controls/BaseControl.h"
#include "DllUIWrapper/controls/table/TableViewSelectModelWrapper.h"

namespace Varnu::UI {

// A table, filled by an adapter that the caller keeps alive.
class CTableViewWrapper : public CActionControlT<CTableViewWrapper, ZQ::UI::ITableViewAction>,
                          public TableViewSelectModelWrapper {
public:
    CTableViewWrapper() : CActionControlT("ITableViewAction") {}
    void OnAttach() { DoInit(GetControl()); }

    void SetAdapter(ZQ::UI::ITableViewAdapter* adapter) { m_action(&Action::SetAdapter, adapter); }
    // Reloads all rows; selection and folding follow the rows' ids.
    void NotifyDataSetChanged() { m_action(&Action::NotifyDataSetChanged); }
    // Empties the table until the next reload.
    void Reset() { m_action(&Action::Reset); }
    void ResetAll() { m_action(&Action::ResetAll); }
    void SetCallback(ZQ::UI::ITableViewEventCallback* callback) { m_action(&Action::SetCallback, callback); }

    void ScrollTo(ZQ::UI::index_path_t path) { m_action(&Action::ScrollTo, path); }
    void ScrollToItem(ZQ::UI::index_path_t path) { ScrollTo(path); }
    void MakeItemShowFully(ZQ::UI::index_path_t path) { m_action(&Action::MakeItemShowFully, path); }
    // Unfolds or folds the section's rows; its header stays.
    void ShowSection(int section, bool show) { m_action(&Action::ShowSection, section, show); }
    void SelectPrevious() { m_action(&Action::SelectPrevious); }
    void SelectNext() { m_action(&Action::SelectNext); }
    // The way by keys from a search field: to what is selected, or else the first row, if there is any.
    void GoInto() {
        ZQ::UI::index_path_t selected;
        if (!GetSelectedIndex(&selected))
            SelectNext();
        if (GetSelectedIndex(&selected))
            SetFocus();
    }

    bool GetFirstVisibleItem(ZQ::UI::index_path_t* out) const {
        return m_action(&Action::GetFirstVisibleItem, out);
    }
    // Adds the rows in sight to `out`, headers included, from top to bottom.
    bool GetVisibleCells(std::vector<ZQ::UI::index_path_t>& out) const;
    bool GetIndexByVisibleCell(ZQ::UI::IUIObject* cell, ZQ::UI::index_path_t& out) const {
        return m_action(&Action::GetIndexByVisibleCell, cell, &out);
    }
    // Null when the row isn't in sight.
    ZQ::UI::IUIObject* GetVisibleCellByIndex(ZQ::UI::index_path_t path) const {
        return m_action(&Action::GetVisibleCellByIndex, path);
    }
};

} // namespace Varnu::UI
