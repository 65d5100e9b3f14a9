#include "Postwerk/account/ui/MiniToolbarView.h"

#include "DllUIWrapper/controls/menu/MenuCallback.h"
#include "DllUIWrapper/controls/menu/PopupMenuWrapper.h"
#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "LinguaPack/LanguageManager.h"
#include "Postwerk/helper/ProgramLanguage.h"

namespace Varnu::UI {
namespace {

const auto& Languages() {
    return CSingletonSupportT<LangNS::CLanguageManager>::GetInstance()->m_languages;
}

void ChooseLanguage(int index) {
    const std::string& code = Languages().at(index)->file;
    if (code == LangUtils::GetCurrentLanguage())
        return;
    const bool stored = ProgramLanguage::Choose(code);
    Dlg::CToastDialog::ShowMessage(
        LangUtils::GetMText(stored ? "language_after_restart" : "The settings could not be saved."));
}

void OfferLanguages() {
    const std::string current = LangUtils::GetCurrentLanguage();
    if (current != "en" && current != "cn")
        return;
    CPopupMenuWrapper menu;
    menu.Create();
    menu.SetCallback(new CMenuFunction(ChooseLanguage));
    int index = 0;
    for (const auto& language : Languages())
        menu.SetSelected(menu.AddItem(CCodecConvertHelper::Utf8ToUnicode(language->name), index++),
                         language->file == current);
    menu.PopupAtClick();
}

} // namespace

void CMiniToolbarView::OnAttach() {
    m_language.Attach(FindControl("btn_language"), OfferLanguages);
}

} // namespace Varnu::UI
