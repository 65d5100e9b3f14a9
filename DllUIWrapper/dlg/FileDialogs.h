#pragma once

#include <boost/function.hpp>
#include <string>
#include <vector>

namespace ZQ::UI {
struct INativeWindow;
}

namespace Varnu::UI {
class CXmlForm;
}

// The system's file panels. An owner may be null. Filters look like "label|*.a;*.b". Each callback runs once,
// perhaps after the call has returned; when the user cancels, its path is empty.
namespace Varnu::UI::Dlg {

using PathCallback = boost::function<void(const std::wstring& path)>;
using PathsCallback = boost::function<void(bool chosen, const std::vector<std::wstring>& paths)>;
using SaveCallback = boost::function<void(bool chosen, const std::wstring& path)>;

class COpenFileDialog {
public:
    static void Open(ZQ::UI::INativeWindow* owner, bool multi, const std::wstring& filter,
                     const PathsCallback& callback);
    static void Open(ZQ::UI::INativeWindow* owner, const std::wstring& filter, const PathCallback& callback);
    static void OpenFor(CXmlForm* owner, bool multi, const std::wstring& filter,
                        const PathsCallback& callback);
    static void OpenFor(CXmlForm* owner, const std::wstring& filter, const PathCallback& callback);
};

class CSaveFileDialog {
public:
    // The panel itself asks before it gives the path of an existing file.
    static void Open(CXmlForm* owner, const std::wstring& fileName, const std::wstring& filter,
                     const SaveCallback& callback);
};

class CFolderSelectDialog {
public:
    static void Open(ZQ::UI::INativeWindow* owner, const std::wstring& prompt, const PathCallback& callback);
};

} // namespace Varnu::UI::Dlg
