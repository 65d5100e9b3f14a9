#pragma once

#include <boost/asio/executor_work_guard.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/thread/thread.hpp>
#include <chrono>
#include <memory>
#include <optional>
#include <string>

namespace Varnu {

// A thread for sockets and timers: runs the handlers of its io context, one at a time, from Start until Stop.
// An exception that a handler lets out ends there. Any thread may use the io context; one at a time starts
// and stops.
class CIoThread {
public:
    explicit CIoThread(std::string name) : m_name(std::move(name)) {}
    // Stops. On the thread itself it doesn't wait: the io context then lives until the running handler
    // returns.
    ~CIoThread();
    CIoThread(const CIoThread&) = delete;
    CIoThread& operator=(const CIoThread&) = delete;

    boost::asio::io_context& GetIo() const { return *m_io; }

    // Does nothing while the thread runs. What waits in the io context from before runs now.
    void Start();
    // Afterwards no handler runs. What is under way gets `patience` to end by itself before it is cut off.
    // Throws boost::thread_resource_error on the thread itself, which can't wait for its own end.
    void Stop(std::chrono::milliseconds patience = {});

private:
    using WorkGuard = boost::asio::executor_work_guard<boost::asio::io_context::executor_type>;

    bool __IsSameThread() const { return m_thread.get_id() == boost::this_thread::get_id(); }

    const std::string m_name;
    const std::shared_ptr<boost::asio::io_context> m_io = std::make_shared<boost::asio::io_context>(1);
    std::optional<WorkGuard> m_work; // keeps the thread waiting for more
    boost::thread m_thread;
};

} // namespace Varnu
