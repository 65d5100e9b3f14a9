#pragma once

#include "Postwerk/notify/TipMessagePanel.h"
#include "tests/viewkit/Helpers.h"

// The main window's note on what takes a while.
class TipBar {
public:
    TipBar() { G::TipMessagePanel()->Attach(m_window["bar"]); }
    ~TipBar() { G::TipMessagePanel()->Release(); }
    std::wstring Text() const { return m_window["app_msg"]->GetText(); }

private:
    TestWindow m_window{
        R"(<window><panel name="bar"><text name="app_msg"/><progress name="progress_bar"/></panel></window>)"};
};
