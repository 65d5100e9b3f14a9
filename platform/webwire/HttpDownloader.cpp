/*
 * Runs HTTP downloads on a worker thread that drives one curl multi handle. Get and Cancel merely
 * leave a note under the mutex and wake the worker, which applies cancellations, starts waiting
 * requests, lets curl work and reports what has ended. The running list belongs to the worker
 * alone and needs no lock, so callbacks run with the mutex free and may call Get or Cancel.
 */
#include "DllUIWrapper/helper/GuardedCall.h"
#include "kernel/Extcore.h"
#include "platform/webwire/Transfer.h"

#include <algorithm>
#include <list>
#include <mutex>
#include <set>
#include <thread>

namespace Webwire {
namespace {

// A few transfers at once on one thread. The newest request goes first: it is for what the person looks at
// now.
class HttpDownloader : public CBaseMiniComImplT<HttpDownloader, IHttpDownloader> {
public:
    ~HttpDownloader() override {
        // The worker must have ended before the multi handle it uses is freed.
        Shutdown();
        curl_multi_cleanup(m_multi);
    }

    void Start() override {
        if (!m_thread.joinable())
            m_thread = std::thread([this] { Run(); });
    }

    void* Get(const char* url, IMiniStream* out, IHttpDownloadCallback* callback) override {
        const std::lock_guard lock(m_mutex);
        // Counting begins at 1, which keeps null from being a request's handle.
        m_waiting.push_front({++m_lastId, url ? url : "", out, callback});
        curl_multi_wakeup(m_multi);
        return reinterpret_cast<void*>(m_lastId);
    }

    void Cancel(void* request) override {
        const std::lock_guard lock(m_mutex);
        // Only noted here: callbacks may still come until the worker's next DropCancelled, where
        // an id that has already ended matches nothing.
        m_cancelled.insert(reinterpret_cast<std::uintptr_t>(request));
        curl_multi_wakeup(m_multi);
    }

    void Shutdown() override {
        m_stopped = true;
        curl_multi_wakeup(m_multi);
        if (m_thread.joinable())
            m_thread.join();
    }

    void SetProxyInfo(const char* address, void*, int port) override {
        const std::lock_guard lock(m_mutex);
        m_proxy = address && *address ? address + (":" + std::to_string(port)) : "";
    }

private:
    struct Request {
        std::uintptr_t id;
        std::string url;
        CMiniComPointerT<IMiniStream> out;
        CMiniComPointerT<IHttpDownloadCallback> callback;
        std::unique_ptr<Transfer> transfer = nullptr; // while it runs
    };
    static constexpr std::size_t kAtOnce = 6;

    void Run() {
        while (!m_stopped) {
            DropCancelled();
            while (StartNext()) {
            }
            int active = 0;
            curl_multi_perform(m_multi, &active);
            // One ended transfer is handled per round, so it polls only once none is left. A
            // wakeup sent before the poll still cuts it short, so a new request doesn't wait out
            // the 60 seconds.
            if (!FinishEnded())
                curl_multi_poll(m_multi, nullptr, 0, 60'000, nullptr);
        }
        // Taken out without TellEnd, so what still runs ends silently.
        while (!m_running.empty())
            TakeRunning(m_running.begin());
    }

    void DropCancelled() {
        const std::lock_guard lock(m_mutex);
        for (const auto id : std::exchange(m_cancelled, {})) {
            m_waiting.remove_if([id](const Request& request) { return request.id == id; });
            if (const auto running = std::ranges::find(m_running, id, &Request::id);
                running != m_running.end())
                TakeRunning(running);
        }
    }

    bool StartNext() {
        std::unique_lock lock(m_mutex);
        if (m_waiting.empty() || m_running.size() == kAtOnce)
            return false;
        // Get puts new ones in front: after requests 1, 2 and 3, number 3 starts first. Splicing
        // moves the node itself, so nothing is copied.
        m_running.splice(m_running.begin(), m_waiting, m_waiting.begin());
        Request& request = m_running.front();
        request.transfer = std::make_unique<Transfer>(request.url.c_str(), m_proxy, request.out.Get(),
                                                      request.callback.Get());
        // Released before TellStart, as a callback that calls Get would otherwise lock the mutex
        // twice.
        lock.unlock();
        curl_multi_add_handle(m_multi, request.transfer->GetHandle());
        Varnu::GuardedCall([&] { request.transfer->TellStart(); });
        return true;
    }

    bool FinishEnded() {
        int left = 0;
        const CURLMsg* const message = curl_multi_info_read(m_multi, &left);
        if (!message)
            return false;
        // Copied first, as TakeRunning removes the handle from curl, which makes the message
        // invalid.
        const CURLcode result = message->data.result;
        const auto transfer =
            TakeRunning(std::ranges::find(m_running, message->easy_handle, [](const Request& request) {
                return request.transfer->GetHandle();
            }));
        Varnu::GuardedCall([&] { transfer->TellEnd(result); });
        return true;
    }

    std::unique_ptr<Transfer> TakeRunning(std::list<Request>::iterator request) {
        auto transfer = std::move(request->transfer);
        // A caller may drop the result and so destroy the Transfer; curl must have let go of its
        // handle by then.
        curl_multi_remove_handle(m_multi, transfer->GetHandle());
        m_running.erase(request);
        return transfer;
    }

    CURLM* const m_multi = curl_multi_init();
    std::list<Request> m_running; // the thread's own
    std::thread m_thread;
    std::atomic<bool> m_stopped = false;

    std::mutex m_mutex; // for what follows
    std::list<Request> m_waiting;
    std::set<std::uintptr_t> m_cancelled;
    std::uintptr_t m_lastId = 0;
    std::string m_proxy;
};

EXTCORE_REGISTER(HttpDownloader, kHttpDownloaderId);

} // namespace
} // namespace Webwire
