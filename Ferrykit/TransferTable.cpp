#include "Ferrykit/TransferTable.h"

void CTransferTable::Run(int id, const std::shared_ptr<CTransferTask>& task, const std::string& host,
                         const std::string& port) {
    {
        const std::lock_guard lock(m_mutex);
        m_tasks[id] = task;
    }
    task->Start(host, port, [weak = weak_from_this(), id] {
        if (const auto self = weak.lock())
            self->__Take(id);
    });
}

void CTransferTable::Cancel(int id) {
    if (const auto task = __Take(id))
        task->Cancel();
}

void CTransferTable::CancelAll() {
    decltype(m_tasks) tasks;
    {
        const std::lock_guard lock(m_mutex);
        tasks.swap(m_tasks);
    }
    for (const auto& [id, task] : tasks)
        task->Cancel();
}

std::shared_ptr<CTransferTask> CTransferTable::__Take(int id) {
    const std::lock_guard lock(m_mutex);
    const auto node = m_tasks.extract(id);
    return node ? node.mapped() : nullptr;
}
