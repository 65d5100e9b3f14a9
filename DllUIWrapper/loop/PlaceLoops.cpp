/*
 * Gives each folder a loop that lives as long as its tasks. Post finds or creates the loop by the
 * file's parent folder, and the task shares ownership of it. The map has only weak pointers, so it
 * keeps no thread alive; Finish takes the whole map and waits for the loops in turn.
 */
#include "DllUIWrapper/loop/PlaceLoops.h"

#include "DllUIWrapper/loop/LoopInstance.h"

#include <map>
#include <mutex>

namespace Varnu {
namespace {

using loop_ptr = std::shared_ptr<LoopNS::CLoopInstance>;

std::mutex g_mutex;
std::map<std::filesystem::path, std::weak_ptr<LoopNS::CLoopInstance>> g_loops; // by folder

// Its tasks hold it, so its thread ends with the last of them.
loop_ptr GetLoop(const std::filesystem::path& folder) {
    const std::lock_guard lock(g_mutex);
    std::erase_if(g_loops, [](const auto& entry) { return entry.second.expired(); });
    if (loop_ptr known = g_loops[folder].lock())
        return known;
    const loop_ptr loop(new LoopNS::CLoopInstance("loop.place"), [](LoopNS::CLoopInstance* ended) {
        ended->Stop();
        delete ended;
    });
    g_loops[folder] = loop;
    return loop;
}

} // namespace

void CPlaceLoops::Post(const std::filesystem::path& file, LoopTask task) {
    const loop_ptr loop = GetLoop(file.parent_path());
    loop->Check().Post([loop, task = std::move(task)] { task(); });
}

void CPlaceLoops::Finish(std::chrono::milliseconds limit) {
    using clock = std::chrono::steady_clock;
    // One deadline serves all loops: of 1000 ms, a first loop that takes 300 leaves 700 for the
    // second. Once it has passed, the wait is zero, not negative.
    const auto deadline = clock::now() + limit;
    std::unique_lock lock(g_mutex);
    const auto loops = std::exchange(g_loops, {});
    lock.unlock();
    for (const auto& [folder, known] : loops)
        if (const loop_ptr loop = known.lock())
            loop->RunOut(std::chrono::ceil<std::chrono::milliseconds>(
                std::max(deadline - clock::now(), clock::duration::zero())));
}

} // namespace Varnu
