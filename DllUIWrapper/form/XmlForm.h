#pragma once

#include "platform/viewkit/Window.h"

#include <boost/enable_shared_from_this.hpp>
#include <boost/shared_ptr.hpp>
#include <string>

namespace ZQ::Services {
struct INativeImage;
}

namespace Varnu::UI {

class CDummyNativeWindowListener;

// A window built from a layout. Create it with new, call BuildUI and show it: it deletes itself when its
// window is destroyed, which happens after a close that Closing did not refuse. A form that is still held
// then does nothing more. UI thread only.
class CXmlForm {
public:
    // The first two throw when the layout gives no window.
    explicit CXmlForm(const std::string& layout);
    CXmlForm(CXmlForm* parent, const std::string& layout);
    explicit CXmlForm(ZQ::UI::INativeWindow* window);
    CXmlForm(const CXmlForm&) = delete;
    CXmlForm& operator=(const CXmlForm&) = delete;
    virtual ~CXmlForm();

    // What forms override; an override of BuildUI calls its base first.
    virtual void* QueryInterface(const std::string& name);
    virtual void BuildUI();
    virtual void Destroying();
    virtual void Closing(bool& cancel);
    virtual void OnClickOnOtherWin(ZQ::UI::INativeWindow* window);
    virtual void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled);
    virtual void OnLostFocus();
    virtual void OnClosed();
    virtual void OnOpened();
    virtual void OnMinimized();
    virtual void ShowNoActive();
    virtual void Show();
    virtual void Close();
    virtual void SetForegroundWindow();
    virtual void _OnFormDestroy();
    virtual void _OnFormActivate(bool active);
    virtual void _BuildUILanguage();
    virtual void _OnThemeChanged();

    // Null once the window has been destroyed.
    ZQ::UI::INativeWindow* GetNativeWindow() const { return m_windowGone ? nullptr : m_window.Get(); }
    // Null when the layout has no control of that name.
    ZQ::UI::IUIObject* FindControl(const std::string& name) const;
    ZQ::UI::IUIObject* _FindControl(const std::string& name) const { return FindControl(name); }
    std::string GetId() const { return m_window->GetId(); }

    ZQ::Types::ZQRect GetWindowRect() const { return m_window->GetRect(); }
    void Resize(int width, int height);
    void MoveTo(int x, int y) { m_window->MoveTo(x, y); }

    void Hide() { m_window->Hide(); }
    void ShowMax() { m_window->SetShowState(ZQ::UI::ShowMaximized); }
    void ShowModal(CXmlForm* parent) { m_window->ShowModal(parent->GetNativeWindow()); }
    // Restores a minimized window, brings any other one to the front.
    void BringWindowToTop();
    void SetFullScreen(bool fullScreen) { m_window->SetFullScreen(fullScreen); }
    bool IsVisible() const { return m_window->GetShowState() != ZQ::UI::ShowHidden; }
    bool IsIconic() const { return m_window->GetShowState() == ZQ::UI::ShowMinimized; }
    bool IsFullScreen() const { return m_window->GetShowState() == ZQ::UI::ShowFullScreen; }
    bool IsForegroundWindow() const { return m_window->IsForeground(); }

    void SetWindowAlpha(int alpha) { m_window->SetOpacity(alpha); }
    void TopMost() { m_window->SetTopMost(true); }
    void SetNoTaskBar(bool noTaskBar) { m_window->SetNoTaskBar(noTaskBar); }
    void DisableActivate() { m_window->SetEnableActivate(false); }
    bool IsEnabledActivate() const { return m_window->IsEnableActivate(); }
    // Null detaches the window from its parent.
    void SetParent(CXmlForm* parent);
    bool IsChildForm() const { return m_window->GetParent() != nullptr; }

    // The window's title and, with the flag, also the text of the control "caption_tex".
    void SetWindowsText(const std::wstring& text, bool alsoCaption);
    void SetWindowIcon(ZQ::Services::INativeImage*) {}

protected:
    bool _CloseOnEscape(const ZQ::Types::NativeWindowKeyInfo& info); // false for any other key
    // The form's part in the end of its window.
    void _LeaveWindow();

private:
    void __Bind(ZQ::UI::INativeWindow* window);
    void __Unbind();

    CMiniComPointerT<ZQ::UI::INativeWindow> m_window; // kept until the form goes, as late tasks may use it
    bool m_windowGone = false;
    CMiniComPointerT<CDummyNativeWindowListener> m_listener;
};

// A form that others may hold by shared pointers. Form is the class that derives from this one; make it with
// boost::make_shared. From BuildUI until its window is destroyed it also holds itself.
template <class Form, class Base = CXmlForm>
class CXmlFormT : public Base, public boost::enable_shared_from_this<Form> {
public:
    using Base::Base;

    void BuildUI() override {
        m_self = this->shared_from_this();
        Base::BuildUI();
    }

    void Destroying() override {
        const boost::shared_ptr<Form> self = std::move(m_self);
        this->_LeaveWindow();
    }

private:
    boost::shared_ptr<Form> m_self;
};

} // namespace Varnu::UI
