#pragma once

#include "RichComposer/control/RichComposerView.h"
#include "RichComposer/toolbar/ToolPopup.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

// Offers alignment and indentation for the page in the browser control `editor`.
class CJustifyForm : public CToolPopupT<CJustifyForm> {
public:
    static void Popup(ZQ::UI::IUIObject* anchor, ZQ::UI::IUIObject* editor) {
        const auto form = boost::make_shared<CJustifyForm>();
        form->m_view.Attach(editor);
        form->BuildUI();
        form->_ShowBelow(anchor, -24);
        form->FindControl("tb_editor_justifyleft")->SetFocus(); // the arrows lead on to the others
    }

    CJustifyForm() : CToolPopupT("email/email_editor_toolbar_align.xml") {}

    void BuildUI() override {
        CToolPopupT::BuildUI();
        for (const std::string where : {"left", "center", "right"})
            _AddChoice(FindControl("tb_editor_justify" + where),
                       [this, where] { m_view.ChangeJustify(where); });
        _AddChoice(FindControl("tb_editor_indent"), [this] { m_view.DoIndent(); });
        _AddChoice(FindControl("tb_editor_outdent"), [this] { m_view.DoOutdent(); });
    }

private:
    UI::CRichComposer m_view;
};

} // namespace Varnu::PluginNS
