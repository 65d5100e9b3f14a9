#pragma once

#include "platform/viewkit/Lists.h"
#include "platform/viewkit/control/Control.h"
#include "platform/viewkit/menu/Menu.h"

namespace Viewkit {

// The layout element "choice": a button that shows one item of its menu; an editable one takes other texts
// too.
class Choice : public Control, public ZQ::UI::IPopupButtonAction {
public:
    Choice();
    ~Choice() override;

    bool SetAttribute(const QString& name, const QString& value) override;
    void* GetAction(const char* name) override;
    void SetFocus() override;

    void SetMenu(ZQ::UI::IQueryObject* menu) override;
    void SetSelectedIndex(int index) override;
    int GetSelectedIndex() override { return m_selected; }
    const wchar_t* GetText() override { return Control::GetText(); }

protected:
    void ShowText(const QString& text) override;
    QString ShownText() const override;

private:
    class Box;

    Box* Widget() const;
    void Open();

    CMiniComPointerT<Menu> m_menu;
    int m_selected = -1;
};

} // namespace Viewkit
