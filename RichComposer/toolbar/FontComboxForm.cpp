#include "RichComposer/toolbar/FontComboxForm.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {

void FontComboxForm::ShowDemo() {
    const auto form = boost::make_shared<FontComboxForm>();
    form->BuildUI();
    form->ShowNoActive();
}

void FontComboxForm::BuildUI() {
    CPopupBaseFormT::BuildUI();
    m_list.Attach(FindControl("layout_root2"));
    m_systemFont.Attach(FindControl("system_font"));
}

void FontComboxForm::SetLimitSize(int width, int height) {
    if (auto* const window = GetNativeWindow())
        window->SetSizeLimits({width, height}, {});
}

void FontComboxForm::EnableResize(bool enable) {
    if (auto* const window = GetNativeWindow())
        window->SetResizable(enable);
}

void FontComboxForm::ShowAt(int x, int y, int width, int height) {
    Resize(width, height);
    MoveTo(x, y);
    ShowNoActive();
}

void FontComboxForm::__OnItemSelected(int index) {
    CallCopy(m_callback, index);
    Close();
}

} // namespace Varnu::UI
