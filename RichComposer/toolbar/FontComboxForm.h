#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/form/PopupBaseForm.h"

namespace Varnu::UI {

// A pop-up for a list of fonts, with a button for the system's font panel. For hosts that have no room for
// the toolbar's font menu.
class FontComboxForm : public CPopupBaseFormT<FontComboxForm> {
public:
    FontComboxForm() : CPopupBaseFormT("email/font_combox_form.xml") {}

    static void ShowDemo();

    void BuildUI() override;
    void SetCallback(const boost::function<void(int index)>& callback) { m_callback = callback; }
    void SetOnSysFontClick(const boost::function<void()>& callback) { m_systemFont.SetOnClick(callback); }
    void SetLayoutVisable(bool visible) { m_list.SetVisible(visible); }
    void SetLimitSize(int width, int height);
    void EnableResize(bool enable);
    void ShowAt(int x, int y, int width, int height);
    void __OnItemSelected(int index);

private:
    CPanelView m_list;
    CButton m_systemFont;
    boost::function<void(int)> m_callback;
};

} // namespace Varnu::UI
