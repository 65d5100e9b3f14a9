/*
 * Draws the single row that stands for a whole category, with the names of its latest senders in
 * the place where a correspondent's row has the subject of a mail.
 */
#include "Postwerk/email/ui/correspondent/EMailHiddenAccountCell.h"

#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/ui/list/RowText.h"

#include <algorithm>

namespace Varnu::PluginNS {
namespace {

// Takes the list by value, so that sorting it leaves the caller's order alone. Of five senders,
// the three with the latest mail are named, newest first, followed by " ..."; of two, both are
// named and nothing follows.
std::wstring LatestSenders(email_address_list_t senders) {
    constexpr std::size_t kNamed = 3;
    const auto end = senders.begin() + std::ptrdiff_t(std::min(senders.size(), kNamed));
    std::ranges::partial_sort(senders, end, std::greater(), &CEMailAddress::GetLatestEMailTime);
    std::wstring names;
    for (auto sender = senders.begin(); sender != end; ++sender)
        names += (sender == senders.begin() ? L"" : L" , ") + RowText::OneLine((*sender)->GetDisplayName());
    return end == senders.end() ? names : names + L" ...";
}

} // namespace

void CEMailHiddenAccountCell::OnAttach() {
    _AttachRow(GetControl());
    m_icon.Attach(FindControl("avatar"));
}

void CEMailHiddenAccountCell::SetData(const boost::shared_ptr<CContactGroupRenderItem>& item) {
    _SetItem(item);
    CEMailContactGroup& category = *item->category;
    m_icon.SetResourceDrawable(category.GetGroupIconName());
    m_name.SetText(RowText::OneLine(category.GetWGroupTitle()));
    m_subject.SetText(LatestSenders(category.GetAddressList()));
    m_unread.SetBareCount(category.GetUnreadCount());
    _SetTime(item->GetLatestEMailTime());
}

} // namespace Varnu::PluginNS
