#pragma once

#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/email/model/Forward.h"
#include "Postwerk/email/ui/folder/CountView.h"

namespace Varnu::PluginNS {

// A category in the left bar. It follows its title and its unread count by itself.
class CGroupCellUIView : public UI::CLayoutCellT<CGroupCellUIView>, public CBaseContextObject {
public:
    static constexpr const char* kLayout = "email/cell/email_contactgroup_cell.xml";

    void OnAttach();
    void SetData(const boost::shared_ptr<CEMailContext>& context,
                 const boost::shared_ptr<CEMailContactGroup>& category);

private:
    void _OnContextChanged() override;
    void __Update();

    UI::CImageView m_icon;
    UI::CTextView m_title;
    UI::CCountView m_unread;
    UI::CButton m_edit;
    boost::shared_ptr<CEMailContactGroup> m_category;
    UI::CTypedNotifyWrapper m_unreadChanged, m_titleChanged;
};

} // namespace Varnu::PluginNS
