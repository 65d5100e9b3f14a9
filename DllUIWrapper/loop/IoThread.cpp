/*
 * Keeps one thread inside an io context's run() by means of a work guard. Start restarts the
 * context before the thread enters it; Stop gives up the guard, waits and then joins.
 */
#include "DllUIWrapper/loop/IoThread.h"

#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/loop/CommonLoop.h"

namespace Varnu {

namespace {

void RunHandlers(boost::asio::io_context& io) {
    // An exception leaves run() without stopping the context, so the loop enters it again for the
    // remaining handlers.
    while (!io.stopped())
        GuardedCall([&io] { io.run(); });
}

} // namespace

CIoThread::~CIoThread() {
    if (__IsSameThread()) {
        m_io->stop();
        m_thread.detach();
    } else {
        Stop();
    }
}

void CIoThread::Start() {
    if (m_thread.joinable())
        return;
    m_io->restart();
    m_work.emplace(m_io->get_executor());
    m_thread = boost::thread([io = m_io, name = m_name] {
        SetThreadName(name.c_str());
        RunHandlers(*io);
    });
}

void CIoThread::Stop(std::chrono::milliseconds patience) {
    m_work.reset();
    const boost::chrono::milliseconds limit(patience.count());
    if (!m_thread.joinable() || __IsSameThread() || !m_thread.try_join_for(limit))
        m_io->stop();
    if (m_thread.joinable())
        m_thread.join();
}

} // namespace Varnu
