#include "DllUIWrapper/dlg/FileDialogs.h"

#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/Dialogs.h"

namespace Varnu::UI::Dlg {

namespace {

class NativeFileDialogCallbackProxy
    : public CFunctionObjectT<NativeFileDialogCallbackProxy, ZQ::UI::INativeFileDialogCallback,
                              PathsCallback> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnFileSelected(bool chosen, IDllList* list) override {
        std::vector<std::wstring> paths;
        DllUtils::DllListToWStringList(list, paths);
        _Call(chosen, paths);
    }
};

ZQ::UI::INativeDialogService* Dialogs() {
    return CDllApplication::GetServices()->GetDialogService();
}

ZQ::UI::INativeWindow* WindowOf(CXmlForm* form) {
    return form ? form->GetNativeWindow() : nullptr;
}

// Reduces an answer to the first path.
PathsCallback ForOnePath(const SaveCallback& callback) {
    return [callback](bool chosen, const std::vector<std::wstring>& paths) {
        const bool found = chosen && !paths.empty();
        CallCopy(callback, found, found ? paths.front() : std::wstring());
    };
}

PathsCallback ForOnePath(const PathCallback& callback) {
    return ForOnePath(SaveCallback([callback](bool, const std::wstring& path) { CallCopy(callback, path); }));
}

} // namespace

void COpenFileDialog::Open(ZQ::UI::INativeWindow* owner, bool multi, const std::wstring& filter,
                           const PathsCallback& callback) {
    Dialogs()->OpenFile(owner, new NativeFileDialogCallbackProxy(callback), L"", L"", L"", L"",
                        filter.c_str(), multi);
}

void COpenFileDialog::Open(ZQ::UI::INativeWindow* owner, const std::wstring& filter,
                           const PathCallback& callback) {
    Open(owner, false, filter, ForOnePath(callback));
}

void COpenFileDialog::OpenFor(CXmlForm* owner, bool multi, const std::wstring& filter,
                              const PathsCallback& callback) {
    Open(WindowOf(owner), multi, filter, callback);
}

void COpenFileDialog::OpenFor(CXmlForm* owner, const std::wstring& filter, const PathCallback& callback) {
    Open(WindowOf(owner), filter, callback);
}

void CSaveFileDialog::Open(CXmlForm* owner, const std::wstring& fileName, const std::wstring& filter,
                           const SaveCallback& callback) {
    Dialogs()->SaveFile(WindowOf(owner), new NativeFileDialogCallbackProxy(ForOnePath(callback)), L"Zorvan",
                        fileName.c_str(), L"", L"", filter.c_str());
}

void CFolderSelectDialog::Open(ZQ::UI::INativeWindow* owner, const std::wstring& prompt,
                               const PathCallback& callback) {
    Dialogs()->SelectFolder(owner, prompt.c_str(), new NativeFileDialogCallbackProxy(ForOnePath(callback)));
}

} // namespace Varnu::UI::Dlg
