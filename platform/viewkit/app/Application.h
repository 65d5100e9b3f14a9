#pragma once

#include "platform/viewkit/Application.h"

#include <atomic>
#include <memory>
#include <vector>

namespace Viewkit {

class QtApplication;
class Window;

// The application object. It exists from its first use until the process ends; Qt lives inside it from
// CreateApplication until the end of Run.
class Application : public CBaseMiniComImplT<Application, ZQ::UI::INativeApplication> {
public:
    static Application& Get();

    void Begin(); // makes Qt's application object, once
    bool HasQt() const { return m_qt != nullptr; }
    // Asks whether the program may end; if so the loop ends, and with it the program.
    bool RequestQuit();
    void ForceQuit(); // the same without the question
    // For a lost display: ends the program in order, though its loop can't return any more.
    [[noreturn]] void QuitOnTheSpot();
    void End(); // destroys the windows and lets go of Qt

    // Windows in the order of their creation. The list holds a reference to each until it is destroyed.
    const std::vector<CMiniComPointerT<Window>>& Windows() const { return m_windows; }
    void Add(Window* window);
    void Remove(Window* window);

    bool InternalQueryInterface(const char* name, void** out);
    ZQ::UI::INativeServiceContainer* GetServiceContainer() override;
    ZQ::UI::IQueryObject* CreateObject(const char* className) override;
    void SetMainWindow(ZQ::UI::INativeWindow* window) override;
    ZQ::UI::INativeWindow* GetMainWindow() override;
    void Run(ZQ::UI::INativeWindow* mainWindow, ZQ::UI::INativeApplicationLife* life) override;
    bool RunOnce() override;
    void Quit() override { RequestQuit(); }
    void SetQuitQuestion(ZQ::UI::INativeQuitQuestion* question) override { m_question = question; }
    void SetBadge(const wchar_t* text) override;
    int GetWindowCount() override;
    ZQ::UI::INativeWindow* GetWindow(int index) override;
    ZQ::UI::INativeWindow* GetKeyWindow() override;
    double GetScaleFactor() override;
    void GetFontFamilies(IDllList** out) override;

private:
    static bool IsListed(const CMiniComPointerT<Window>& window);
    void TellMustQuit();
    void Terminate();
    void DestroyWindows(); // the main window last

    std::unique_ptr<QtApplication> m_qt;
    std::vector<CMiniComPointerT<Window>> m_windows;
    Window* m_mainWindow = nullptr;
    CMiniComPointerT<ZQ::UI::INativeQuitQuestion> m_question;
    CMiniComPointerT<ZQ::UI::INativeApplicationLife> m_life; // until it has heard of the end
    std::atomic<double> m_scaleFactor{1.0};
    bool m_began = false, m_ending = false, m_asking = false, m_forced = false;
};

} // namespace Viewkit
