/*
 * Shows the sections and rows of an adapter as a scrolling list of cells, with selectable rows and
 * sections that fold. The overrides for the base list work on m_model, a copy taken at the last
 * reload, so heights and places stay consistent while the adapter's data changes. Calls through
 * the two interfaces alter that copy, the selection or the folding, and all paths they take refer
 * to the copy.
 */
#pragma once

#include "platform/viewkit/table/CellList.h"
#include "platform/viewkit/table/TableSelection.h"

namespace Viewkit {

// The layout element "table".
class TableView : public CellList, public ZQ::UI::ITableViewAction, public ZQ::UI::ITableViewSelectModel {
public:
    bool SetAttribute(const QString& name, const QString& value) override;
    void* GetAction(const char* name) override;

    // ITableViewAction
    void SetAdapter(ZQ::UI::ITableViewAdapter* adapter) override;
    void NotifyDataSetChanged() override { Reload(); }
    void Reset() override;
    // Removes the views in addition to what Reset does, so none made by a former adapter is used
    // again.
    void ResetAll() override;
    void ScrollTo(index_path_t path) override;
    void MakeItemShowFully(index_path_t path) override;
    void ShowSection(int section, bool show) override;
    // With no row in sight the result is false and the target stays untouched; a header doesn't
    // count.
    bool GetFirstVisibleItem(index_path_t* out) override;
    bool GetVisibleCells(IDllPlainList** out) override;
    bool GetIndexByVisibleCell(ZQ::UI::IUIObject* cell, index_path_t* out) override;
    ZQ::UI::IUIObject* GetVisibleCellByIndex(index_path_t path) override;
    void SelectPrevious() override;
    void SelectNext() override;
    void SetCallback(ZQ::UI::ITableViewEventCallback* callback) override { m_callback = callback; }

    // ITableViewSelectModel
    bool IsMultiSelect() override { return m_selection.multiple; }
    void EnableMultiSelect(bool enable) override;
    bool GetSelectedIndex(index_path_t* out) override;
    void SelectItem(index_path_t path) override;
    bool GetSelectedIndexList(IDllPlainList** out) override;
    void SelectIndexList(const index_path_t* paths, int count) override;
    // Replaces the former listener, unlike AddSelectListener, which adds to those there are.
    void SetClickListener(ZQ::UI::ITableViewSelectEventListener* listener) override { m_click = listener; }
    void SetDoubleClickListener(ZQ::UI::ITableViewSelectEventListener* listener) override {
        m_doubleClick = listener;
    }
    void SetRightClickListener(ZQ::UI::ITableViewSelectEventListener* listener) override {
        m_rightClick = listener;
    }
    void AddSelectListener(ZQ::UI::ITableViewSelectListener* listener) override;

protected:
    void BeforeMouse(const MouseAction& action) override;
    void OnMouse(MouseAction& action) override;
    bool OnKeyDown(int key, bool ctrl) override;
    bool OnListKey(int qtKey, Qt::KeyboardModifiers modifiers) override;
    index_path_t CurrentPath() const override;
    bool IsEmpty() const override { return m_loaded && m_model.Height() == 0; }
    void OnNewView(Control& view) override;
    void ReadContent() override;
    void TakeContent() override;
    // The width doesn't matter, as each item brings its own height.
    int ContentHeight(int) override { return m_model.Height(); }
    std::vector<Cell> CellsBetween(int top, int bottom, int width) override;
    ZQ::UI::IUIObject* MakeView(const Cell& cell, ZQ::UI::IUIObject* reused) override;
    // Called by ChangeSelection after the views have been updated, and only if the list of rows
    // differs.
    virtual void TellSelection(bool byUser); // other rows are selected than before

private:
    using EventListener = CMiniComPointerT<ZQ::UI::ITableViewSelectEventListener>;

    // Changes to m_selection belong inside the function passed here; made elsewhere, they would
    // reach neither the views nor the listeners.
    void ChangeSelection(bool byUser, const std::function<void()>& change);
    void Step(index_path_t to);
    void ShowStep(index_path_t to);
    index_path_t KeyTarget(int qtKey, index_path_t from) const;
    void ClickByKey(const EventListener& listener);
    void Clicked(Qt::KeyboardModifiers modifiers);
    void Tell(const EventListener& listener);

    // Not owned: it has to live until another one, or null, is set.
    ZQ::UI::ITableViewAdapter* m_adapter = nullptr; // the program's
    // What was read waits in m_read until TakeContent moves it to m_model; after that m_read is
    // empty again.
    TableModel m_model, m_read;
    TableSelection m_selection;
    std::set<item_id_t> m_folded; // ids of headers, also of sections that are missing for now
    bool m_foldsOnClick = false;
    bool m_loaded = false;
    bool m_pressTaken = false;            // by a button or field in a cell
    int m_reloadsBefore = 0;              // the mouse action that is on its way
    index_path_t m_pressed;               // what the mouse went down on; it follows a reload
    std::vector<index_path_t> m_returned; // what GetSelectedIndexList points to
    CMiniComPointerT<ZQ::UI::ITableViewEventCallback> m_callback;
    EventListener m_click, m_doubleClick, m_rightClick;
    // Told in the order they were added; one that was added twice is told twice.
    std::vector<CMiniComPointerT<ZQ::UI::ITableViewSelectListener>> m_selectListeners;
};

} // namespace Viewkit
