#include "DllUIWrapper/dlg/MessageBoxDialog.h"

#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/Dialogs.h"

namespace Varnu::UI {

namespace Dlg {

namespace {

enum Style : int { Tell = 1, Ask = 2 };

int Show(ZQ::UI::INativeWindow* owner, const std::wstring& text, ZQ::UI::MessageBoxButtons buttons,
         Style style) {
    return CDllApplication::GetServices()->GetDialogService()->MessageBox(owner, text.c_str(), L"", buttons,
                                                                          0, style, 0);
}

} // namespace

int MessageBoxDialog::ShowMessage(CXmlForm* owner, const std::wstring& text) {
    return Show(owner ? owner->GetNativeWindow() : nullptr, text, ZQ::UI::ButtonsOK, Tell);
}

int MessageBoxDialog::ShowMessageOKCancel(ZQ::UI::INativeWindow* owner, const std::wstring& text) {
    return Show(owner, text, ZQ::UI::ButtonsOKCancel, Ask);
}

int MessageBoxDialog::ShowMessageOKNOCancel(ZQ::UI::INativeWindow* owner, const std::wstring& text) {
    return Show(owner, text, ZQ::UI::ButtonsYesNoCancel, Ask);
}

} // namespace Dlg

void IMessageBoxAction::ShowMessage(const std::wstring& text) {
    Dlg::MessageBoxDialog::ShowMessage(nullptr, text);
}

int IMessageBoxAction::ShowModalMessageYesNo(const std::wstring& text) {
    switch (Dlg::MessageBoxDialog::ShowMessageOKCancel(nullptr, text)) {
    case ZQ::UI::AnswerOK:
        return 1;
    case ZQ::UI::AnswerCancel:
        return 2;
    default:
        return 3;
    }
}

int IMessageBoxAction::ShowModalMessageYesNoCancel(const std::wstring& text) {
    switch (Dlg::MessageBoxDialog::ShowMessageOKNOCancel(nullptr, text)) {
    case ZQ::UI::AnswerYes:
        return 1;
    case ZQ::UI::AnswerNo:
        return 3;
    default:
        return 2;
    }
}

} // namespace Varnu::UI
