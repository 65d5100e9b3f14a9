#pragma once

#include "platform/viewkit/Lists.h"
#include "platform/viewkit/table/CellList.h"

namespace Viewkit {

// The layout element "grid": tiles in reading order, all as large as the layout of the first one says.
class GridView : public CellList, public ZQ::UI::IGridViewAction {
public:
    GridView();

    void* GetAction(const char* name) override;
    void SetAdapter(ZQ::UI::IGridViewAdapter* adapter) override;
    void NotifyDataSetChanged() override { Reload(); }

protected:
    void ReadContent() override;
    void TakeContent() override;
    int ContentHeight(int width) override;
    std::vector<Cell> CellsBetween(int top, int bottom, int width) override;
    ZQ::UI::IUIObject* MakeView(const Cell& cell, ZQ::UI::IUIObject* reused) override;
    bool OnListKey(int qtKey, Qt::KeyboardModifiers modifiers) override;
    index_path_t CurrentPath() const override { return {m_current < 0 ? -1 : 0, m_current}; }

private:
    struct Tile {
        item_id_t id;
        int type;
    };

    int Columns(int width) const;
    void ClickByKey();
    void RightClickByKey();
    void FindChosen();

    ZQ::UI::IGridViewAdapter* m_adapter = nullptr; // the program's
    std::vector<Tile> m_tiles, m_read;
    QSize m_tileSize; // with its margins; empty until a tile has been made
    QMargins m_margins;
    int m_columns = 1;
    int m_current = -1; // the tile that the keyboard is on
};

} // namespace Viewkit
