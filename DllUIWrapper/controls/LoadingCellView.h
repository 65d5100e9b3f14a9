#pragma once

#include "DllUIWrapper/controls/ControlCell.h"
#include "DllUIWrapper/form/XmlUIHelper.h"

namespace Varnu::UI {

// The row at the end of a list that has more to show.
class CLoadingCellView : public CBaseControlCellT<CLoadingCellView> {
public:
    static int GetHeight() {
        static const int height = UIHelper::ReadXmlHeight(kLayout);
        return height;
    }
    void DoInit() { Attach(CXmlUIHelper::CreateXmlViewFromFile(kLayout)); }

private:
    static constexpr const char* kLayout = "email/email_loading_cell.xml";
};

} // namespace Varnu::UI
