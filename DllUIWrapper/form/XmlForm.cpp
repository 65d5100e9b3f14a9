#include "DllUIWrapper/form/XmlForm.h"

#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/Services.h"

#include <stdexcept>

namespace Varnu::UI {

using namespace ZQ::Types;
using ZQ::UI::INativeWindow;

// Hands on to the form what forms react to.
class CDummyNativeWindowListener
    : public CBaseMiniComImplT<CDummyNativeWindowListener, ZQ::UI::INativeWindowListener> {
public:
    explicit CDummyNativeWindowListener(CXmlForm& form) : m_form(form) {}

    void Opened() override { m_form.OnOpened(); }
    void Closing(bool& cancel) override { m_form.Closing(cancel); }
    void Closed() override { m_form.OnClosed(); }
    void Destroying() override { m_form.Destroying(); }
    void OnDeactivated() override { m_form.OnLostFocus(); }
    void OnMinimized() override { m_form.OnMinimized(); }
    void OnClickOnOtherWin(INativeWindow* window) override { m_form.OnClickOnOtherWin(window); }
    void KeyDown(const NativeWindowKeyInfo& info, bool& handled) override { m_form.KeyDown(info, handled); }

    void OnMoving(ZQRect&, bool) override {}
    void OnSized() override {}
    void OnEnabled() override {}
    void OnDisabled() override {}
    void OnActivated() override {}
    void Destroyed() override {}
    void OnGotFocus() override {}
    void OnLostFocus() override {}
    void Paint(const ZQRect&) override {}
    void LeftButtonDown(const NativeWindowMouseInfo&) override {}
    void LeftButtonUp(const NativeWindowMouseInfo&) override {}
    void LeftButtonDoubleClick(const NativeWindowMouseInfo&) override {}
    void RightButtonDown(const NativeWindowMouseInfo&) override {}
    void RightButtonUp(const NativeWindowMouseInfo&) override {}
    void RightButtonDoubleClick(const NativeWindowMouseInfo&) override {}
    void MiddleButtonDown(const NativeWindowMouseInfo&) override {}
    void MiddleButtonUp(const NativeWindowMouseInfo&) override {}
    void MiddleButtonDoubleClick(const NativeWindowMouseInfo&) override {}
    void HorizontalWheel(const NativeWindowMouseInfo&) override {}
    void VerticalWheel(const NativeWindowMouseInfo&) override {}
    void MouseMoving(const NativeWindowMouseInfo&) override {}
    void MouseEntered() override {}
    void MouseLeaved() override {}
    void KeyUp(const NativeWindowKeyInfo&) override {}
    void SysKeyDown(const NativeWindowKeyInfo&) override {}
    void SysKeyUp(const NativeWindowKeyInfo&) override {}
    void Char(const NativeWindowCharInfo&) override {}
    void OnNcHitTest(const NativeWindowMouseInfo&, ZQ::UI::HitTestResult&) override {}

private:
    CXmlForm& m_form;
};

namespace {

INativeWindow* CreateWindow(CXmlForm* parent, const std::string& layout) {
    ZQ::UI::INativeXmlUIService* service = CDllApplication::GetServices()->GetXmlUIService();
    INativeWindow* window = parent ? service->CreateChildWindow(parent->GetNativeWindow(), layout.c_str())
                                   : service->CreateNativeWindow(layout.c_str());
    if (!window)
        throw std::runtime_error("no window can be made from " + layout);
    return window;
}

} // namespace

CXmlForm::CXmlForm(const std::string& layout) {
    __Bind(CreateWindow(nullptr, layout));
}

CXmlForm::CXmlForm(CXmlForm* parent, const std::string& layout) {
    __Bind(CreateWindow(parent, layout));
}

CXmlForm::CXmlForm(INativeWindow* window) {
    __Bind(window);
}

CXmlForm::~CXmlForm() {
    // A form that was given up before it was built leaves a window that nobody would close.
    if (GetNativeWindow()) {
        __Unbind();
        m_window->Close(1);
    }
}

void CXmlForm::__Bind(INativeWindow* window) {
    m_window = window;
    m_listener = new CDummyNativeWindowListener(*this);
    m_window->SetOwner(this);
    m_window->AddListener(m_listener.Get());
}

void CXmlForm::__Unbind() {
    m_window->RemoveListener(m_listener.Get());
    m_window->SetOwner(nullptr);
}

void CXmlForm::_LeaveWindow() {
    __Unbind();
    _OnFormDestroy();
}

void CXmlForm::Destroying() {
    _LeaveWindow();
    delete this;
}

void CXmlForm::_OnFormDestroy() {
    m_windowGone = true;
}

void CXmlForm::BuildUI() {
    _BuildUILanguage();
}

void CXmlForm::ShowNoActive() {
    m_window->ShowNoActivate();
}

void CXmlForm::Show() {
    m_window->Show();
}

void CXmlForm::Close() {
    m_window->Close(1);
}

bool CXmlForm::_CloseOnEscape(const NativeWindowKeyInfo& info) {
    const bool isEscape = info.key == ZQ::Types::KeyEscape;
    if (isEscape)
        Close();
    return isEscape;
}

void CXmlForm::SetForegroundWindow() {
    m_window->SetForeground();
}

void* CXmlForm::QueryInterface(const std::string&) {
    return nullptr;
}

void CXmlForm::Closing(bool&) {}
void CXmlForm::OnClickOnOtherWin(INativeWindow*) {}
void CXmlForm::KeyDown(const NativeWindowKeyInfo&, bool&) {}
void CXmlForm::OnLostFocus() {}
void CXmlForm::OnClosed() {}
void CXmlForm::OnOpened() {}
void CXmlForm::OnMinimized() {}
void CXmlForm::_OnFormActivate(bool) {}
void CXmlForm::_BuildUILanguage() {}
void CXmlForm::_OnThemeChanged() {}

ZQ::UI::IUIObject* CXmlForm::FindControl(const std::string& name) const {
    return m_window->FindControl(name.c_str());
}

void CXmlForm::Resize(int width, int height) {
    const ZQRect rect = GetWindowRect();
    m_window->SetRect({rect.x, rect.y, width, height});
}

void CXmlForm::BringWindowToTop() {
    if (IsIconic())
        m_window->SetShowState(ZQ::UI::ShowNormal);
    else
        m_window->SetForeground();
}

void CXmlForm::SetParent(CXmlForm* parent) {
    m_window->SetParent(parent ? parent->GetNativeWindow() : nullptr);
}

void CXmlForm::SetWindowsText(const std::wstring& text, bool alsoCaption) {
    m_window->SetTitle(text.c_str());
    if (ZQ::UI::IUIObject* caption = alsoCaption ? FindControl("caption_tex") : nullptr)
        caption->SetText(text.c_str());
}

} // namespace Varnu::UI
