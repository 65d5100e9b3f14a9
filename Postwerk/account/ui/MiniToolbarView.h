#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"

namespace Varnu::UI {

// The head of the login form, with the button that offers the languages. UI thread.
class CMiniToolbarView : public CBaseControlT<CMiniToolbarView> {
public:
    void OnAttach();

private:
    CButton m_language;
};

} // namespace Varnu::UI
