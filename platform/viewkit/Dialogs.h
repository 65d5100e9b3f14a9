#pragma once

#include "kernel/DataObjects.h"
#include "platform/viewkit/Services.h"

namespace ZQ::UI {

struct ZORVAN_API INativeFileDialogCallback : IMiniComBase {
    // Exactly once for each panel, perhaps after the call that opened it has returned. The paths are
    // IDllStringW objects; null when nothing was chosen.
    virtual void OnFileSelected(bool chosen, IDllList* paths) = 0;
};

struct ZORVAN_API INativeFontPanelCallback : IMiniComBase {
    virtual void OnFontSelected(bool chosen, const wchar_t* family, int size) = 0;
};

struct ZORVAN_API INativeColorPanelCallback : IMiniComBase {
    virtual void OnColorSelected(bool chosen, Types::ZQColor color) = 0;
};

enum MessageBoxButtons : int { ButtonsOK = 0, ButtonsOKCancel = 1, ButtonsYesNoCancel = 3 };
enum MessageBoxAnswer : int { AnswerOK = 0, AnswerCancel = 1, AnswerYes = 2, AnswerNo = 3 };

// The system's standard dialogs. An owner may be null. Filters look like "label|*.a;*.b".
struct ZORVAN_API INativeDialogService {
    virtual ~INativeDialogService() = default;
    virtual void OpenFile(INativeWindow* owner, INativeFileDialogCallback* callback, const wchar_t* title,
                          const wchar_t* name, const wchar_t* folder, const wchar_t* button,
                          const wchar_t* filter, bool multiple) = 0;
    virtual void SaveFile(INativeWindow* owner, INativeFileDialogCallback* callback, const wchar_t* title,
                          const wchar_t* name, const wchar_t* folder, const wchar_t* button,
                          const wchar_t* filter) = 0;
    virtual void SelectFolder(INativeWindow* owner, const wchar_t* prompt,
                              INativeFileDialogCallback* callback) = 0;

    // Blocks until answered; posted tasks run meanwhile. Escape and closing answer AnswerCancel, or AnswerOK
    // where that is the only button. Icon, style and flags change nothing here.
    virtual int MessageBox(INativeWindow* owner, const wchar_t* text, const wchar_t* caption, int buttons,
                           int icon, int style, int flags) = 0;
    virtual void Toast(const wchar_t* text) = 0;

    virtual void SelectFont(INativeWindow* owner, const wchar_t* family, int size,
                            INativeFontPanelCallback* callback) = 0;
    virtual void SelectColor(INativeWindow* owner, Types::ZQColor color,
                             INativeColorPanelCallback* callback) = 0;
};

} // namespace ZQ::UI
