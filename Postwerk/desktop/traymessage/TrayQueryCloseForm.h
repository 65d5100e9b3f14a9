#pragma once

#include "DllUIWrapper/controls/Checkbox.h"
#include "DllUIWrapper/controls/RadioBoxView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/form/XmlForm.h"

namespace Varnu::UI {

// Asks whether closing the main window ends the program or lets it go on in the status bar. UI thread.
class CTrayQueryCloseForm : public CXmlFormT<CTrayQueryCloseForm> {
public:
    // 0: the window stays; 1: hide it; 2: quit; 3 and 4: the same two, from now on.
    static int ShowModalMessage(); // waits for the answer
    static void ShowMessage();     // without a way to cancel, and nobody waits

    CTrayQueryCloseForm() : CXmlFormT("tray_soft_close.xml") {}
    void BuildUI() override;
    void OnClosed() override { m_closed = true; }

private:
    void __Answer();

    CTextView m_caption;
    CRadioBoxView m_hide;
    CRadioBoxView m_quit;
    CCheckbox m_remember;
    CButton m_ok;
    CButton m_cancel;
    int m_answer = 0;
    bool m_closed = false;
};

} // namespace Varnu::UI
