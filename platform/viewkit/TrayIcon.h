#pragma once

#include "platform/viewkit/Object.h"

namespace ZQ::UI {

struct INativeDrawable;

// The program's item in the status bar: an object of the class "trayicon", which offers "ITrayIcon". Where
// the desktop has no status bar, every call does nothing.
struct ZORVAN_API ITrayIcon : IQueryObject {
    virtual void SetDrawable(INativeDrawable* drawable) = 0;
    virtual void SetTitle(const wchar_t* title) = 0;
    // One click of the person fires one event, once, also as part of a double click.
    virtual void SetOnClick(IGuiNotifyEvent* event) = 0;
    virtual void SetOnMenu(IGuiNotifyEvent* event) = 0;
    virtual void SetOnMiddleClick(IGuiNotifyEvent* event) = 0;
    virtual void SetBadge(int count) = 0;
    virtual void Show() = 0;
    virtual void Leave() = 0;
    // Where a panel that belongs to the item opens, on the screen.
    virtual Types::ZQPoint GetPosition() = 0;
};

} // namespace ZQ::UI
