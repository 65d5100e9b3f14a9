#pragma once

#include "DllUIWrapper/controls/ControlAction.h"
#include "DllUIWrapper/helper/Callback.h"
#include "platform/viewkit/Table.h"

#include <functional>
#include <vector>

namespace Varnu::UI {

// The selection of a table. Also usable on its own, with any control that has one.
class TableViewSelectModelWrapper {
public:
    using RowCallback = std::function<void(ZQ::UI::index_path_t)>;
    using SelectionCallback = std::function<void(std::vector<ZQ::UI::index_path_t>, bool byUser)>;

    void DoInit(ZQ::UI::IUIObject* control) { m_model.Take(control); }

    bool IsMultiSelect() const { return m_model(&Model::IsMultiSelect); }
    void EnableMultiSelect(bool enable) { m_model(&Model::EnableMultiSelect, enable); }

    // False when nothing is selected.
    bool GetSelectedIndex(ZQ::UI::index_path_t* out) const { return m_model(&Model::GetSelectedIndex, out); }
    // Adds the selected rows to `out`.
    bool GetSelectedIndexList(std::vector<ZQ::UI::index_path_t>& out) const;
    void SelectItem(ZQ::UI::index_path_t path) { m_model(&Model::SelectItem, path); }
    // Selects exactly these rows.
    void SelectIndexList(const std::vector<ZQ::UI::index_path_t>& paths);

    // Headers report their clicks too, with row -1.
    void SetListItemClick(const RowCallback& callback);
    void SetListItemDbClick(const RowCallback& callback);
    void SetListItemRightClick(const RowCallback& callback);
    void AddSelectListener(const SelectionCallback& callback);

private:
    using Model = ZQ::UI::ITableViewSelectModel;

    CLifeToken m_life;
    CControlActionT<Model> m_model{"ITableViewSelectModel"};
};

} // namespace Varnu::UI
