#pragma once

#include "DllUIWrapper/loop/CommonLoop.h"

#include <mutex>
#include <string>
#include <vector>

namespace Varnu {

// Slow work on local files, away from the user interface: the callback gets the path or the whole list on the
// file loop's thread. Any thread may post.
class CFileLoopAction {
public:
    virtual void PostFileProcessTask(const std::wstring& path,
                                     boost::function<void(std::wstring)> callback) = 0;
    virtual void PostFileListProcessTask(const std::vector<std::wstring>& paths,
                                         boost::function<void(std::vector<std::wstring>)> callback) = 0;
    // For good: what is posted afterwards is dropped. Before the first post it does nothing.
    virtual void Stop() = 0;

protected:
    ~CFileLoopAction() = default;
};

class CFileLoop final : public CFileLoopAction {
public:
    void PostFileProcessTask(const std::wstring& path, boost::function<void(std::wstring)> callback) override;
    void PostFileListProcessTask(const std::vector<std::wstring>& paths,
                                 boost::function<void(std::vector<std::wstring>)> callback) override;
    void Stop() override;

private:
    enum class State { NotStarted, Started, Stopped };

    template <class Paths>
    void __Post(const Paths& paths, const boost::function<void(Paths)>& callback);

    const boost::shared_ptr<ICommonLoopAction> m_loop = CreateNamedLoop("loop.email.fileprocess");
    std::mutex m_mutex;
    State m_state = State::NotStarted;
};

} // namespace Varnu

namespace G {

// The process's file loop.
Varnu::CFileLoopAction* FileLoop();

} // namespace G
