#include "DllUIWrapper/controls/table/SimpleListBoxWrapper.h"

namespace Varnu::UI {

namespace {

class CItemSelectionListener
    : public CFunctionObjectT<CItemSelectionListener, ZQ::UI::IListBoxItemSelectionListener,
                              CSimpleListBoxWrapper::RowCallback> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnItemSelectionChanged(int index, bool selected) override {
        if (selected)
            _Call(index);
    }
};

} // namespace

void CSimpleListBoxWrapper::SetCallback(const RowCallback& callback) {
    if (m_action && callback)
        m_action->SetSelectionListener(new CItemSelectionListener(_Guard(callback)));
}

bool CSimpleTextListBoxWrapper::GetItemInfo(int index, std::wstring& text, void** data) const {
    const wchar_t* found = m_textAction(&ZQ::UI::ISimpleTextListBoxAction::GetItemText, index);
    if (!found)
        return false;
    text = found;
    *data = m_textAction->GetItemData(index);
    return true;
}

} // namespace Varnu::UI
