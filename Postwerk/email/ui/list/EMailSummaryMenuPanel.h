#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/Forward.h"

namespace Varnu::UI::EMailNS::Cell {

// The time of a conversation's row and, while the pointer is on the row, two buttons in its place. It is
// attached to the whole row.
class CEMailSummaryMenuPanel : public CBaseControlT<CEMailSummaryMenuPanel>, public CBaseContextObject {
public:
    void OnAttach();
    void SetData(const boost::shared_ptr<PluginNS::CEMailGroup>& group, int folderId);
    void SetTime(const std::wstring& time) { m_time.SetText(time); }
    void Reset() { __ShowButtons(false); }
    void PopupAll();

private:
    void __ShowButtons(bool show);
    void __OnBtnReplyAll();

    CButton m_menu, m_replyAll;
    CPanelView m_buttons;
    CTextView m_time;
    boost::shared_ptr<PluginNS::CEMailGroup> m_group;
    int m_folderId = 0;
};

} // namespace Varnu::UI::EMailNS::Cell
