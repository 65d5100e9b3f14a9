/*
 * Runs callbacks with their paths on one worker thread, which starts with the first post. Both
 * public posts go through __Post, and the state under the mutex moves only forward, from
 * NotStarted to Started to Stopped, so no post after Stop starts the loop again.
 */
#include "DllUIWrapper/loop/FileLoop.h"

namespace Varnu {

template <class Paths>
void CFileLoop::__Post(const Paths& paths, const boost::function<void(Paths)>& callback) {
    {
        const std::lock_guard lock(m_mutex);
        if (m_state == State::NotStarted) {
            m_loop->Start();
            m_state = State::Started;
        }
    }
    // The task holds copies, since the caller's path and callback may be gone when it runs.
    if (callback)
        m_loop->Post([paths, callback] { callback(paths); });
}

void CFileLoop::PostFileProcessTask(const std::wstring& path, boost::function<void(std::wstring)> callback) {
    __Post(path, callback);
}

void CFileLoop::PostFileListProcessTask(const std::vector<std::wstring>& paths,
                                        boost::function<void(std::vector<std::wstring>)> callback) {
    __Post(paths, callback);
}

void CFileLoop::Stop() {
    {
        const std::lock_guard lock(m_mutex);
        if (m_state != State::Started)
            return;
        m_state = State::Stopped;
    }
    m_loop->Stop();
}

} // namespace Varnu

Varnu::CFileLoopAction* G::FileLoop() {
    static Varnu::CFileLoop loop;
    return &loop;
}
