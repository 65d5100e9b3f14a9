#pragma once

#include "platform/viewkit/Services.h"

// What the plain controls offer beside IUIObject. Each interface is asked of a control by its name and lives
// as long as the control. Callbacks are held until another one or null replaces them.
namespace ZQ::UI {

// panel, group, pages. Adding takes one reference; a removed view is destroyed later when nobody else holds
// it.
struct ZORVAN_API IContainerAction {
    virtual ~IContainerAction() = default;
    virtual void AddChild(IUIObject* child) = 0;
    virtual void RemoveChild(IUIObject* child) = 0;
    virtual IUIObject* GetChildAt(int index) = 0;
    virtual int GetChildCount() = 0;
};

struct ZORVAN_API IBackgroundColorAction {
    virtual ~IBackgroundColorAction() = default;
    virtual void SetBackgroundColor(unsigned int color) = 0;
};

struct ZORVAN_API IPageContainer {
    virtual ~IPageContainer() = default;
    virtual void ShowPage(const char* name) = 0;
    virtual void ShowPage(IUIObject* page) = 0;
    virtual const char* GetCurrentPage() = 0; // empty when there is none
};

struct ZORVAN_API ITextViewAction {
    virtual ~ITextViewAction() = default;
    virtual void SetSingleLine(bool singleLine) = 0;
    virtual void SetFont(INativeFont* font) = 0;
    virtual void SetTextColor(INativeColor* color) = 0;
};

// A changed text is reported whoever changed it.
struct ZORVAN_API ITextChangedCallback : IMiniComBase {
    virtual void OnTextChanged(IUIObject* control) = 0;
    virtual void OnKeyDown(int key, bool* handled) = 0;
    virtual void OnChar(wchar_t character) = 0;
};

struct ZORVAN_API IEditViewAction {
    virtual ~IEditViewAction() = default;
    virtual void SetCallback(ITextChangedCallback* callback) = 0;
    virtual int GetCaretX() = 0;
    virtual int GetCaretPos() = 0;
    virtual void SetHint(const wchar_t* hint) = 0;
    virtual void SetReadOnly(bool readOnly) = 0;
};

struct ZORVAN_API IUIRichEditCallback : IMiniComBase {
    virtual void OnReturnKey(bool ctrl) = 0;
};

struct ZORVAN_API IUIRichEditAction {
    virtual ~IUIRichEditAction() = default;
    virtual void SetCallback(IUIRichEditCallback* callback) = 0;
    virtual void SetWantReturn(bool want) = 0;
    virtual bool GetWantReturn() = 0;
    virtual void SetWantCtrlReturn(bool want) = 0;
    virtual bool GetWantCtrlReturn() = 0;
    virtual void SetReadOnly(bool readOnly) = 0;
};

// check: only what the user does is reported.
struct ZORVAN_API IOnCheckedChangeListener : IMiniComBase {
    virtual void OnCheckedChanged(IUIObject* control, bool checked) = 0;
    virtual void OnUICheckedChanged(IUIObject* control, bool checked) = 0;
};

struct ZORVAN_API ICheckableAction {
    virtual ~ICheckableAction() = default;
    virtual void SetChecked(bool checked) = 0;
    virtual bool IsChecked() = 0;
    virtual void SetToolTip(const wchar_t* text) = 0;
    virtual void SetIcon(INativeDrawable* icon) = 0;
    virtual void SetListener(IOnCheckedChangeListener* listener) = 0;
};

// group: a change is reported whoever made it.
struct ZORVAN_API IItemCheckedListener : IMiniComBase {
    virtual void OnItemChecked(IUIObject* group, IUIObject* item) = 0;
};

struct ZORVAN_API IRadioGroupAction {
    virtual ~IRadioGroupAction() = default;
    virtual void CheckItem(const char* name) = 0;
    virtual void CheckItem(IUIObject* item) = 0;
    virtual void ClearChecked() = 0;
    virtual IUIObject* GetCheckedItem() = 0;
    virtual void SetListener(IItemCheckedListener* listener) = 0;
};

struct ZORVAN_API IImageViewAction {
    virtual ~IImageViewAction() = default;
    virtual void SetImage(Services::INativeImage* image) = 0; // null empties it
    virtual void SetDrawable(INativeDrawable* drawable) = 0;
    virtual INativeDrawable* GetDrawable() = 0;
    // Instead of a picture: the letter on a disc in the look's colour of that name.
    virtual void SetLetter(const wchar_t* letter, const char* color) = 0;
};

struct ZORVAN_API IProgressBarAction {
    virtual ~IProgressBarAction() = default;
    virtual void SetRange(int min, int max) = 0;
    virtual void SetPosition(int position) = 0;
    virtual int GetPosition() = 0;
};

struct ZORVAN_API IIndicatorViewAction {
    virtual ~IIndicatorViewAction() = default;
    virtual void Start() = 0;
    virtual void Stop() = 0;
};

struct ZORVAN_API IRectCropViewAction {
    virtual ~IRectCropViewAction() = default;
    virtual void SetHighlightRect(const Types::ZQRect& rect) = 0;
};

struct ZORVAN_API IRectCropBoundAction {
    virtual ~IRectCropBoundAction() = default;
    virtual Types::ZQRect GetHighlightRect() = 0;
    virtual void SetLimitSize(const Types::ZQSize& size) = 0;
    virtual void SetSize(const Types::ZQSize& size) = 0;
    virtual void SetPosition(int x, int y) = 0;
};

} // namespace ZQ::UI
