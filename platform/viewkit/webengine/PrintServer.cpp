#include "platform/viewkit/webengine/PrintServer.h"

#include <QLibrary>
#include <QTimer>

#include <atomic>
#include <memory>
#include <thread>

namespace Viewkit {
namespace {

// By the library that Qt itself loads for printing. Without it there is no server.
void ListPrinters() {
    static constexpr int kVersion = 2;
    QLibrary cups("cups", kVersion);
    const auto list = reinterpret_cast<int (*)(void**)>(cups.resolve("cupsGetDests"));
    const auto free = reinterpret_cast<void (*)(int, void*)>(cups.resolve("cupsFreeDests"));
    if (!list || !free)
        return;
    void* printers = nullptr;
    const int count = list(&printers);
    free(count, printers);
}

} // namespace

void AskPrintServer(QObject* receiver, const std::function<void(bool answers)>& tell) {
    constexpr int kPause = 20, kPatience = 5000; // milliseconds
    const auto hasAnswered = std::make_shared<std::atomic<bool>>(false);
    std::thread([hasAnswered] {
        ListPrinters();
        *hasAnswered = true;
    }).detach(); // it may outlive the window, and the program
    auto* const timer = new QTimer(receiver);
    QObject::connect(timer, &QTimer::timeout, receiver, [=, left = kPatience / kPause]() mutable {
        if (!*hasAnswered && --left > 0)
            return;
        timer->stop();
        timer->deleteLater();
        tell(*hasAnswered);
    });
    timer->start(kPause);
}

} // namespace Viewkit
