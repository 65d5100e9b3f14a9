#pragma once

#include "platform/viewkit/Application.h"

#include <string>

// The menu bar, and the menu of the program's icon. Where the desktop has no place for a menu there is none.
// UI thread.
namespace Varnu::UI {

class CXmlForm;

// The form answers for the mails that it shows; it lives as long as the program runs.
void SetMainMenu(const CMiniComPointerT<ZQ::UI::INativeApplication>& application, CXmlForm* mainForm,
                 const std::string& menuPath);
void SetDockerMenu(const CMiniComPointerT<ZQ::UI::INativeApplication>& application,
                   const std::string& menuPath);

} // namespace Varnu::UI
