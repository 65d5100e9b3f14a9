#pragma once

#include "platform/viewkit/Images.h"

// The component with which a person takes a picture of a part of the screen. UI thread.
inline constexpr char kScreenCaptureId[] = "com.dorvel.mm.plugin.screencapture";

// Gets exactly one call for each capture.
struct ZORVAN_API IScreenCaptureCallback : IMiniComBase {
    virtual void OnGetImage(ZQ::Services::INativeImage* image) = 0;
    virtual void OnCancel() = 0;
};

struct ZORVAN_API IScreenCaptureLib : IMiniComBase {
    virtual void StartCapture() = 0; // returns at once
    virtual void SetCallback(IScreenCaptureCallback* callback) = 0;
};
