#pragma once

#include "DllUIWrapper/controls/BaseControl.h"
#include "platform/viewkit/Controls.h"

namespace Varnu::UI {

class CImageView : public CActionControlT<CImageView, ZQ::UI::IImageViewAction> {
public:
    CImageView() : CActionControlT("IImageViewAction") {}
    // Null empties it.
    void SetImage(ZQ::Services::INativeImage* image) { m_action(&Action::SetImage, image); }
    void SetResourceDrawable(const std::string& name);
    void SetLetter(const std::wstring& letter, const std::string& color) {
        m_action(&Action::SetLetter, letter.c_str(), color.c_str());
    }
    ZQ::UI::INativeDrawable* GetDrawable() const { return m_action(&Action::GetDrawable); }
};

} // namespace Varnu::UI
