#include "tests/viewkit-desktop/Desktop.h"

#include "platform/viewkit/Testing.h"
#include "tests/mailwire/servers/EndProcess.h"

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>

#include <sys/prctl.h>
#include <unistd.h>

constexpr const char* kShared = "TEST_DESKTOP"; // set for programs that this one starts

Desktop::Desktop() {
    if (getenv(kShared))
        return;
    int ends[2];
    if (pipe(ends) != 0)
        throw std::runtime_error("no pipe");
    // "-r": no key repeats itself. On a busy machine half a second can pass between a key's press and its
    // release.
    Start({"Xvfb", "-displayfd", std::to_string(ends[1]), "-screen", "0", "1000x800x24", "-nolisten", "tcp",
           "-noreset", "-r"});
    close(ends[1]);
    std::string number; // the server writes it once it is ready
    for (char c; read(ends[0], &c, 1) == 1 && c != '\n';)
        number += c;
    close(ends[0]);
    if (number.empty())
        throw std::runtime_error("Xvfb does not start");
    setenv("DISPLAY", (':' + number).c_str(), 1);
    setenv("QT_QPA_PLATFORM", "xcb", 1);
    setenv(kShared, "1", 1);
    // A window that comes while the manager starts may be overlooked.
    const auto ready = std::filesystem::temp_directory_path() / ("desktop_ready." + std::to_string(getpid()));
    m_manager = Start({"openbox", "--startup", "touch '" + ready.string() + "'"});
    for (int tries = 6000; !std::filesystem::remove(ready); usleep(10'000))
        if (--tries == 0)
            throw std::runtime_error("openbox does not start");
}

Desktop::~Desktop() {
    while (!m_processes.empty())
        Stop(m_processes.back());
}

void Desktop::Stop(int process) {
    std::erase(m_processes, process);
    kill(-process, SIGTERM); // also what it has started: a hand that is left would go on moving the mouse
    EndProcess(process);
}

void Desktop::Activate(ZQ::UI::INativeWindow* window) {
    static int count = 0;
    const std::string title = "window " + std::to_string(++count) + " of " + std::to_string(getpid());
    window->SetTitle(std::wstring(title.begin(), title.end()).c_str());
    window->Show();
    // The search fails when it comes upon some window that is just going, and a manager that is busy with
    // another one may forget what it was asked for.
    const int search = Start({"sh", "-c",
                              "while :; do xdotool search --sync --onlyvisible --name '^" + title +
                                  "$' windowactivate && sleep 1; done"});
    const bool isInFront = ZQ::Testing::WaitFor([&] { return window->IsForeground(); });
    Stop(search); // or it could activate the window once more in the middle of the test
    if (!isInFront)
        throw std::runtime_error("the window does not come to the front");
}

void Desktop::HoldManager(bool hold) const {
    if (m_manager == 0)
        throw std::logic_error("it is another program's");
    kill(m_manager, hold ? SIGSTOP : SIGCONT);
}

void Desktop::RepeatKeys(bool on) {
    const int process =
        Start({"python3", "-c",
               "from ctypes import *; x = CDLL('libX11.so.6'); x.XOpenDisplay.restype = c_void_p; "
               "d = c_void_p(x.XOpenDisplay(None)); x.XAutoRepeat" +
                   std::string(on ? "On" : "Off") + "(d); x.XCloseDisplay(d)"});
    waitpid(process, nullptr, 0);
    std::erase(m_processes, process);
}

int Desktop::Start(const std::vector<std::string>& command) {
    std::vector<char*> arguments;
    for (const std::string& argument : command)
        arguments.push_back(const_cast<char*>(argument.c_str()));
    arguments.push_back(nullptr);
    const int process = fork();
    if (process == 0) {
        setpgid(0, 0);
        prctl(PR_SET_PDEATHSIG, SIGTERM); // also when this program is stopped
        execvp(arguments[0], arguments.data());
        _exit(127);
    }
    return m_processes.emplace_back(process);
}
