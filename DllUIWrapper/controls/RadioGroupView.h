#pragma once

#include "DllUIWrapper/controls/RadioBoxView.h"

#include <boost/shared_ptr.hpp>
#include <vector>

namespace Varnu::UI {

// A radio group that the program fills, as a strip of tabs. Each item is known by the data given with it.
class CRadioGroupView : public CActionControlT<CRadioGroupView, ZQ::UI::IRadioGroupAction,
                                               CBaseContainerControlT<CRadioGroupView>> {
public:
    CRadioGroupView() : CActionControlT("IRadioGroupAction") {}

    // The group keeps the item until RemoveItem. Null when the group isn't attached.
    CRadioBoxView* AddItem(ZQ::UI::INativeDrawable* icon, const std::wstring& title, void* data,
                           bool checked);
    void RemoveItem(void* data);
    void RemoveAndFreeAll() {
        CActionControlT::RemoveAndFreeAll();
        m_items.clear();
    }
    CRadioBoxView* GetItem(void* data) const; // null when there is none
    void ShowItem(void* data);
    void ClearChecked() { m_action(&Action::ClearChecked); }

    // Runs when the user checks an item, not for AddItem and ShowItem. Set it after attaching.
    void SetCallback(const ControlCallback& callback);

    virtual void OnItemCheckedChangeListener(ZQ::UI::IUIObject* group, ZQ::UI::IUIObject* item);

private:
    void __CheckSilently(ZQ::UI::IUIObject* item);

    ControlCallback m_onChecked;
    bool m_selecting = false;
    std::vector<boost::shared_ptr<CRadioBoxView>> m_items;
};

} // namespace Varnu::UI
