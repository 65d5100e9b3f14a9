#include "DllUIWrapper/loop/PlaceLoops.h"

#include "DllUIWrapper/loop/LoopInstance.h"

#include <map>
#include <mutex>

namespace Varnu {
namespace {

using loop_ptr = std::shared_ptr<LoopNS::CLoopInstance>;
std::mutex g_mutex;
std::map<std::filesystem::path, loop_ptr> g_loops; // by folder

} // namespace

void CPlaceLoops::Post(const std::filesystem::path& file, LoopTask task) {
    const std::lock_guard lock(g_mutex);
    loop_ptr& loop = g_loops[file.parent_path()];
    if (!loop)
        loop = std::make_shared<LoopNS::CLoopInstance>("loop.place");
    loop->Check().Post(std::move(task));
}

void CPlaceLoops::Finish(std::chrono::milliseconds limit) {
    using clock = std::chrono::steady_clock;
    const auto deadline = clock::now() + limit;
    std::unique_lock lock(g_mutex);
    const auto loops = std::exchange(g_loops, {});
    lock.unlock();
    for (const auto& [folder, loop] : loops)
        loop->RunOut(std::chrono::ceil<std::chrono::milliseconds>(
            std::max(deadline - clock::now(), clock::duration::zero())));
}

} // namespace Varnu
