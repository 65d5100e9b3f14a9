#pragma once

#include "kernel/DataObjects.h"
#include "platform/viewkit/Images.h"

// What goes through the clipboard and through drag and drop.

namespace ZQ::UI {

struct IUIObject;

// Filled by whoever gives something away.
struct ZORVAN_API IWriteExchangeData : IMiniComBase {
    virtual void SetText(const wchar_t* text) = 0;
    // Two lists of equal length: IDllStringW names and IDllBuffer contents. The receiver gets real files.
    virtual void SetFiles(IDllList* names, IDllList* contents) = 0;
};

// Told about drags that start on a control.
struct ZORVAN_API IDragSiteCallback : IMiniComBase {
    virtual void OnStartDrag(IUIObject* source, IWriteExchangeData* data) = 0;
    virtual void OnDragSourceCancel(IUIObject* source) = 0;
    virtual void OnDragSourceDrop(IUIObject* source) = 0; // after the target accepted
};

// What is dragged over a control, valid during the call that it is handed to.
struct ZORVAN_API IDragDropParam : IMiniComBase {
    virtual bool HasText() = 0;
    virtual const wchar_t* GetText() = 0;
    virtual bool HasFiles() = 0;
    virtual bool GetFiles(IDllList** out) = 0; // full paths, IDllStringW
};

// Both answer whether the control takes what is dragged.
struct ZORVAN_API IDragDropCallback : IMiniComBase {
    virtual bool OnDrop(IDragDropParam* param) = 0;
    virtual bool OnDragOver(IDragDropParam* param) = 0;
};

} // namespace ZQ::UI

namespace ZQ::Services {

struct ZORVAN_API INativeClipboardService {
    virtual ~INativeClipboardService() = default;
    virtual void SetText(const wchar_t* text) = 0;
    virtual bool GetText(IDllStringW** out) = 0;
    virtual UI::IWriteExchangeData* CreateExchangeData() = 0; // carries no reference
    virtual void SetExchangeData(UI::IWriteExchangeData* data) = 0;
    virtual void SetImage(INativeImage* image) = 0;
    virtual bool HasImage() = 0;
    virtual INativeImage* GetImage() = 0; // carries no reference
    virtual bool HasFiles() = 0;
    virtual bool GetFiles(IDllList** out) = 0; // full paths, IDllStringW
    virtual bool HasUrl() = 0;
    virtual bool GetUrl(IDllStringW** out) = 0; // at most 2048 characters
    // Whether the program where something was copied doesn't hand it over. The others would wait for it many
    // times over, and all windows with them.
    virtual bool IsSilent() = 0;
    // The copied picture as its program gives it. To decode and encode a photo takes seconds. False where
    // that program gives no PNG.
    virtual bool GetPng(IDllBuffer** out) = 0;
};

} // namespace ZQ::Services
