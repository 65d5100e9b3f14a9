#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/form/FormScreenUtils.h"
#include "DllUIWrapper/form/PopupBaseForm.h"

#include <list>

namespace Varnu::PluginNS {

// A pop-up below a button of the toolbar. It has the keyboard; the editor's page keeps its selection
// meanwhile.
template <class Form>
class CToolPopupT : public UI::CPopupBaseFormT<Form> {
public:
    using UI::CPopupBaseFormT<Form>::CPopupBaseFormT;

    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        handled = this->_CloseOnEscape(info);
    }

protected:
    void _ShowBelow(ZQ::UI::IUIObject* anchor, int shiftX) {
        constexpr int kOverlap = 20; // the layouts' "shift" makes up for it
        const auto place = UI::CFormScreenUtils::GetScreenRect(anchor);
        this->MoveTo(place.x + shiftX, place.y + place.height - kOverlap);
        this->Show();
    }
    // A click on the control runs the action and closes the pop-up.
    UI::CPlainViewWrapper& _AddChoice(ZQ::UI::IUIObject* control, const boost::function<void()>& action) {
        UI::CPlainViewWrapper& choice = m_choices.emplace_back();
        choice.Attach(control, [this, action] {
            action();
            this->Close();
        });
        return choice;
    }

private:
    std::list<UI::CPlainViewWrapper> m_choices;
};

} // namespace Varnu::PluginNS
