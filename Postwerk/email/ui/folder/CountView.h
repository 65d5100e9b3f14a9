#pragma once

#include "DllUIWrapper/controls/TextView.h"

namespace Varnu::UI {

// A number beside an entry of the left bar, which hides while it is 0.
class CCountView : public CTextView {
public:
    void SetCount(int count) { __Show(count, L"[" + std::to_wstring(count) + L"]"); }
    void SetBareCount(int count) { __Show(count, std::to_wstring(count)); }

private:
    void __Show(int count, const std::wstring& text) {
        SetText(text);
        SetVisible(count != 0);
    }
};

} // namespace Varnu::UI
