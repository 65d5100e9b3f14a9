/*
 * Shows a section's title in a recycled header cell. The template does the work for both kinds,
 * which differ just in their layout, and takes the cell type as its parameter so that HandleView
 * deals in the right one.
 */
#pragma once

#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/controls/table/LayoutCell.h"

// The headers of the sections of mail lists.
namespace Varnu::PluginNS {

template <class Cell>
class CHeaderCellT : public UI::CLayoutCellT<Cell> {
public:
    static ZQ::UI::IUIObject* Show(const std::wstring& title, ZQ::UI::IUIObject* reused) {
        Cell* const cell = Cell::HandleView(reused);
        cell->m_day.SetText(title);
        return cell->GetControl();
    }
    // FindControl comes from a base that depends on Cell, so it isn't found without this->.
    void OnAttach() { m_day.Attach(this->FindControl("day")); }

private:
    UI::CTextView m_day;
};

struct EMailDayCellView : CHeaderCellT<EMailDayCellView> {
    static constexpr const char* kLayout = "email/cell/email_day_cell.xml";
};

struct EMailEarlierCellView : CHeaderCellT<EMailEarlierCellView> {
    static constexpr const char* kLayout = "email/cell/email_earlier_cell.xml";
};

} // namespace Varnu::PluginNS
