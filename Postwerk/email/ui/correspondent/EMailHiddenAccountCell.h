#pragma once

#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "Postwerk/email/ui/correspondent/CorrespondentRow.h"

namespace Varnu::PluginNS {

// One row for all senders of a category.
class CEMailHiddenAccountCell : public UI::CLayoutCellT<CEMailHiddenAccountCell>, public CCorrespondentRow {
public:
    static constexpr const char* kLayout = "dialoga/dialoga_hidden_cell.xml";

    void OnAttach();
    void SetData(const boost::shared_ptr<CContactGroupRenderItem>& item); // after SetContext

private:
    UI::CImageView m_icon;
};

} // namespace Varnu::PluginNS
