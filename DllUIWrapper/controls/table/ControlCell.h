#pragma once

#include "DllUIWrapper/controls/BaseControl.h"
#include "DllUIWrapper/controls/ControlEvents.h"

#include <utility>

namespace Varnu::UI {

// The base of the cells of tables and grids. Cell::DoInit builds the cell's view from its layout and attaches
// the cell to it, which runs Cell::OnAttach; from then on the view owns the cell. In an adapter:
//     CMailCell* cell = CMailCell::HandleView(reused);
//     cell->SetData(...);
//     return cell->GetControl();
template <class Cell, class Base = CBaseControl>
class CBaseControlCellT : public Base {
public:
    // The cell that the reused view carries, when it is of this class; else a new one.
    template <class... Args>
    static Cell* HandleView(ZQ::UI::IUIObject* reused, Args&&... args) {
        if (reused)
            if (auto* cell = dynamic_cast<Cell*>(static_cast<CBaseControl*>(reused->GetUserData())))
                return cell;
        auto* cell = new Cell(std::forward<Args>(args)...);
        cell->DoInit();
        return cell;
    }

    void Attach(ZQ::UI::IUIObject* view) override {
        this->_SetControl(view);
        if (view) {
            view->SetUserData(static_cast<CBaseControl*>(this));
            view->SetLifeCycle(new BaseControlLifeProxy([this] { delete this; }));
        }
        static_cast<Cell*>(this)->OnAttach();
    }
    void OnAttach() {}
};

// A cell whose owner holds it, mostly by a shared pointer. It keeps its view as long as it lives.
template <class Cell>
class CBaseControlSelfFreeCellT : public CBaseControlT<Cell> {
public:
    void Attach(ZQ::UI::IUIObject* view) override {
        m_view = view;
        CBaseControlT<Cell>::Attach(view);
    }

private:
    CMiniComPointerT<ZQ::UI::IUIObject> m_view;
};

} // namespace Varnu::UI
