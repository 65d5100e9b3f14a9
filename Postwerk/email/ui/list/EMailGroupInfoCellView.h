#pragma once

#include "DllUIWrapper/controls/Checkbox.h"
#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/email/ui/list/EMailSummaryMenuPanel.h"

namespace Varnu::UI {
class IEMailAvatarViewAction;
}

namespace Varnu::PluginNS {

// The row of one conversation. It follows the conversation's changes by itself, without a reload of its list.
class EMailGroupInfoCellView : public UI::CLayoutCellT<EMailGroupInfoCellView>, public CBaseContextObject {
public:
    static constexpr const char* kLayout = "email/email_cell.xml";

    void OnAttach();
    // After SetContext. A row in the Sent folder names the recipients instead of the senders.
    void SetData(const boost::shared_ptr<CEMailGroup>& group, int folderId, int categoryGroupId, bool inSent);

private:
    void _OnContextChanged() override;
    boost::shared_ptr<CEMailInfo> __GetMailOrRepair();
    void __UpdateUIView();
    void __SetTime();
    void __SetParticipants(CEMailInfo& mail);
    void __SetSummary(CEMailInfo& mail);
    void __SetContactGroupTitle();
    void __SetVIPInfo();
    void __ShowContactCard();

    UI::CImageView m_calendarFlag, m_attachmentFlag, m_unreadDot, m_vipFlag;
    UI::CTextView m_category, m_count, m_origin, m_summary;
    UI::CCheckbox m_subject, m_participants, m_star;
    boost::shared_ptr<UI::IEMailAvatarViewAction> m_avatar;
    UI::EMailNS::Cell::CEMailSummaryMenuPanel m_hoverPanel;

    boost::shared_ptr<CEMailGroup> m_group;
    int m_folderId = 0;
    int m_categoryGroupId = 0;
    bool m_inSent = false;
    std::string m_address; // of the person that the row stands for
    UI::CTypedNotifyWrapper m_textChanged, m_groupChanged, m_categoryChanged, m_mailMoved, m_calendarChanged,
        m_vipChanged;
};

} // namespace Varnu::PluginNS
