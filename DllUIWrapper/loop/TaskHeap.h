#pragma once

#include "DllUIWrapper/loop/CommonLoop.h"

#include <utility>
#include <vector>

namespace Varnu {

// Tasks by priority, the highest first. Tasks of equal priority come out in an order of the heap's own, which
// is fixed: it follows from how entries rise and sink here.
class CTaskHeap {
public:
    bool IsEmpty() const { return m_entries.empty(); }

    void Push(int priority, LoopTask task) {
        m_entries.push_back({priority, std::move(task)});
        for (std::size_t at = m_entries.size() - 1; at > 0;) {
            const std::size_t parent = (at - 1) / 2;
            if (m_entries[parent].priority >= m_entries[at].priority)
                break;
            std::swap(m_entries[parent], m_entries[at]);
            at = parent;
        }
    }

    LoopTask Pop() {
        LoopTask first = std::move(m_entries.front().task);
        Entry last = std::move(m_entries.back());
        m_entries.pop_back();
        if (!m_entries.empty())
            __Sink(std::move(last));
        return first;
    }

private:
    struct Entry {
        int priority;
        LoopTask task;
    };

    // Puts the entry at the root's place or, past children of the same or a higher priority, below it.
    void __Sink(Entry entry) {
        std::size_t at = 0;
        for (std::size_t child = 1; child < m_entries.size(); child = 2 * at + 1) {
            if (child + 1 < m_entries.size() && m_entries[child + 1].priority > m_entries[child].priority)
                ++child;
            if (m_entries[child].priority < entry.priority)
                break;
            m_entries[at] = std::move(m_entries[child]);
            at = child;
        }
        m_entries[at] = std::move(entry);
    }

    std::vector<Entry> m_entries;
};

} // namespace Varnu
