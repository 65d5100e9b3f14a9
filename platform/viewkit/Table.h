#pragma once

#include "kernel/DataObjects.h"

#include <compare>
#include <cstdint>

// The table view: sections of rows, each shown in a cell view that its adapter builds when it comes into
// sight.

namespace ZQ::UI {

struct IUIObject;

// A row, or the header of its section (row -1). Both are -1 where there is no row.
struct index_path_t {
    std::int32_t section = -1, row = -1;
    auto operator<=>(const index_path_t&) const = default;
};

using item_id_t = std::uint64_t; // an address, a hash or a number

// Implemented and kept alive by the module. All questions but GetView and OnWillDisplayCell come during a
// reload.
struct ZORVAN_API ITableViewAdapter {
    virtual ~ITableViewAdapter() = default;
    virtual int GetSectionCount() = 0;
    virtual int GetRowCount(int section) = 0;
    virtual item_id_t GetItemId(index_path_t path) = 0;
    virtual IUIObject* GetView(index_path_t path,
                               IUIObject* reused) = 0; // `reused` is null or of the same type
    virtual int GetItemHeight(index_path_t path) = 0;
    virtual int GetViewType(index_path_t path) = 0;
    virtual int GetSectionItemHeight(int section) = 0; // 0: no header
    virtual void OnWillDisplayCell(index_path_t) {}
};

struct ZORVAN_API ITableViewEventCallback : IMiniComBase {
    virtual void OnKeyDown(int key, bool* handled) = 0;
};

// "ITableViewAction"
struct ZORVAN_API ITableViewAction {
    virtual ~ITableViewAction() = default;
    virtual void SetAdapter(ITableViewAdapter* adapter) = 0; // shown from the next reload on
    virtual void NotifyDataSetChanged() = 0;      // reload; selection and folding follow the item ids
    virtual void Reset() = 0;                     // empty until the next reload
    virtual void ResetAll() = 0;                  // drops the views, too
    virtual void ScrollTo(index_path_t path) = 0; // the row to the top, as far as the list reaches
    virtual void MakeItemShowFully(index_path_t path) = 0;
    virtual void ShowSection(int section, bool show) = 0; // unfolds or folds it; the header stays
    virtual bool GetFirstVisibleItem(index_path_t* out) = 0;
    virtual bool GetVisibleCells(IDllPlainList** out) = 0; // IUIObject*, top to bottom, headers included
    virtual bool GetIndexByVisibleCell(IUIObject* cell, index_path_t* out) = 0;
    virtual IUIObject* GetVisibleCellByIndex(index_path_t path) = 0;
    virtual void SelectPrevious() = 0;
    virtual void SelectNext() = 0;
    virtual void SetCallback(ITableViewEventCallback* callback) = 0;
};

struct ZORVAN_API ITableViewSelectEventListener : IMiniComBase {
    virtual void OnFire(index_path_t path) = 0;
};

struct ZORVAN_API ITableViewSelectListener : IMiniComBase {
    // All selected rows in their order. byUser: also true for SelectNext and SelectPrevious, false for every
    // other change by the program and for reloads.
    virtual void OnItemSelectedChanged(const index_path_t* paths, int count, bool byUser) = 0;
};

// "ITableViewSelectModel"
struct ZORVAN_API ITableViewSelectModel {
    virtual ~ITableViewSelectModel() = default;
    virtual bool IsMultiSelect() = 0;
    virtual void EnableMultiSelect(bool enable) = 0;
    virtual bool GetSelectedIndex(index_path_t* out) = 0;       // false when nothing is selected
    virtual void SelectItem(index_path_t path) = 0;             // a path without a row selects nothing
    virtual bool GetSelectedIndexList(IDllPlainList** out) = 0; // index_path_t*, valid until the next call
    virtual void SelectIndexList(const index_path_t* paths, int count) = 0;
    // One listener each; null removes it. Headers are reported too.
    virtual void SetClickListener(ITableViewSelectEventListener* listener) = 0;
    virtual void SetDoubleClickListener(ITableViewSelectEventListener* listener) = 0;
    virtual void SetRightClickListener(ITableViewSelectEventListener* listener) = 0;
    virtual void AddSelectListener(ITableViewSelectListener* listener) = 0;
};

} // namespace ZQ::UI
