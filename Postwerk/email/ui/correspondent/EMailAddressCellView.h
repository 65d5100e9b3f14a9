/*
 * Declares the table row for one correspondent; the row base brings what it shares with other
 * rows, and SetData needs the avatar that OnAttach makes.
 */
#pragma once

#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/email/ui/correspondent/CorrespondentRow.h"

namespace Varnu::UI {
class IEMailAvatarViewAction;
}

namespace Varnu::PluginNS {

// The row of one correspondent, with the latest mail from there.
class CEMailAddressCellView : public UI::CLayoutCellT<CEMailAddressCellView>, public CCorrespondentRow {
public:
    static constexpr const char* kLayout = "dialoga/dialoga_cell.xml";

    void OnAttach();
    void SetData(const boost::shared_ptr<CEMailContext>& context,
                 const boost::shared_ptr<CContactAddressRenderItem>& item);

private:
    void __ShowPerson();
    void __ShowLatestMail();

    boost::shared_ptr<UI::IEMailAvatarViewAction> m_avatar;
    // Null until SetData, and replaced when the row is bound again.
    boost::shared_ptr<CEMailAddress> m_correspondent;
    // The callback captures this, so the row itself holds the subscription.
    UI::CTypedNotifyWrapper m_contactChanged;
};

} // namespace Varnu::PluginNS
