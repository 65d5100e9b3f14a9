/*
 * Takes the program from Qt's start to its end and keeps the list of its windows. Run calls Begin,
 * which makes Qt's application object between two phases of registered steps, then stays in the
 * event loop until a quit request sets m_ending, and leaves through Terminate and End. A question
 * can refuse RequestQuit but not ForceQuit or QuitOnTheSpot.
 */
#include "platform/viewkit/app/Application.h"

#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/app/Later.h"
#include "platform/viewkit/app/QtApplication.h"
#include "platform/viewkit/app/QuitSignal.h"
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/app/Services.h"
#include "platform/viewkit/app/TaskService.h"
#include "platform/viewkit/input/Input.h"
#include "platform/viewkit/window/Window.h"

#include <QFontDatabase>

#include <algorithm>
#include <clocale>
#include <cstdio>

namespace Viewkit {

Application& Application::Get() {
    return *Eternal<Application>();
}

void Application::Begin() {
    if (m_began)
        return;
    m_began = true;
    RunSteps(Phase::BeforeQt);
    // QApplication keeps references to the count and the argument array, so all three must live as
    // long as it does; locals would dangle once Begin returns.
    static char name[] = "Zorvan";
    static char* arguments[] = {name, nullptr};
    static int count = 1;
    m_qt = std::make_unique<QtApplication>(count, arguments);
    // With a decimal comma in force, C functions would write 1.5 as "1,5" and stop reading "1.5"
    // at the point.
    std::setlocale(LC_NUMERIC, "C"); // Qt takes the whole locale of the person
    m_qt->setQuitOnLastWindowClosed(false);
    QObject::connect(m_qt.get(), &QGuiApplication::applicationStateChanged, [](Qt::ApplicationState state) {
        if (state != Qt::ApplicationActive)
            ClosePopovers(nullptr);
    });
    Eternal<TaskService>()->Attach();
    RunSteps(Phase::WithQt);
    m_scaleFactor = m_qt->devicePixelRatio();
}

bool Application::RequestQuit() {
    if (m_ending)
        return true;
    // The question may run a loop of its own, in which a second request can arrive; it is refused
    // instead of asked again. While OnMustQuit runs, m_forced is set but m_ending isn't yet, so a
    // request from there is refused too.
    if (m_asking || m_forced)
        return false;
    m_asking = true;
    bool may = true;
    // The copy holds a reference, so the callback may replace the question without destroying the
    // object it runs in. If it throws, may stays true and the program ends.
    if (const auto question = m_question)
        Guarded("quit question", [&] { may = question->OnMayQuit(); });
    m_asking = false;
    if (!may)
        return false;
    m_ending = true;
    QCoreApplication::exit();
    return true;
}

void Application::ForceQuit() {
    if (m_forced)
        return;
    TellMustQuit();
    QCoreApplication::exit();
}

void Application::QuitOnTheSpot() {
    // This comes first, so that a RunOnce called from OnMustQuit handles posted events only and
    // doesn't touch the display.
    m_qt->StopListeningToTheDisplay();
    TellMustQuit();
    Terminate();
    // _Exit runs no destructors or exit handlers and needn't flush the C streams, so buffered
    // output is written here.
    std::fflush(nullptr);
    std::_Exit(EXIT_FAILURE);
}

void Application::TellMustQuit() {
    // The exchange sets m_forced before the call, so a second forced quit from inside OnMustQuit
    // doesn't repeat it. After a granted RequestQuit m_ending is set and the call is left out.
    if (const auto question = m_question; question && !std::exchange(m_forced, true) && !m_ending)
        Guarded("last call", [&] { question->OnMustQuit(); });
    m_ending = true;
}

void Application::Terminate() {
    m_ending = true;
    DestroyWindows();
    // Emptying m_life first means that the end is told once, even if Terminate runs again.
    if (const auto life = std::exchange(m_life, nullptr))
        Guarded("ending", [&] { life->OnApplicationWillTerminate(); });
}

void Application::End() {
    if (!m_qt)
        return;
    m_ending = true;
    DestroyWindows();
    Eternal<TaskService>()->Stop();
    // The steps may still use Qt here, and what they put off with Later runs in RunLater. After
    // the reset Later would run a step at once, without Qt.
    RunSteps(Phase::AtEnd);
    RunLater();
    Control::DropWidgets();
    Eternal<TaskService>()->Detach();
    m_qt.reset();
}

void Application::DestroyWindows() {
    // m_mainWindow holds no reference and Remove clears it, so this pointer keeps the window alive
    // until its turn.
    const CMiniComPointerT<Window> mainWindow = m_mainWindow;
    // The search starts afresh each round, because destroying a window can change the list. With
    // main window M and others A and B the order is A, B, M. The loop ends only when Remove has
    // emptied the list.
    while (!m_windows.empty()) {
        const auto other =
            std::ranges::find_if(m_windows, [&](auto& window) { return window != mainWindow; });
        const CMiniComPointerT<Window> window = other == m_windows.end() ? mainWindow : *other;
        window->Destroy();
    }
    RunLater();
}

void Application::Add(Window* window) {
    m_windows.emplace_back(window);
}

void Application::Remove(Window* window) {
    if (m_mainWindow == window)
        m_mainWindow = nullptr;
    std::erase_if(m_windows, [window](auto& known) { return known.Get() == window; });
}

bool Application::InternalQueryInterface(const char* name, void** out) {
    return AnswerFeature(name, out);
}

ZQ::UI::INativeServiceContainer* Application::GetServiceContainer() {
    return Services();
}

ZQ::UI::IQueryObject* Application::CreateObject(const char* className) {
    return m_qt ? MakeObject(className) : nullptr;
}

void Application::SetMainWindow(ZQ::UI::INativeWindow* window) {
    m_mainWindow = static_cast<Window*>(window);
}

ZQ::UI::INativeWindow* Application::GetMainWindow() {
    return m_mainWindow;
}

void Application::Run(ZQ::UI::INativeWindow* mainWindow, ZQ::UI::INativeApplicationLife* life) {
    // Terminate empties m_life, so this second reference keeps the object alive until Run returns.
    const CMiniComPointerT<ZQ::UI::INativeApplicationLife> held(life);
    m_life = held;
    Begin();
    if (mainWindow)
        SetMainWindow(mainWindow);
    HearQuitSignals();
    if (life)
        Guarded("launching", [&] { life->OnApplicationDidFinishLaunching(); });
    // A quit during launching finds no loop to end, and exec would then start one regardless; the
    // flag prevents that.
    if (!m_ending)
        QCoreApplication::exec();
    Terminate();
    End();
}

bool Application::RunOnce() {
    if (!m_qt || m_ending)
        return false;
    // The handled event may itself have asked to quit, so m_ending is looked at again.
    return m_qt->HandleOrWait() && !m_ending;
}

void Application::SetBadge(const wchar_t*) {}

bool Application::IsListed(const CMiniComPointerT<Window>& window) {
    return window->IsOpen() && window->HasTaskBarEntry();
}

int Application::GetWindowCount() {
    return static_cast<int>(std::ranges::count_if(m_windows, &Application::IsListed));
}

ZQ::UI::INativeWindow* Application::GetWindow(int index) {
    // The index counts listed windows only, as GetWindowCount does. With A listed, B not and C
    // listed, index 1 passes A, skips B without counting and returns C. An index out of range
    // gives null.
    for (const auto& window : m_windows)
        if (IsListed(window) && index-- == 0)
            return window.Get();
    return nullptr;
}

ZQ::UI::INativeWindow* Application::GetKeyWindow() {
    return m_qt ? Window::Of(QApplication::activeWindow()) : nullptr;
}

double Application::GetScaleFactor() {
    return m_scaleFactor;
}

void Application::GetFontFamilies(IDllList** out) {
    auto* const list = static_cast<IDllList*>(CreateCommonData("IDllList"));
    for (QString family : m_qt ? QFontDatabase::families() : QStringList()) {
        const std::wstring name = family.section(" [", 0, 0).toStdWString(); // "Name [Foundry]"
        CMiniComPointerT<IDllStringW> item;
        item.Adopt(static_cast<IDllStringW*>(CreateCommonData("IDllStringW")));
        item->Set(name.data(), static_cast<int>(name.size()));
        list->Add(item.Get());
    }
    *out = list;
}

} // namespace Viewkit

namespace ZQ::UI {

INativeApplication* CreateApplication() {
    Viewkit::Application::Get().Begin();
    return GetApplication();
}

INativeApplication* GetApplication() {
    return &Viewkit::Application::Get();
}

} // namespace ZQ::UI
