#include "Postwerk/email/ui/category/GroupCellUIView.h"

#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/ui/category/ContactCategoryForm.h"
#include "Postwerk/email/ui/list/RowText.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

namespace Varnu::PluginNS {

void CGroupCellUIView::OnAttach() {
    m_icon.Attach(FindControl("emailcontact_group_icon"));
    m_title.Attach(FindControl("emailcontact_group_title"));
    m_unread.Attach(FindControl("emailcontact_group_badge"));
    m_edit.Attach(FindControl("btn_setting"),
                  [this] { IContactCategryFormAction::Popup(GetContext(), m_category->GetRecordId()); });
    SetOnGotHoverCallback([this] { m_edit.SetVisible(1); });
    SetOnLoseHoverCallback([this] { m_edit.SetVisible(2); });
}

void CGroupCellUIView::SetData(const boost::shared_ptr<CEMailContext>& context,
                               const boost::shared_ptr<CEMailContactGroup>& category) {
    m_category = category;
    SetContext(context);
    m_edit.SetVisible(2);
    m_icon.SetResourceDrawable(category->GetGroupMenuIconName());
    __Update();
}

void CGroupCellUIView::_OnContextChanged() {
    const auto update = [this](const id_set_t& categoryIds) {
        if (categoryIds.contains(m_category->GetRecordId()))
            __Update();
    };
    const auto hub = GetContext()->UINotifyManager();
    m_unreadChanged = hub->onAddressUseenChanged.Add(update);
    m_titleChanged = hub->onContactGroupTitleChangeDbChanged.Add(update);
}

void CGroupCellUIView::__Update() {
    m_title.SetText(RowText::OneLine(m_category->GetWGroupTitle()));
    m_unread.SetCount(m_category->GetUnreadCount());
}

} // namespace Varnu::PluginNS
