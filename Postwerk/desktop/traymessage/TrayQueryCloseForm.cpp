/*
 * Asks what closing should do and packs the choice into one number. ShowModalMessage runs the UI
 * loop itself until OnClosed sets m_closed or the loop ends.
 */
#include "Postwerk/desktop/traymessage/TrayQueryCloseForm.h"

#include "DllUIWrapper/platform/DllApplication.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {

int CTrayQueryCloseForm::ShowModalMessage() {
    // The shared pointer keeps the form beyond its closing, so that m_closed and m_answer can
    // still be read.
    const auto form = boost::make_shared<CTrayQueryCloseForm>();
    form->BuildUI();
    form->TopMost();
    form->Show();
    while (!form->m_closed && CDllApplication::RunLoop()) {
    }
    return form->m_answer;
}

void CTrayQueryCloseForm::ShowMessage() {
    const auto form = boost::make_shared<CTrayQueryCloseForm>();
    form->BuildUI();
    form->m_cancel.SetVisible(0);
    form->Show();
}

void CTrayQueryCloseForm::BuildUI() {
    CXmlFormT::BuildUI();
    m_caption.Attach(FindControl("caption_tex"));
    m_hide.Attach(FindControl("mini_software"));
    m_quit.Attach(FindControl("exit_software"));
    m_remember.Attach(FindControl("remember_result"));
    m_ok.Attach(FindControl("ok"));
    m_cancel.Attach(FindControl("cancel"));
    SetWindowsText(m_caption.GetText(), false);
    m_ok.SetOnClick([this] { __Answer(); });
    m_cancel.SetOnClick([this] { Close(); });
}

void CTrayQueryCloseForm::__Answer() {
    // Remembering adds 2 to the plain answer: quit with the box ticked is 2 + 2 = 4.
    m_answer = (m_quit.IsChecked() ? 2 : 1) + (m_remember.IsChecked() ? 2 : 0);
    Close();
}

} // namespace Varnu::UI
