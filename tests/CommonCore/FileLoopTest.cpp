#include "DllUIWrapper/loop/FileLoop.h"

#include <gtest/gtest.h>

#include <future>
#include <thread>

namespace {

TEST(FileLoop, CallsBackWithThePathsOnItsThreadUntilItIsStopped) {
    Varnu::CFileLoop loop;
    loop.Stop(); // before the first post it means nothing
    const std::vector<std::wstring> paths = {L"/a", L"/b"};
    std::promise<std::pair<std::vector<std::wstring>, std::thread::id>> called;
    loop.PostFileListProcessTask(paths, {});
    loop.PostFileListProcessTask(paths, [&](const std::vector<std::wstring>& given) {
        called.set_value({given, std::this_thread::get_id()});
    });
    const auto [given, thread] = called.get_future().get();
    EXPECT_EQ(given, paths);
    EXPECT_NE(thread, std::this_thread::get_id());

    loop.Stop();
    loop.Stop();
    auto dropped = std::make_shared<int>();
    loop.PostFileProcessTask(L"/c", [dropped](const std::wstring&) {});
    EXPECT_EQ(dropped.use_count(), 1);
}

} // namespace
