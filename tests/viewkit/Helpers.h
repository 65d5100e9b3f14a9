/*
 * Gives the tests small callback objects and a window that is built from layout text and cleans up
 * after itself. TestWindow registers its layout, creates the window from it, attaches a Diary and
 * lets the toolkit settle before the test goes on; its destructor closes the window and settles
 * again. The Diary records what the window reports and answers its questions from flags that a
 * test may change at any time. The function wrappers carry lambdas into the toolkit's interfaces,
 * so what a lambda captures by reference must outlive its last call.
 */
#pragma once

#include "platform/viewkit/Application.h"
#include "platform/viewkit/Controls.h"
#include "platform/viewkit/HotKeys.h"
#include "platform/viewkit/Services.h"
#include "platform/viewkit/Testing.h"

#include <functional>
#include <string>
#include <vector>

// Callback objects of the toolkit made from functions.
struct FunctionTask : CBaseMiniComImplT<FunctionTask, ZQ::Services::IAyncTask> {
    explicit FunctionTask(std::function<void()> function) : function(std::move(function)) {}
    void Run() override { function(); }
    std::function<void()> function;
};

// Both arguments of the event are dropped, so a handler shared by several controls has to capture
// which one it belongs to.
struct FunctionEvent : CBaseMiniComImplT<FunctionEvent, ZQ::UI::IGuiNotifyEvent> {
    explicit FunctionEvent(std::function<void()> function) : function(std::move(function)) {}
    void Fire(ZQ::UI::IUIObject*, IMiniComBase*) override { function(); }
    std::function<void()> function;
};

struct FunctionKey : CBaseMiniComImplT<FunctionKey, ZQ::Services::INativeHotKeyCallback> {
    explicit FunctionKey(std::function<void(ZQ::UI::INativeWindow*)> function)
        : function(std::move(function)) {}
    void OnKey(ZQ::UI::IQueryObject* object) override {
        // The cast is not checked at run time: the string and the type must name the same
        // interface.
        function(static_cast<ZQ::UI::INativeWindow*>(object->GetAction("INativeWindow")));
    }
    std::function<void(ZQ::UI::INativeWindow*)> function;
};

// Writes down what a window tells, and may refuse to close or take keys.
struct Diary : CBaseMiniComImplT<Diary, ZQ::UI::INativeWindowListener> {
    // Holds names in the order of arrival. Callbacks with empty bodies leave no trace, so a test
    // can compare the whole list without noise from painting or focus.
    std::vector<std::string> events;
    std::vector<int> keys;
    bool refuse = false, takeKeys = false;
    // Starts as a lambda that does nothing, because Destroying calls it without a test and an
    // empty std::function would throw.
    std::function<void()> onDestroying = [] {};

    void OnMoving(ZQ::Types::ZQRect&, bool) override {}
    void OnSized() override {}
    void OnEnabled() override {}
    void OnDisabled() override {}
    void OnActivated() override {}
    void OnDeactivated() override { events.push_back("deactivated"); }
    void Opened() override { events.push_back("opened"); }
    void Closing(bool& cancel) override {
        events.push_back("closing");
        // Overwrites the flag either way, so a true already in it is lost while refuse is false.
        cancel = refuse;
    }
    void Closed() override { events.push_back("closed"); }
    void Destroying() override {
        // Recorded before the hook runs, so the hook already finds this entry at the end of the
        // list.
        events.push_back("destroying");
        onDestroying();
    }
    void Destroyed() override {}
    void OnMinimized() override { events.push_back("minimized"); }
    void OnClickOnOtherWin(ZQ::UI::INativeWindow*) override { events.push_back("other window"); }
    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        // The key is noted whether or not it is then taken.
        keys.push_back(info.key);
        handled = takeKeys;
    }
    void OnGotFocus() override {}
    void OnLostFocus() override {}
    void Paint(const ZQ::Types::ZQRect&) override {}
    void LeftButtonDown(const ZQ::Types::NativeWindowMouseInfo&) override {}
    void LeftButtonUp(const ZQ::Types::NativeWindowMouseInfo&) override {}
    void LeftButtonDoubleClick(const ZQ::Types::NativeWindowMouseInfo&) override {}
    void RightButtonDown(const ZQ::Types::NativeWindowMouseInfo&) override {}
    void RightButtonUp(const ZQ::Types::NativeWindowMouseInfo&) override {}
    void RightButtonDoubleClick(const ZQ::Types::NativeWindowMouseInfo&) override {}
    void MiddleButtonDown(const ZQ::Types::NativeWindowMouseInfo&) override {}
    void MiddleButtonUp(const ZQ::Types::NativeWindowMouseInfo&) override {}
    void MiddleButtonDoubleClick(const ZQ::Types::NativeWindowMouseInfo&) override {}
    void HorizontalWheel(const ZQ::Types::NativeWindowMouseInfo&) override {}
    void VerticalWheel(const ZQ::Types::NativeWindowMouseInfo&) override {}
    void MouseMoving(const ZQ::Types::NativeWindowMouseInfo&) override {}
    void MouseEntered() override {}
    void MouseLeaved() override {}
    void KeyUp(const ZQ::Types::NativeWindowKeyInfo&) override {}
    void SysKeyDown(const ZQ::Types::NativeWindowKeyInfo&) override {}
    void SysKeyUp(const ZQ::Types::NativeWindowKeyInfo&) override {}
    void Char(const ZQ::Types::NativeWindowCharInfo&) override {}
    void OnNcHitTest(const ZQ::Types::NativeWindowMouseInfo&, ZQ::UI::HitTestResult&) override {}
};

inline ZQ::UI::INativeServiceContainer& Services() {
    return *ZQ::UI::GetApplication()->GetServiceContainer();
}

inline ZQ::Services::INativeTaskService& Tasks() {
    return *Services().GetTaskService();
}

// A shown window of the layout text, closed and gone at the end of the test.
class TestWindow {
public:
    explicit TestWindow(const std::string& layout, bool show = true) {
        ZQ::Testing::AddLayout("test.xml", layout);
        // The name is the same for each TestWindow, so the text has to be registered right before
        // the window is created from it.
        m_window = Services().GetXmlUIService()->CreateNativeWindow("test.xml");
        // Throwing from the constructor also means that the destructor, which uses m_window
        // unchecked, does not run.
        if (!m_window)
            throw std::runtime_error("the layout does not load");
        // Attached before Show, so that the diary can hear of the opening.
        m_window->AddListener(diary.Get());
        if (show)
            m_window->Show();
        ZQ::Testing::Settle();
    }
    ~TestWindow() {
        // A test may have left refuse set; without this the diary would answer the closing below
        // with a cancel.
        diary->refuse = false;
        m_window->Close(1);
        ZQ::Testing::Settle();
    }

    ZQ::UI::INativeWindow* operator->() const { return m_window.Get(); }
    ZQ::UI::INativeWindow* Get() const { return m_window.Get(); }
    ZQ::UI::IUIObject* operator[](const char* name) const { return m_window->FindControl(name); }

    template <class Action>
    Action* As(const char* name, const char* action) const {
        // The name must exist in the layout, since the control found is used without a check.
        return static_cast<Action*>(m_window->FindControl(name)->GetAction(action));
    }

    // Declared before m_window and therefore released after it.
    CMiniComPointerT<Diary> diary = new Diary;

private:
    CMiniComPointerT<ZQ::UI::INativeWindow> m_window;
};
