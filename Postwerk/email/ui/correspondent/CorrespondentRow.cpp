#include "Postwerk/email/ui/correspondent/CorrespondentRow.h"

#include "Postwerk/email/ui/correspondent/CorrespondentMenu.h"
#include "Postwerk/email/ui/list/RowText.h"

namespace Varnu::PluginNS {

void CCorrespondentRow::_AttachRow(ZQ::UI::IUIObject* row) {
    m_row.Attach(row);
    m_name.Attach(m_row.FindControl("email_lab"));
    m_address.Attach(m_row.FindControl("email"));
    m_subject.Attach(m_row.FindControl("subject"));
    m_vipMark.Attach(m_row.FindControl("user_vip"));
    m_unread.Attach(m_row.FindControl("badge"));
    m_buttons.Attach(m_row.FindControl("menu_panel_btns"));
    m_menu.Attach(m_row.FindControl("menu_all"));
    m_timePanel.Attach(m_row.FindControl("email_time_panel"));
    m_timeLabel.Attach(m_row.FindControl("email_time"));

    m_menu.SetOnClick([this] { PopupCorrespondentMenu(GetContext(), *m_item); });
    m_row.SetOnGotHoverCallback([this] { __ShowButtons(true); });
    m_row.SetOnLoseHoverCallback([this] { __ShowButtons(false); });
    m_row.SetOnSizeChanged([this] { __ShowTime(); });
}

// While mail pours in, the same row is filled again and again: its button stays under the pointer.
void CCorrespondentRow::_SetItem(const contact_item_ptr& item) {
    if (!m_item || m_item->GetId() != item->GetId())
        __ShowButtons(false);
    m_item = item;
}

void CCorrespondentRow::_SetTime(unsigned int time) {
    m_time = time;
    __ShowTime();
}

void CCorrespondentRow::__ShowTime() {
    m_timeLabel.SetText(m_time ? RowText::Time(int(m_time), m_row.GetControl()->GetRect().width) : L"");
}

void CCorrespondentRow::__ShowButtons(bool show) {
    m_buttons.SetVisible(show ? 1 : 2);
    m_timePanel.SetVisible(show ? 2 : 1);
}

} // namespace Varnu::PluginNS
