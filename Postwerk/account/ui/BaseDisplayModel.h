#pragma once

#include "DllUIWrapper/controls/table/SimpleListBoxWrapper.h"
#include "DllUIWrapper/form/XmlUIHelper.h"

#include <boost/make_shared.hpp>

#include <algorithm>
#include <unordered_map>
#include <vector>

namespace Varnu::UI {

// Keeps the rows of a list box in step with a list of data, and touches only those that change. Model derives
// from it and has GetKeyFromData(data), a text: data with equal keys are one item. Cell is a
// CBaseControlSelfFreeCellT with kLayout and Show(data). UI thread.
template <class Model, class Data, class Cell>
class CBaseDisplayModelT {
public:
    struct item_t {
        boost::shared_ptr<Cell> cell;
        Data data;
    };

    explicit CBaseDisplayModelT(CSimpleListBoxWrapper* listBox) : m_listBox(listBox) {}
    virtual ~CBaseDisplayModelT() = default;

    // One for each row.
    const std::vector<item_t>& GetItems() const { return m_items; }

    // An item that stays keeps its cell and its data, and is not shown anew.
    void Reconcile(const std::vector<Data>& list) {
        const std::vector<item_t> wanted = __MakeItems(list);
        for (int row = std::ssize(m_items) - 1; row >= 0; --row)
            if (__Find(wanted, m_items[row]) < 0)
                __Remove(row);
        for (int row = 0; row < std::ssize(wanted); ++row) {
            const int former = __Find(m_items, wanted[row]);
            if (former == row)
                continue;
            if (former >= 0)
                __Remove(former);
            m_items.insert(m_items.begin() + row, wanted[row]);
            m_listBox->InsertItemAt(row, wanted[row].cell->GetControl());
        }
    }

    // Empty without a selected row.
    Data GetSelectedData() const {
        const int row = m_listBox->GetSelectedItemIndex();
        return row < 0 ? Data() : m_items.at(row).data;
    }
    void DeleteSelectedItem() {
        if (const int row = m_listBox->GetSelectedItemIndex(); row >= 0)
            __Remove(row);
    }
    void ClearSelect() {
        if (const int row = m_listBox->GetSelectedItemIndex(); row >= 0)
            m_listBox->ClearItemSelect(row);
    }
    // Nothing for data that no row has.
    void SelectItem(const Data& data) {
        const auto found = std::ranges::find(m_items, data, &item_t::data);
        const int row = static_cast<int>(found - m_items.begin());
        if (found != m_items.end() && row != m_listBox->GetSelectedItemIndex())
            m_listBox->SelectItemIndex(row);
    }

private:
    std::vector<item_t> __MakeItems(const std::vector<Data>& list) {
        auto& model = static_cast<Model&>(*this);
        std::unordered_map<std::string, item_t> shown;
        for (const item_t& item : m_items)
            shown.emplace(model.GetKeyFromData(item.data), item);
        std::vector<item_t> items;
        for (const Data& data : list) {
            const auto kept = shown.extract(model.GetKeyFromData(data));
            items.push_back(kept ? kept.mapped() : __MakeItem(data));
        }
        return items;
    }
    static item_t __MakeItem(const Data& data) {
        const auto cell = boost::make_shared<Cell>();
        cell->Attach(CXmlUIHelper::CreateXmlViewFromFile(Cell::kLayout));
        cell->Show(data);
        return {cell, data};
    }
    static int __Find(const std::vector<item_t>& items, const item_t& item) {
        const auto found = std::ranges::find(items, item.cell, &item_t::cell);
        return found == items.end() ? -1 : static_cast<int>(found - items.begin());
    }
    void __Remove(int row) {
        const item_t held = m_items[row]; // until its view has left the list box
        m_items.erase(m_items.begin() + row);
        m_listBox->RemoveItem(row);
    }

    CSimpleListBoxWrapper* const m_listBox;
    std::vector<item_t> m_items;
};

} // namespace Varnu::UI
