#include "DllUIWrapper/controls/RadioGroupView.h"

#include "DllUIWrapper/controls/RadioGroupWrapper.h"
#include "DllUIWrapper/form/XmlUIHelper.h"

#include <algorithm>
#include <boost/make_shared.hpp>

namespace Varnu::UI {

CRadioBoxView* CRadioGroupView::AddItem(ZQ::UI::INativeDrawable* icon, const std::wstring& title, void* data,
                                        bool checked) {
    const CMiniComPointerT<ZQ::UI::IUIObject> view =
        CXmlUIHelper::CreateXmlViewFromFile("main/main_tab_item.xml");
    if (!view || !m_action)
        return nullptr;
    const auto item = boost::make_shared<CRadioBoxView>();
    item->Attach(view.Get());
    item->SetTitle(title);
    view->SetUserData(data);
    item->SetIconDrawable(icon);
    item->SetupEvent();
    AddChild(view.Get());
    m_items.push_back(item);
    if (checked)
        __CheckSilently(view.Get());
    item->SetOnGotHoverCallback([tab = item.get()] { tab->ShowCloseButton(true); });
    item->SetOnLoseHoverCallback([tab = item.get()] { tab->ShowCloseButton(false); });
    return item.get();
}

void CRadioGroupView::RemoveItem(void* data) {
    CRadioBoxView* item = GetItem(data);
    if (!item)
        return;
    RemoveChild(item->GetControl());
    std::erase_if(m_items, [item](const auto& other) { return other.get() == item; });
}

CRadioBoxView* CRadioGroupView::GetItem(void* data) const {
    const auto found = std::find_if(m_items.begin(), m_items.end(), [data](const auto& item) {
        return item->GetControl() && item->GetControl()->GetUserData() == data;
    });
    return found == m_items.end() ? nullptr : found->get();
}

void CRadioGroupView::ShowItem(void* data) {
    if (const CRadioBoxView* item = GetItem(data))
        __CheckSilently(item->GetControl());
}

void CRadioGroupView::__CheckSilently(ZQ::UI::IUIObject* item) {
    if (!m_action)
        return;
    m_selecting = true;
    m_action->CheckItem(item);
    m_selecting = false;
}

void CRadioGroupView::SetCallback(const ControlCallback& callback) {
    m_onChecked = callback;
    if (m_action)
        m_action->SetListener(new CItemCheckedListener(_Guard<ControlCallback>(
            [this](ZQ::UI::IUIObject* item) { OnItemCheckedChangeListener(GetControl(), item); })));
}

void CRadioGroupView::OnItemCheckedChangeListener(ZQ::UI::IUIObject*, ZQ::UI::IUIObject* item) {
    if (!m_selecting)
        CallCopy(m_onChecked, item);
}

} // namespace Varnu::UI
