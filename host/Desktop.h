#pragma once

// What a desktop does around an application. All but the first need the plug-ins loaded.
namespace Desktop {

// Any but the UI thread; returns when it is done. False when the program ends first.
bool RaiseMainWindow();
// Chooses English for a person who has never chosen a language, unless the desktop speaks Chinese.
void ChooseFirstLanguage();
// Says so once the window is up.
void WarnIfNothingCanBeKept();

} // namespace Desktop
