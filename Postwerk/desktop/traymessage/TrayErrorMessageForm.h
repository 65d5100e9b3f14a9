#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "DllUIWrapper/platform/UILoop.h"

#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::UI {

// Shows an error, to be read, copied and looked up. It goes when the person closes it; nobody waits for that,
// and the answers are always 0. UI thread.
class CTrayErrorMessageForm : public CXmlForm {
public:
    static void ShowMessage(const std::wstring& text); // once, while a window says the same
    // It also goes once the draft is sent or deleted, or when something else is said of it. The program
    // doesn't quit over it while it can't have been read yet.
    static void ShowUnsentMail(const boost::shared_ptr<CEMailContext>& context, const std::wstring& text,
                               const std::string& draftId);
    static int ShowModalMessage(const std::wstring& text, const std::wstring& helpAddress);

    CTrayErrorMessageForm() : CXmlForm("tray_error_form.xml") {}
    void BuildUI() override;
    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override;

    void SetMessage(const std::wstring& text) { m_message.SetText(text); }
    // Without one, the help link opens the program's own help.
    void SetHelpUrl(const std::wstring& url) { m_helpUrl = url; }
    void HideCancelBtn() { m_cancel.SetVisible(0); }
    void HideSysMintBtn() { m_minimize.SetVisible(2); }

    // The program doesn't call what follows.
    static int ShowModalMessageEX(const std::wstring& text);

private:
    static CTrayErrorMessageForm* __Create(const std::wstring& text);
    static CTrayErrorMessageForm* __Show(const std::wstring& text);
    static void __CloseFormer(const std::string& draftId);
    void __Copy();
    void __OpenHelp();

    CTextView m_caption;
    CTextView m_message;
    CButton m_copy;
    CButton m_solution; // nothing yet stands behind it
    CButton m_ok;
    CButton m_cancel;
    CButton m_minimize;
    CTextView m_help;
    std::wstring m_helpUrl;
    std::string m_draftId; // of the unsent mail that it speaks of
    CTypedNotifyWrapper m_quitQuestion, m_draftChanged;
    UIPostScope m_read;
};

} // namespace Varnu::UI
