#include "DllUIWrapper/dlg/StyleDialogs.h"

#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/Dialogs.h"

namespace Varnu::UI::Dlg {
namespace {

class CFontChosen
    : public CFunctionObjectT<CFontChosen, ZQ::UI::INativeFontPanelCallback, CFontChooseDialog::Callback> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnFontSelected(bool chosen, const wchar_t* family, int) override {
        _Call(chosen, chosen && family ? family : L"");
    }
};

class CColorChosen
    : public CFunctionObjectT<CColorChosen, ZQ::UI::INativeColorPanelCallback, CColorChoseDialog::Callback> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnColorSelected(bool chosen, ZQ::Types::ZQColor color) override {
        _Call(chosen, color.red | color.green << 8 | color.blue << 16);
    }
};

} // namespace

void CFontChooseDialog::OpenForFontName(ZQ::UI::INativeWindow* owner, const std::wstring& name,
                                        const Callback& callback) {
    CDllApplication::GetServices()->GetDialogService()->SelectFont(owner, name.c_str(), 0,
                                                                   new CFontChosen(callback));
}

void CColorChoseDialog::Open(ZQ::UI::INativeWindow* owner, unsigned int color, const Callback& callback) {
    const ZQ::Types::ZQColor initial{std::uint8_t(color), std::uint8_t(color >> 8),
                                     std::uint8_t(color >> 16)};
    CDllApplication::GetServices()->GetDialogService()->SelectColor(owner, initial,
                                                                    new CColorChosen(callback));
}

} // namespace Varnu::UI::Dlg
