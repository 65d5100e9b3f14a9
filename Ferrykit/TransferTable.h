#pragma once

#include "Ferrykit/TransferTask.h"

#include <map>
#include <mutex>

// Keeps transfers under their ids until they end or are cancelled. Any thread.
class CTransferTable : public std::enable_shared_from_this<CTransferTable> {
public:
    void Run(int id, const std::shared_ptr<CTransferTask>& task, const std::string& host,
             const std::string& port);
    void Cancel(int id);
    void CancelAll();

private:
    std::shared_ptr<CTransferTask> __Take(int id);

    std::mutex m_mutex;
    std::map<int, std::shared_ptr<CTransferTask>> m_tasks;
};
