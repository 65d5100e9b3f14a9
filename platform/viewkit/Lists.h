#pragma once

#include "kernel/MiniCom.h"
#include "platform/viewkit/Table.h"

// The smaller lists: list box, grid of tiles, month grid, pop-up button.

namespace ZQ::UI {

struct IQueryObject;
struct INativeFont;

struct ZORVAN_API IListBoxItemSelectionListener : IMiniComBase {
    virtual void OnItemSelectionChanged(int index, bool selected) = 0;
};

// "ISimpleListBoxAction": rows are views that the caller built.
struct ZORVAN_API ISimpleListBoxAction {
    virtual ~ISimpleListBoxAction() = default;
    virtual void AddItem(IUIObject* view) = 0;
    virtual void InsertItemAt(int index, IUIObject* view) = 0;
    virtual void RemoveItem(int index) = 0; // selects no neighbour
    virtual IUIObject* GetItem(int index) = 0;
    virtual int GetCount() = 0;
    virtual void Clear() = 0;
    virtual void SelectItemIndex(int index) = 0;
    virtual void ClearItemSelect(int index) = 0;
    virtual int GetSelectedItemIndex() = 0; // -1 when there is none
    virtual void SetSelectionListener(IListBoxItemSelectionListener* listener) = 0;
};

// "ISimpleTextListBoxAction": rows of text, on the same list box.
struct ZORVAN_API ISimpleTextListBoxAction {
    virtual ~ISimpleTextListBoxAction() = default;
    // height: 0 for the usual one; font: null for the usual one.
    virtual void AddTextItem(const wchar_t* text, void* data, int height, INativeFont* font) = 0;
    virtual const wchar_t* GetItemText(int index) = 0; // null when there is no text row
    virtual void* GetItemData(int index) = 0;
};

// Implemented and kept alive by the module.
struct ZORVAN_API IGridViewAdapter {
    virtual ~IGridViewAdapter() = default;
    virtual int GetCellCount() = 0;
    virtual item_id_t GetItemId(int index) = 0;
    virtual IUIObject* GetView(int index, IUIObject* reused) = 0;
    virtual int GetViewType(int index) = 0;
};

// "IGridViewAction"
struct ZORVAN_API IGridViewAction {
    virtual ~IGridViewAction() = default;
    virtual void SetAdapter(IGridViewAdapter* adapter) = 0;
    virtual void NotifyDataSetChanged() = 0;
};

// Dresses the cells of a month grid: called for all of them when it is set, for their texts again when the
// month changes.
struct ZORVAN_API IBuildUIViewCallback : IMiniComBase {
    virtual void BindView(IUIObject* cell, int row, int column) = 0;
    virtual void SetCellText(IUIObject* cell, const wchar_t* text) = 0;
    virtual void SetHeaderCellText(IUIObject* cell, const wchar_t* text) = 0;
    virtual void BindRowView(IUIObject* rowCell, int row) = 0;
};

struct ZORVAN_API ICalendarActionEvent : IMiniComBase {
    virtual void OnMonthChanged() = 0;
    virtual void OnDaySelected(int row, int column) = 0;
};

// "ICalendarViewAction": six weeks of seven days, Sunday first. Months count from 1.
struct ZORVAN_API ICalendarViewAction {
    virtual ~ICalendarViewAction() = default;
    virtual void SetMonth(int year, int month) = 0;
    virtual void SetCallback(IBuildUIViewCallback* callback) = 0;
    virtual IUIObject* GetCellView(int row, int column) = 0;
    virtual IUIObject* GetHeaderColumnView(int column) = 0;
    virtual void GetDay(int row, int column, int* day) = 0; // seconds of the local clock: day number x 86400
    virtual void SetCalendarEvent(ICalendarActionEvent* event) = 0;
    virtual void ShowHeader(bool show) = 0;
    virtual void GetMonth(int* year, int* month) = 0;
};

// "IPopupButtonAction": a button that shows the picked item of its menu.
struct ZORVAN_API IPopupButtonAction {
    virtual ~IPopupButtonAction() = default;
    virtual void
    SetMenu(IQueryObject* menu) = 0; // keeps the item with the text shown before, else takes the first
    virtual void SetSelectedIndex(int index) = 0;
    virtual int GetSelectedIndex() = 0; // -1 when there is none
    virtual const wchar_t* GetText() = 0;
};

} // namespace ZQ::UI
