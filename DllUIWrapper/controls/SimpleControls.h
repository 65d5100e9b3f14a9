#pragma once

#include "DllUIWrapper/controls/ContainerControl.h"
#include "platform/viewkit/Lists.h"

// Wrappers that add a few calls to their base.
namespace Varnu::UI {

class CButton : public CBaseControlT<CButton> {};
class CPanelView : public CBaseControlT<CPanelView> {};

// A number on a control.
class CBadgeView : public CBaseControlT<CBadgeView> {
public:
    void SetBadge(int number) { SetText(std::to_wstring(number)); }
};

class CPlainViewWrapper : public CActionControlT<CPlainViewWrapper, ZQ::UI::IBackgroundColorAction> {
public:
    CPlainViewWrapper() : CActionControlT("IBackgroundColorAction") {}
    void SetBackgroundColor(unsigned int color) { // red is the lowest byte
        m_action(&Action::SetBackgroundColor, color);
    }
};

class CProgressBar : public CActionControlT<CProgressBar, ZQ::UI::IProgressBarAction> {
public:
    CProgressBar() : CActionControlT("IProgressBarAction") {}
    void SetRange(int min, int max) { m_action(&Action::SetRange, min, max); }
    void SetPosition(int position) { m_action(&Action::SetPosition, position); }
    void StepIt() { SetPosition(m_action(&Action::GetPosition) + 1); }
};

// Shows that something is going on.
class CIndicatorViewWrapper : public CActionControlT<CIndicatorViewWrapper, ZQ::UI::IIndicatorViewAction> {
public:
    CIndicatorViewWrapper() : CActionControlT("IIndicatorViewAction") {}
    void Start() { m_action(&Action::Start); }
    void Stop() { m_action(&Action::Stop); }
};

// A grid of tiles. The caller keeps the adapter alive.
class CPagerViewWrapper : public CActionControlT<CPagerViewWrapper, ZQ::UI::IGridViewAction> {
public:
    CPagerViewWrapper() : CActionControlT("IGridViewAction") {}
    void SetAdapter(ZQ::UI::IGridViewAdapter* adapter) { m_action(&Action::SetAdapter, adapter); }
    void NotifyDataSetChanged() { m_action(&Action::NotifyDataSetChanged); }
};

// The picture in which the user frames a part, and the frame.
class CVarnuRectCropControl : public CActionControlT<CVarnuRectCropControl, ZQ::UI::IRectCropViewAction> {
public:
    CVarnuRectCropControl() : CActionControlT("IRectCropViewAction") {}
    void SetHightlightRect(const ZQ::Types::ZQRect& rect) { m_action(&Action::SetHighlightRect, rect); }
};

class CVarnuRectCropBoundControl
    : public CActionControlT<CVarnuRectCropBoundControl, ZQ::UI::IRectCropBoundAction> {
public:
    CVarnuRectCropBoundControl() : CActionControlT("IRectCropBoundAction") {}
    ZQ::Types::ZQRect GetHighLightRect() const { return m_action(&Action::GetHighlightRect); }
    void SetLimitSize(ZQ::Types::ZQSize size) { m_action(&Action::SetLimitSize, size); }
    void SetSize(ZQ::Types::ZQSize size) { m_action(&Action::SetSize, size); }
    void SetPosition(int x, int y) { m_action(&Action::SetPosition, x, y); }
};

} // namespace Varnu::UI
