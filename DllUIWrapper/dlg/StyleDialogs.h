#pragma once

#include <boost/function.hpp>

#include <string>

namespace ZQ::UI {
struct INativeWindow;
}

// The system's font and colour panels. An owner may be null. Each callback runs once, also for a cancel.
namespace Varnu::UI::Dlg {

class CFontChooseDialog {
public:
    using Callback = boost::function<void(bool chosen, const std::wstring& family)>;

    // An empty name preselects nothing.
    static void OpenForFontName(ZQ::UI::INativeWindow* owner, const std::wstring& name,
                                const Callback& callback);
};

class CColorChoseDialog {
public:
    using Callback = boost::function<void(bool chosen, unsigned int color)>; // red is the lowest byte

    static void Open(ZQ::UI::INativeWindow* owner, unsigned int color, const Callback& callback);
};

} // namespace Varnu::UI::Dlg
