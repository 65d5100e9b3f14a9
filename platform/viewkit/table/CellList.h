#pragma once

#include "platform/viewkit/control/Control.h"
#include "platform/viewkit/table/TableModel.h"

#include <functional>

namespace Viewkit {

class CellArea;

// A scrolling control that shows long content through few views: it keeps one for each cell in sight and some
// to use again. Views are asked for only while the control is on the screen.
class CellList : public Control {
public:
    CellList();
    ~CellList() override;

    bool SetAttribute(const QString& name, const QString& value) override;
    bool HoldsRows() const override { return true; }
    void BeforeMouse(const MouseAction& action) override;

    std::vector<Control*> Rows() const; // the views in sight, from top to bottom
    Control* CurrentRow() const;        // the one that the keyboard is on; null when it is out of sight

protected:
    struct Cell {
        index_path_t path;
        item_id_t id = 0;
        int type = 0; // views are used again for cells of the same type
        QRect place;  // in the content
        bool selected = false;
        CMiniComPointerT<Control> view; // none where the program gave none
        bool awaited = false;           // the view is made in a moment
    };

    // A reload copies what the program has to show: ReadContent asks for it, perhaps more than once, then
    // TakeContent puts it in the place of the former content. What asks the program goes through Ask: a
    // reload that the program wants meanwhile runs right afterwards.
    void Reload();
    void Ask(const std::function<void()>& question);
    virtual void ReadContent() = 0;
    virtual void TakeContent() = 0;

    virtual int ContentHeight(int width) = 0;
    virtual std::vector<Cell> CellsBetween(int top, int bottom, int width) = 0; // without their views
    // Asks the program for the view of a cell; `reused` is null or was shown before.
    virtual ZQ::UI::IUIObject* MakeView(const Cell& cell, ZQ::UI::IUIObject* reused) = 0;
    virtual bool OnListKey(int /*qtKey*/, Qt::KeyboardModifiers) { return false; }
    virtual index_path_t CurrentPath() const { return {}; }
    virtual bool IsEmpty() const { return false; } // known to be so, by a reload
    virtual void OnNewView(Control&) {}

    void ShowCurrentRow(); // to the eye, and to a screen reader

    void Rearrange();     // the content has changed its places, the views are still right
    void PutViewsAside(); // to use them again for other content
    void RemoveViews();   // all of them, also those kept for later
    void TakeOut(const Control* view);

    // From top to bottom. Those of Cells may show a former content; VisibleCells brings them up to date, and
    // has none while the control is hidden.
    const std::vector<Cell>& Cells() const { return m_cells; }
    const std::vector<Cell>& VisibleCells();
    int PageHeight() const;
    int ScrollPosition() const;
    void ScrollToPosition(int position);
    void ScrollIntoSight(int top, int height);
    int ReloadCount() const { return m_reloads; }
    QPoint ContentPoint(const QPoint& onScreen) const;

private:
    friend class CellArea;

    void Update();
    void FillOnce();
    void FitScrollBar();
    bool FindView(Cell& cell);
    bool HasSpare(int type) const;
    void KeepForLater(Cell&& cell);
    void TidySpares();
    static void Drop(CMiniComPointerT<Control>& view);

    CellArea* Area() const;

    std::vector<Cell> m_cells;
    std::vector<Cell> m_spares; // the longest unused first
    std::size_t m_mostCells = 0;
    bool m_stale = false, m_refill = false, m_updating = false;
    bool m_unfinished = false; // views are awaited
    bool m_asking = false, m_reloadWanted = false;
    int m_reloads = 0;
    std::optional<item_id_t> m_announced; // the current row that a screen reader was told of
};

} // namespace Viewkit
