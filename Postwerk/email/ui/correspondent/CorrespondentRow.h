#pragma once

#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/ui/correspondent/ContactRenderItem.h"
#include "Postwerk/email/ui/folder/CountView.h"

namespace Varnu::PluginNS {

// What the rows of a correspondent and of a category have in common: three lines of text, an unread count,
// and a time in whose place the menu's button shows under the pointer.
class CCorrespondentRow : public CBaseContextObject {
protected:
    void _AttachRow(ZQ::UI::IUIObject* row);
    void _SetItem(const contact_item_ptr& item);
    void _SetTime(unsigned int time); // 0: none

    UI::CTextView m_name, m_address, m_subject;
    UI::CImageView m_vipMark;
    UI::CCountView m_unread;

private:
    void __ShowTime();
    void __ShowButtons(bool show);

    UI::CPanelView m_row, m_buttons, m_timePanel;
    UI::CButton m_menu;
    UI::CTextView m_timeLabel;
    contact_item_ptr m_item;
    unsigned int m_time = 0;
};

} // namespace Varnu::PluginNS
