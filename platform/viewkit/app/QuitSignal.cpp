#include "platform/viewkit/app/QuitSignal.h"

#include "platform/viewkit/app/Application.h"

#include <QCoreApplication>
#include <QSocketNotifier>
#include <QThread>

#include <csignal>
#include <fcntl.h>
#include <unistd.h>

namespace Viewkit {
namespace {

int s_pipe[2];

constexpr unsigned kSecondsToEnd = 30; // then the alarm ends a program that hangs
QtMessageHandler s_writeMessage = nullptr;

// A warning is all that Qt says of a lost display, right before it ends the process.
void OnMessage(QtMsgType type, const QMessageLogContext& context, const QString& text) {
    s_writeMessage(type, context, text);
    const bool isLost =
        text.startsWith("The X11 connection broke") || text.startsWith("The Wayland connection broke");
    if (isLost && qApp && QThread::currentThread() == qApp->thread()) {
        alarm(kSecondsToEnd);
        Application::Get().QuitOnTheSpot();
    }
}

void OnSignal(int) {
    if (const unsigned left = alarm(kSecondsToEnd))
        alarm(left);
    const char any = 0;
    [[maybe_unused]] const auto written = write(s_pipe[1], &any, 1); // all that a signal handler may do
}

} // namespace

void HearQuitSignals() {
    s_writeMessage = qInstallMessageHandler(&OnMessage);
    if (pipe(s_pipe) != 0)
        return;
    for (const int end : s_pipe)
        fcntl(end, F_SETFD, FD_CLOEXEC);
    auto* const notifier =
        new QSocketNotifier(s_pipe[0], QSocketNotifier::Read, QCoreApplication::instance());
    QObject::connect(notifier, &QSocketNotifier::activated, [notifier] {
        notifier->setEnabled(false);
        Application::Get().ForceQuit();
    });
    struct sigaction action {};
    action.sa_handler = &OnSignal;
    action.sa_flags = SA_RESTART;
    for (const int signal : {SIGTERM, SIGINT, SIGHUP})
        sigaction(signal, &action, nullptr);
}

} // namespace Viewkit
