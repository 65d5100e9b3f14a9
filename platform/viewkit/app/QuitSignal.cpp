#include "platform/viewkit/app/QuitSignal.h"

#include "platform/viewkit/app/Application.h"

#include <QCoreApplication>
#include <QSocketNotifier>

#include <csignal>
#include <fcntl.h>
#include <unistd.h>

namespace Viewkit {
namespace {

int s_pipe[2];

void OnSignal(int) {
    const char any = 0;
    [[maybe_unused]] const auto written = write(s_pipe[1], &any, 1); // all that a signal handler may do
}

} // namespace

void HearQuitSignals() {
    if (pipe(s_pipe) != 0)
        return;
    for (const int end : s_pipe)
        fcntl(end, F_SETFD, FD_CLOEXEC);
    auto* const notifier =
        new QSocketNotifier(s_pipe[0], QSocketNotifier::Read, QCoreApplication::instance());
    QObject::connect(notifier, &QSocketNotifier::activated, [notifier] {
        notifier->setEnabled(false);
        Application::Get().RequestQuit();
    });
    struct sigaction action {};
    action.sa_handler = &OnSignal;
    action.sa_flags = SA_RESTART | static_cast<int>(SA_RESETHAND);
    for (const int signal : {SIGTERM, SIGINT, SIGHUP})
        sigaction(signal, &action, nullptr);
}

} // namespace Viewkit
